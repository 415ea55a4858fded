/*
 * Plays somebody who makes or changes list classes through the page, with members from a CSV file,
 * while requests are harmed and a colleague may save the same class. Each step opens the form,
 * imports a file, saves up to three times and compares the practice firm's own record, as books()
 * reads it, with what the page said. What differs goes into faults, which the run returns. The
 * record is read before the form opens, again right before the first save, and after each save, so
 * the order of these readings decides what counts as changed.
 */
import { ADMIN_MENU, PB_LBM } from '@ob/trade';
import { buttonIn } from './dialogs.testing';
import { fieldIn, fill, named } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { saveForm } from './office-form.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Classes of securities whose members come from files: somebody makes and changes them, while a colleague does so, too. A class has what
// its file says, as far as that exists, and is there once: rules hold orders against it.

const CODES = Array.from({ length: 30 }, (_, at) => `${600_000 + at}`);

simulatePages('class files page', async (world) => {
  const { pick, pass, chance, tell, between, firm } = world;
  const { faults: harms, exchange } = firm.practice;
  const { classes } = exchange.risk;
  const window = await openWindow(world, '80012', true);
  const { hand } = window;
  const faults: string[] = [];
  const open = async () => {
    const { host } = await import('@ob/renderer');
    host.router.navigateTo(ADMIN_MENU.STOCKCLASSIFY);
    await pass(3000);
  };
  await open();

  const page = () => seen('.class-list');
  /** Lists of his own organisation, with their members. */
  const books = () =>
    new Map(
      classes.of('1001').flatMap(({ class_sno, class_name, members, orgid }) => {
        if (members.kind !== 'list' || orgid !== '1001') return [];
        // Sorted and joined, the members read like importFile's result, such as
        // "1:600001,1:600004", so that both can be compared as plain text whatever their order.
        return [[class_sno, `${class_name}: ${[...members.keys].sort()}`] as const];
      }),
    );
  // Saves past the page, straight into the firm's record, while the form is open. The name stays
  // and the members shrink to one code, so class_sno has to be one that exists.
  const changeBeside = (class_sno: number) => {
    const known = classes.get(class_sno)!;
    const securities = [{ market: '1', stkcode: pick(CODES) }];
    const members = { securities, issuers: [], comb_mode: '', lists: {} as never };
    const saved = classes.save({ ...known, ...members, class_name: known.class_name }, '1001');
    tell(`a colleague leaves ${securities[0]!.stkcode} in ${class_sno}: ${saved}`);
  };

  /** A file with lines that can't be taken; gives what can. */
  async function importFile(): Promise<string> {
    const codes = Array.from({ length: between(1, 8) }, () => pick(CODES));
    // Codes are drawn with repetition, so a file can name one twice. With 600001, 600001 and
    // 600002, all listed, known has 2 and lines has 3, and the page has to say 导入成功2条 rather than
    // 全部导入成功.
    const known = [...new Set(codes.filter((stkcode) => exchange.security({ market: '1', stkcode })))];
    const lines = [...codes.map((code) => `1,${code}`), ...(chance(40) ? ['1,699999'] : [])];
    window.choose({ 'members.csv': ['market,stkcode', ...lines].join('\r\n') });
    const form = question();
    await hand.click(buttonIn(form, /^文件导入/));
    await pass(3000);
    // While the form is still on top nothing has been told. The empty text then fails the check
    // below, and Escape isn't pressed, as it would go to the form itself.
    const told = question() === form ? '' : readable(question());
    tell(`${lines} are ${told}`);
    if (told) await hand.press('Escape');
    await pass(500);
    const isWhole = known.length === lines.length;
    if (!(isWhole ? told.includes('全部导入成功') : told.includes(`导入成功${known.length}条`)))
      faults.push(`of ${lines} he is told ${told}`);
    return String(known.map((code) => `1:${code}`).sort());
  }

  for (let step = between(4, 9); step > 0 && !faults.length; step--) {
    if (chance(15)) {
      await window.reload(world.isSudden());
      await open();
    }
    const before = books();
    // 0 stands for a new class, here and in the checks further down.
    const edited = chance(50) ? pick([...before.keys()]) : 0;
    if (edited) {
      // The space after the number keeps 12 from finding the row of 123.
      const row = [...page()!.querySelectorAll('.GridRow')].find((one) => readable(one).startsWith(`${edited} `));
      await hand.click(buttonIn(row, /^编辑/));
    } else {
      await hand.click(buttonIn(page(), /^新增/));
      await pass(400);
      await hand.click(named('[role=menuitem]', '证券列表'));
    }
    await pass(2000);
    const form = question();
    if (!form) {
      faults.push(`no form opens for ${edited}`);
      break;
    }
    let name = `类${between(100, 999)}`;
    // Reads name when it is called, so a later try types the name chosen for it.
    const type = () => fill(hand, fieldIn(form, '分类名称'), name);
    await type();
    let members = await importFile();
    const isBeside = edited && chance(30);
    if (isBeside) changeBeside(edited);
    const kind = chance(60) ? pick(['lose', 'late', 'slow', 'refuse', 'drop', 'twice'] as const) : undefined;
    // one that is there is asked for before it is changed
    if (kind)
      harms.add({ kind, funcid: PB_LBM.RISKINFO_QUERY, ms: pick([500, 40_000]), after: edited ? between(0, 3) : 0 });
    // Taken after the colleague's change, which therefore doesn't count as one made by the saves
    // below.
    const found = books();
    for (let times = 0; times < 3 && isSeen(form); times++) {
      // who thinks better of it means one class
      if (times && chance(70)) {
        name = `类${between(100, 999)}`;
        await type();
      }
      if (times && chance(30)) members = await importFile();
      const { said, text } = await saveForm(world, hand, form);
      // The harm stays for the first two tries, and a third one goes without it.
      if (times) harms.clear();
      const now = books();
      const changed = [...now].filter(([sno, one]) => found.get(sno) !== one);
      tell(
        `${edited || 'a new one'} as ${name}: ${said}${kind ? ` with ${kind}` : ''} ${text}; there is ${changed.join(' | ')}`,
      );
      const fault = (words: string) =>
        void faults.push(`${edited} ${name} ${words}: ${said} ${text}: ${changed.join(' | ')}`);
      if (said === 'silent') fault('has no answer');
      if (said === 'done' && !changed.some(([, one]) => one === `${name}: ${members}`))
        fault(`isn't there with ${members}`);
      // Only the first try is held to this: at a later one, what an earlier try sent may have
      // arrived meanwhile.
      if (/refused|kept/.test(said) && changed.length && !times) fault('is there');
      if (changed.length > 1) fault('is there more than once');
      if (said === 'done' && isBeside) fault('undoes what a colleague did');
    }
    harms.clear();
    // what is slow is there by then
    await pass(60_000);
    // With 4 classes before, a new one may make 5 at most, even after three tries under different
    // names; a changed one leaves 4.
    if (books().size > before.size + (edited ? 0 : 1)) faults.push(`${name} is there twice in the end`);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    await pass(1000);
    faults.push(...window.faults());
  }
  await window.close();
  return faults;
});
