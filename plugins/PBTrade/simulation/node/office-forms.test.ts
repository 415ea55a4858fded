/*
 * Drives the back office's form pages with random steps and holds the firm's books against what
 * the screen said. Each step opens a page, presses one of its buttons, may let a colleague change
 * the same record and may let the requests go wrong, then fills in the form and saves it. The
 * books are taken right before saving and again after the answer, and their differences are judged
 * by that answer. After a change that was told as done, the form may be opened once more to
 * compare its fields. The first step with a fault ends the run.
 */
import { ADMIN_MENU, ADMIN_PAGE, PB_MENU } from '@ob/trade';
import { isSeen, question, readable } from './layout.testing';
import { officeChanges } from './lies.testing';
import { type Books, booksOf, type Difference, differences } from './office-books.testing';
import { changeForm, type Filled, filledIn, openForm, saveForm } from './office-form.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';
import type { World } from './world.testing';

// Whatever the back office keeps in forms: somebody changes, adds and removes records of one page after the other, while a colleague
// changes them too. The firm has what he was told, of the record that he has read, and nothing else.

const { USER_MANAGER, ROLE_MANAGER, MENU_TEMPLATES, ORGANISATIONS, DICTIONARIES, SERVICE_GROUPS, ...P } = ADMIN_PAGE;
const A = ADMIN_MENU;
const pages = [
  ...[USER_MANAGER, ROLE_MANAGER, MENU_TEMPLATES, ORGANISATIONS, DICTIONARIES, SERVICE_GROUPS, P.SCHEDULED_JOBS],
  ...[P.SECURITY_INIT_TASKS, P.ADJUSTMENTS, P.OPEN_ACCOUNT, P.INDEXES, P.BROKERS, P.WORKFLOWS, P.PRODUCT_CONTACTS],
  ...[A.STOCKCLASSIFY, A.PRODUCT_ASSET_INFORMATION, A.TRADE_DATA_MANAGE, A.TRADE_TASKS_MANAGEMENT, A.STRATEGT_ARGS],
  ...[A.FREE_ACCOUT_MANAGEMENT, A.TRADE_MONITOR_CONFIG, A.High_Frequency_Trade_Monitor, PB_MENU.BILLS_MANAGEMENT],
];
/** Without those that save what stands on a page already. */
const actions = /^(?!保存|新增指标).*(修改|编辑|新增|增加|调整|设置|删除|开户|停止)/;
/** By what a record is known to have been changed, and what follows from another field. */
const stamps = /(\.version|\.by|\.changedAt|^securityTasks.*\.market)$/;
/**
 * Fields show "1,000" or "2027-01-12" where the books have 1000 or 20270112.
 */
const bare = (text = '') => text.replaceAll(/[,-]/g, '');

/** What a form is about: the record that says most of what stands there. */
function recordOf(books: Books, filled: Filled): string | undefined {
  const scores = new Map<string, number>();
  // The start is enough, since a field may show more behind the value that is kept. Empty texts
  // would fit everywhere, so they don't count.
  for (const { record, name, text } of books.values())
    if (text && bare(filled[name]).startsWith(text)) scores.set(record, (scores.get(record) ?? 0) + 1);
  const [first, second] = [...scores].toSorted(([, one], [, other]) => other - one);
  // One match may be chance, and a tie tells nothing: scores of 3 and 2 give the first record, 2
  // and 2 or a single 1 give none.
  return first && first[1] > 1 && first[1] !== second?.[1] ? first[0] : undefined;
}

