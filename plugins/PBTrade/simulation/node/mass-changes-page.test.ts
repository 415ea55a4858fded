/*
 * Changes many records at once through the pages, and holds the outcome against the practice
 * firm's own records. changeTicked applies a template to the ticked rows, and compares the books
 * before and after with the ticks and with what he was told. importFile sends a made-up file of
 * contacts up to three times, and compares the result shown for a line with the rows that are
 * there. Disturbances are put in shortly before sending and cleared afterwards. The run goes no
 * further after a step that has found a fault.
 */
import { ADMIN_PAGE, PB_LBM, type TradeRow } from '@ob/trade';
import { changeAccounts } from '../../../../practice/common/back-office/account-batches';
import { changeUser } from '../../../../practice/common/back-office/user-batches';
import { handlers } from '../../../../practice/node/handlers';
import { buttonIn } from './dialogs.testing';
import { isSeen, question, readable } from './layout.testing';
import { booksOf, differences } from './office-books.testing';
import { changeForm, openForm, saveForm } from './office-form.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// What many records get at once: one set of settings for those that are ticked, and records from a file. Those and no others are
// changed, each as it was told, and what goes out again doesn't add what is there.

const batches = [
  { menu: ADMIN_PAGE.USER_BATCH, modify: PB_LBM.USER_BATCH_MODIFY_INTERFACE },
  { menu: ADMIN_PAGE.ASSET_BATCH, modify: PB_LBM.ASSET_MODIFY_BATCH_FORM_INTERFACE },
];
const CONTACTS = 108_501;
/**
 * What a share as written in the file has to become. undefined marks text that mustn't get in: no
 * number equals it, so a contact that is there with such a share is a fault.
 */
const shares = { '5%': 0.05, '12.5%': 0.125, '0.04': 0.04, '100%': 1, '5': undefined, 很多: undefined };
const kinds = ['lose', 'late', 'refuse', 'drop', 'twice'] as const;