/** Somebody else changes something of a record. Gives what, and how it is now. */
function changeBeside({ pick, tell }: World, books: Books, record: string) {
  const own = [...books].filter(([, one]) => one.record === record);
  const free = own.filter(([, { name }]) => /name|remark|phone|mail|desc|share|qty|limit/.test(name));
  if (!free.length) return undefined;
  const [place, { owner, name, text }] = pick(free);
  // "100" becomes "101" and "abc" becomes "abc同"; the next line keeps a number a number, so that
  // the record's types stay as they were.
  const now = /^\d+(\.\d+)?$/.test(text) ? String(Number(text) + 1) : `${text}同`;
  owner[name] = typeof owner[name] === 'number' ? Number(now) : now;
  // The form that is open already was filled from the older version, as it is when two people work
  // at once.
  for (const [, one] of own) if (one.name === 'version') one.owner['version'] = Number(one.text) + 1;
  tell(`a colleague changes ${place} from ${text} to ${now}`);
  return { place, now };
}

simulatePages('office forms', async (world) => {
  const { pick, pass, chance, tell, between, firm } = world;
  const { faults: harms } = firm.practice;
  const window = await openWindow(world, '80012', true);
  const { host } = await import('@ob/renderer');
  const { hand } = window;
  const faults: string[] = [];

  // Waits up to three seconds for a question. A question without fields gives undefined, and the
  // caller then takes the question itself; with no question at all, the form is looked for on the
  // page.
  const open = async (button: Element) => {
    await hand.click(button);
    for (let left = 30; left && !question(); left--) await pass(100);
    await pass(between(500, 2000));
    return openForm() ?? (question() ? undefined : seen('.monitor-screen section'));
  };

  for (let step = between(6, 12); step > 0 && !faults.length; step--) {
    const menu = pick(pages);
    host.router.navigateTo(menu);
    await pass(between(1500, 3000));
    const page = seen(`[data-menu="${menu}"]`)!;
    const rows = () => [...page.querySelectorAll('.GridRow')].filter(isSeen);
    if (!rows().length) {
      const ask = [...page.querySelectorAll('button')].find((one) => /^查询/.test(readable(one)));
      if (ask) await hand.click(ask);
      await pass(1500);
      if (question()) await hand.press('Enter');
      await pass(1500);
    }
    const row = rows().length ? pick(rows()) : undefined;
    if (row) await hand.click(row.querySelector('[role=gridcell]'));
    await pass(500);
    // Buttons inside other rows are left out, so that what is pressed belongs to the row that was
    // chosen above.
    const buttons = [...page.querySelectorAll('button')].filter(
      (one) =>
        isSeen(one) &&
        !one.matches(':disabled') &&
        actions.test(readable(one)) &&
        (!one.closest('.GridRow') || row?.contains(one)),
    );
    if (!buttons.length) {
      tell(`${menu} has nothing to press`);
      continue;
    }
    const edits = buttons.filter((one) => /修改|编辑/.test(readable(one)));
    const button = pick(edits.length && chance(60) ? edits : buttons);
    const isChange = edits.includes(button);
    const what = `${menu} ${readable(button)} of ${readable(row).slice(0, 60)}`;
    const fault = (text: string) => void faults.push(`${what}: ${text}`);

    const form = await open(button);
    const asked = question() ?? form;
    if (!asked) {
      tell(`${what}: opens nothing`);
      continue;
    }
    tell(`${what}: ${readable(asked).slice(0, 150)}`);
    const opened = form ? filledIn(form) : {};
    // Found before anybody changes anything, while the form and the books still agree.
    const record = recordOf(booksOf(world), opened);
    // of a menu template only its name changes, and the last one counts
    const isShared = isChange && menu !== MENU_TEMPLATES;
    // After the form was opened and before the books are taken below: the form holds the old
    // value, and the colleague's change isn't counted as one of the user's.
    const beside = isShared && record && chance(40) ? changeBeside(world, booksOf(world), record) : undefined;
    if (form && chance(80)) await changeForm(world, hand, form);
    const typed = form ? filledIn(form) : {};
    const touched = Object.keys(typed).filter((name) => typed[name] !== opened[name]);
    tell(`types ${touched.map((name) => `${name}: ${opened[name]} > ${typed[name]}`)}`);

    const kind = chance(35) ? pick(['lose', 'late', 'refuse', 'drop', 'twice'] as const) : undefined;
    // Which request a page will send isn't known here, so the harm waits at each of them.
    if (kind) for (const funcid of officeChanges) harms.add({ kind, funcid, ms: pick([500, 5000, 60_000]) });
    const before = booksOf(world);
    // A change may write fields that weren't there, empty or 0, and that counts for nothing. With
    // a new record such values do count.
    const changedNow = () =>
      differences(before, booksOf(world)).filter(
        (one) => !stamps.test(one.place) && !(one.before === undefined && /^0?$/.test(one.after!) && isChange),
      );
    const { said, text } = await saveForm(world, hand, asked);
    const changed = changedNow();
    tell(`${said}${kind ? ` with ${kind}` : ''}: ${text.slice(0, 200)}`);
    for (const one of changed.slice(0, 20)) tell(`   ${one.place}: ${one.before} > ${one.after}`);
    if (said === 'silent') fault('nobody says what became of it');
    // Who was told that nothing happened must find the books as they were.
    if (/refused|kept/.test(said) && changed.length) fault(`was told as ${said}, and is there: ${text}`);
    if (said === 'unknown' && form && isSeen(form)) {
      harms.clear();
      // who gives a new record another name still means one
      if (/新增|增加/.test(readable(button)) && chance(60)) await changeForm(world, hand, form);
      const again = await saveForm(world, hand, asked);
      tell(`once more: ${again.said} ${again.text.slice(0, 200)}`);
      // If the first attempt did arrive, the second may add nothing to it. If it hadn't arrived,
      // the second may well bring the change, and that is no fault.
      if (changed.length && JSON.stringify(changedNow()) !== JSON.stringify(changed)) fault('is there twice');
    }
    if (said === 'done' && isChange && form) {
      // of several choices some fields tell only how many there are
      const names = [...touched, ...Object.keys(typed).filter((name) => /^已选/.test(typed[name]!))];
      // A value may be kept under a name that is only like the field's: the field "market" covers
      // "markets", and "roles" covers "role". A new place passes, and so does a value with which
      // one of the fields begins.
      const isTyped = ({ place, after, before: was }: Difference) =>
        was === undefined ||
        names.some(
          (name) =>
            place.split('.').some((part) => part.startsWith(name) || `${part}s` === name) ||
            (after && bare(typed[name]).startsWith(after)),
        );
      const strange = changed.filter((one) => !isTyped(one));
      if (strange.length)
        fault(`changes what nobody touched: ${strange.map((one) => `${one.place} ${one.before} > ${one.after}`)}`);
      if (touched.length && !changed.length) fault(`has nothing of ${touched}`);
      if (new Set(changed.map((one) => one.record)).size > 1) fault('changes several records');
      // Saving must leave what the colleague wrote after the form was opened.
      if (beside && booksOf(world).get(beside.place)?.text !== beside.now)
        fault(`undoes a colleague's ${beside.place}`);
    }
    let stays = await tidyUp(world, hand);
    // what is on its way can't be left
    if (stays) await pass(60_000);
    if (stays) stays = await tidyUp(world, hand);
    if (stays) fault(`it can't be closed: ${stays}`);
    harms.clear();
    await pass(1000);
    // another product comes to its node, and the one that is chosen stays as it is
    const isOther = menu === SERVICE_GROUPS && touched.includes('fundid');
    // Opens the same form again: what was typed has to come back from the firm.
    if (said === 'done' && isChange && !isOther && form && record && isSeen(button)) {
      const again = await open(button);
      const now = again ? filledIn(again) : {};
      // The button may now open another record, whose fields would prove nothing.
      if (recordOf(booksOf(world), now) === record)
        // an empty number may be kept as 0, where nobody asks for it
        for (const name of Object.keys(now))
          if (typed[name] !== undefined && (now[name] || '0') !== (typed[name] || '0'))
            fault(`${name} was saved as ${typed[name]}, and is ${now[name]}`);
      await tidyUp(world, hand);
    }
    faults.push(...window.faults());
  }
  await window.close();
  return faults;
});