simulatePages('mass changes page', async (world) => {
  const { pick, pass, chance, tell, between, firm } = world;
  const { faults: harms, screens } = firm.practice;
  const window = await openWindow(world, '80012', true);
  const { hand } = window;
  const { host } = await import('@ob/renderer');
  const faults: string[] = [];
  const open = async (menu: number) => {
    host.router.navigateTo(menu);
    await pass(between(1000, 2500));
    return seen(`[data-menu="${menu}"]`)!;
  };
  const rowsIn = (place: Element | undefined) => [...(place?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
  const harm = (funcid: number) => {
    const kind = chance(40) ? pick(kinds) : undefined;
    if (kind) harms.add({ kind, funcid, ms: pick([500, 20_000]), times: pick([1, 1, 3]) });
    if (kind) tell(`harm ${kind}`);
  };

  async function changeTicked({ menu, modify }: (typeof batches)[number]): Promise<void> {
    const page = await open(menu);
    await hand.click(buttonIn(page, /^查询/));
    await pass(between(1500, 4000));
    // The same row may be hit twice, which can take its tick off again. So the ticks are read from
    // the page below, not counted here.
    for (let left = between(1, 5); left > 0; left--) {
      const rows = rowsIn(page);
      if (rows.length) await hand.click(pick(rows).querySelector('.check_box'));
    }
    if (chance(30)) {
      // the ticks are those of the rows that he sees now
      await hand.click(buttonIn(page, /^查询/));
      await pass(2500);
    }
    await pass(300);
    // The space put behind the text lets a number at its very end match too: '80012' becomes
    // '80012 ', which gives 80012.
    const ticked = rowsIn(page)
      .filter((row) => row.matches('.checked'))
      .map((row) => /\b(\d{4,6})(?=[ -])/.exec(`${readable(row.querySelector('.userid, .projectid'))} `)![1]!);
    await hand.click(buttonIn(page, /模板$/));
    await pass(1500);
    const form = openForm();
    if (form) await changeForm(world, hand, form, 2);
    await saveForm(world, hand);
    // Taken after the template is saved, so that saving it isn't counted as a change made by the
    // batch.
    const before = booksOf(world);
    harm(modify);
    const told = window.told.length;
    const handle = handlers[modify]!;
    // Stays empty if no request arrives. Otherwise the wrapped handler notes the body, and doAgain
    // makes the same change straight in the firm: user by user if there is a list of userids, by
    // accounts if not.
    let doAgain = () => {};
    const answer: typeof handle = (...call) => {
      const [{ params }, { staff, projects }] = call;
      const { userids, settings, ...others }: TradeRow = Object(params['body']);
      doAgain = () => {
        if (!Array.isArray(userids)) changeAccounts(projects, { settings, ...others }, () => {});
        else for (const id of userids) changeUser(staff.user(id), Object(settings), staff.user(80012)!);
      };
      return handle(...call);
    };
    // The table of handlers is shared, so the former one has to be put back at the end, or the
    // next round would wrap the wrapper.
    Object.assign(handlers, { [modify]: answer });
    await hand.click(buttonIn(page, /^批量应用/));
    await pass(between(700, 2500));
    const asked = readable(question());
    tell(`ticked ${ticked}: ${asked}`);
    // 0 stands for a question without a number, and then nothing may change. A number has to be
    // that of the ticks.
    const count = Number(/将修改 (\d+) 个/.exec(asked)?.[1] ?? 0);
    if (count && count !== ticked.length) faults.push(`${asked}: ${ticked} were ticked`);
    await hand.press('Enter');
    await pass(150_000);
    const said = `${readable(question())} ${window.told.slice(told).join(' ')}`;
    const changed = differences(before, booksOf(world));
    tell(`is told ${said}; ${changed.map(({ place, after }) => `${place}: ${after}`).slice(0, 8)}`);
    const others = changed.filter(({ record }) => !ticked.some((id) => record.endsWith(id)));
    if (others.length) faults.push(`${asked} changes others: ${others.map(({ place }) => place)}`);
    if (!count && changed.length) faults.push(`${changed.length} have changed unasked`);
    // A mixed or unknown answer doesn't rule out changes, so only plain failure demands books that
    // are as before.
    if (/失败|被拒/.test(said) && !/成功|未知/.test(said) && changed.length)
      faults.push(`${said}: and ${changed.length} have changed`);
    // what has been done changes nothing when it is done once more
    const done = booksOf(world);
    // Only after plain success. The same change made once more must leave the books alone; what
    // still moves was told as done and wasn't.
    if (/成功/.test(said) && !/失败|被拒|未知/.test(said)) doAgain();
    const missing = differences(done, booksOf(world)).map(({ place, after }) => `${place}: ${after}`);
    if (missing.length) faults.push(`${said}: and these haven't changed: ${missing}`);
    Object.assign(handlers, { [modify]: handle });
    harms.clear();
  }

  // Goes on from file to file, for ids and names alike: the first line may get id 101 and the name
  // 联系102. As no name is given out twice, two rows of one name mean a double import.
  let last = 100;
  async function importFile(): Promise<void> {
    const page = await open(ADMIN_PAGE.PRODUCT_CONTACTS);
    await hand.click(buttonIn(page, /^导入/));
    await pass(1500);
    const lines = Array.from({ length: between(2, 8) }, () => {
      const id = chance(15) ? between(1, 5) : ++last;
      const [name, share] = [`联系${++last}`, pick(Object.keys(shares)) as keyof typeof shares];
      return {
        name,
        share,
        text: [id, chance(90) ? 1001 : 7, 501, name, '021', '业务', share, '2026-01-05', ''].join(),
      };
    });
    // Nine headings, in the order of the nine values that text joins above.
    const head = '编号,所属机构,产品,联系人,电话,类型,费用分摊,生效日期,备注';
    window.choose({ 'contacts.csv': `\ufeff${[head, ...lines.map(({ text }) => text)].join('\r\n')}\r\n` });
    // Kept to tell this dialog from one that opens over it later.
    const form = question();
    await hand.click(buttonIn(form, /^文件导入/));
    await pass(2500);
    for (let times = between(1, 3); times > 0; times--) {
      harm(CONTACTS);
      await pass(1100);
      if (question() !== form) await tidyUp(world, hand);
      if (!form || !isSeen(form)) break;
      await hand.click(buttonIn(form, /^确定/));
      // After one second the answer may still be on its way when the next round sends the same
      // file again. After 150, even the longest delay of 20 seconds is over.
      await pass(pick([1000, 150_000]));
      tell(`reads ${readable(question()).slice(0, 80)}`);
      if (question() !== form) await hand.press('Escape');
      harms.clear();
    }
    await pass(150_000);
    const known = screens.rowsOf(ADMIN_PAGE.PRODUCT_CONTACTS);
    for (const { name, share } of lines) {
      const row = rowsIn(form).find((one) => readable(one).includes(name));
      const said = readable(row?.querySelector('.importResult'));
      const there = known.filter(({ contactname }) => contactname === name);
      tell(`${name} ${share}: ${said}, there ${there.map((one) => one['share'])}`);
      if (there.length > 1) faults.push(`${name} is there ${there.length} times`);
      if (there[0] && Number(there[0]['share']) !== shares[share])
        faults.push(`${share} of ${name} is ${there[0]['share']}`);
      if (/成功|已导入/.test(said) && !there.length) faults.push(`${name} was told as ${said}, and isn't there`);
      // Without a row nothing can be compared, and 未知 promises nothing. Any other result, even an
      // empty one, means that the contact mustn't be there.
      if (row && !/成功|已导入|未知/.test(said) && there.length)
        faults.push(`${name} was told as "${said}", and is there`);
    }
  }

  for (let step = between(3, 6); step > 0 && !faults.length; step--) {
    if (chance(60)) await changeTicked(pick(batches));
    else await importFile();
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    faults.push(...window.faults());
  }
  await window.close();
  return faults;
});
