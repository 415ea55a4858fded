/*
 * Clicks through the pages on which money, holdings and deals are corrected by hand, and compares
 * what the window tells with what the firm books. The booking methods of the firm are wrapped
 * first, so that each booking leaves a line in booked. A step then opens a form, enters a number
 * not used before, may disturb the call, saves, and looks at the lines that were added. A save
 * with an unknown end is repeated and must not leave a second booking.
 */
import { ADMIN_PAGE, ADMIN_PAGE_LBM, bsFlagConst, PriceMode } from '@ob/trade';
import { buttonIn } from './dialogs.testing';
import { fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { changeForm, filledIn, openForm, saveForm } from './office-form.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Books that are corrected by hand: money and securities of accounts, and deals that nobody told. What stood in the form is what is
// booked, for that account or order and once, and what its user is told of it is so.

const { FINANCE_ADJUST, ADJUST_SEC_CONFIRM, MANUAL_DEAL } = ADMIN_PAGE_LBM;
/**
 * number names the field that takes the distinctive amount, and funcid the call that is disturbed
 * while this form is saved.
 */
const ways = [
  { menu: ADMIN_PAGE.ADJUSTMENTS, button: /^资金调整$/, number: 'effectbal', funcid: FINANCE_ADJUST },
  { menu: ADMIN_PAGE.ADJUSTMENTS, button: /^证券调整$/, number: 'adjustqty', funcid: ADJUST_SEC_CONFIRM },
  { menu: ADMIN_PAGE.ADJUSTMENTS, button: /^证券冻结$/, number: 'adjustqty', funcid: ADJUST_SEC_CONFIRM },
  { menu: ADMIN_PAGE.MANUAL_DEALS, button: /^人工成交$/, number: 'matchqty', funcid: MANUAL_DEAL },
];

simulatePages('corrections page', async (world) => {
  const { pick, pass, chance, tell, between, firm } = world;
  const { faults: harms, exchange, money } = firm.practice;
  const window = await openWindow(world, '80012', true);
  const { hand } = window;
  const { host } = await import('@ob/renderer');
  const faults: string[] = [];

  /** What has been booked, and where. */
  const booked: string[] = [];
  const book = (text: string) => {
    booked.push(text);
    tell(`the firm books ${text}`);
  };
  const { adjust } = money;
  // Called with money as this, since the method was taken off its object. Only what isn't refused
  // is recorded, and the refusal goes back unchanged.
  money.adjust = (account, amount, remark) => {
    const refusal = adjust.call(money, account, amount, remark);
    if (!refusal) book(`${account.project.projectid} ${amount}`);
    return refusal;
  };
  const { matchByHand } = exchange;
  exchange.matchByHand = (ordersno, qty, price, notes) => {
    const refusal = matchByHand.call(exchange, ordersno, qty, price, notes);
    if (!refusal) book(`${ordersno} ${qty} ${price}`);
    return refusal;
  };
  // Holdings are adjusted on the accounts themselves, so each one is wrapped on its own. Here the
  // line is written before the method runs, without regard to its result.
  for (const account of exchange.accounts.values()) {
    const { adjust: adjustHolding, freezeHolding } = account;
    const { projectid } = account.project;
    account.adjust = (security, secuid, qty) => {
      book(`${projectid} ${security.code} ${secuid} ${qty}`);
      return adjustHolding.call(account, security, secuid, qty);
    };
    account.freezeHolding = (holding, qty) => {
      book(`${projectid} ${holding.stkcode} ${holding.secuid} frozen ${qty}`);
      return freezeHolding.call(account, holding, qty);
    };
  }

  const order = (stkcode: string) => {
    // 91% of the close, rounded up to the cent: a close of 10.00 gives 9.10, and 7.77 gives 7.08.
    const price = Math.ceil(exchange.security({ market: '1', stkcode })!.close * 91) / 100;
    const line = { projectid: pick([1001, 1002, 1013]), market: '1', stkcode, bsflag: bsFlagConst.ZQMR, price };
    const limited = { ...line, pricemode: PriceMode.LIMIT_PRICE, qty: 100 * between(1, 30), amount: 0, more: {} };
    exchange.place([limited], { uid: 100_001, name: '' });
  };
  for (const code of ['600000', '600036', '600001']) order(code);

  // Raised before each use, so the first entry is 101 and no amount comes twice. That is how a
  // booking is matched to its form.
  let number = 100;
  // Ends with the first fault, because whatever a failed step leaves open would disturb the next
  // ones.
  for (let step = between(6, 14); step > 0 && !faults.length; step--) {
    const { menu, button, number: name, funcid } = pick(ways);
    if (chance(30)) order(pick(['600000', '600036', '600004']));
    host.router.navigateTo(menu);
    await pass(between(800, 2500));
    const page = seen(`[data-menu="${menu}"]`)!;
    // what an account holds comes when it is chosen
    for (const at of [0, 1]) {
      // Read anew for each grid, as the choice in the first may fill the second.
      const rows = [...(page.querySelectorAll('.paged-grid')[at]?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
      if (rows.length) await hand.click(pick(rows).querySelector('[role=gridcell]'));
      await pass(1000);
    }
    const press = buttonIn(page, button);
    if (!press || press.matches(':disabled')) {
      tell(`${button} can't be pressed`);
      continue;
    }
    await hand.click(press);
    await pass(between(1500, 3000));
    const form = openForm();
    if (!form) continue;
    // Other fields are changed first and the distinctive number is written last, so that it is the
    // one that stands when saving.
    await changeForm(world, hand, form, 2);
    await fill(hand, form.querySelector(`[data-field=${name}] input`), String(++number));
    await hand.press('Tab');
    await pass(between(300, 2500));
    // Read after the field was left and some time has passed, so it holds what the form made of
    // the entries.
    const filled = filledIn(form);
    tell(`${button}: ${JSON.stringify(filled)} ${readable(form.querySelector('[data-field=matchqty]'))}`);
    const kind = chance(45) ? pick(['lose', 'late', 'slow', 'refuse', 'drop', 'twice'] as const) : undefined;
    if (kind) harms.add({ kind, funcid, ms: pick([500, 5000, 60_000]) });
    // Marks where this step's lines begin, as booked grows over the whole run.
    const before = booked.length;
    const { said, text } = await saveForm(world, hand);
    // Removed after this save, so that closing the form and the next step meet no leftover
    // disturbance.
    harms.clear();
    const now = booked.slice(before);
    tell(`${said}${kind ? ` with ${kind}` : ''}: ${text.slice(0, 200)}`);
    const fault = (words: string) =>
      void faults.push(`${button} ${JSON.stringify(filled)} ${words}: ${said} ${text} ${now}`);
    if (said === 'silent') fault('has no answer');
    // Done means exactly one booking, refused or kept means none. An unknown end may have either
    // and is settled by the second save below.
    if (said === 'done' && now.length !== 1) fault(`is there ${now.length} times`);
    if (/refused|kept/.test(said) && now.length) fault('is there');
    // The first word of a line is the account or order and must occur in the form. One of the
    // other parts must match the number, whatever its sign.
    for (const one of now) {
      const [where, ...what] = one.split(' ');
      const shown = Object.values(filled).join(' ');
      if (!shown.includes(where!)) fault('is booked elsewhere');
      // Where the form shows a multiplier after the quantity, the booking is in units: 105 with
      // x10 has to appear as 1050. Without one the factor is 1.
      const [unit = 1] =
        /x(\d+)/
          .exec(readable(form.querySelector('[data-field=matchqty]')))
          ?.slice(1)
          .map(Number) ?? [];
      if (!what.some((part) => Math.abs(Number(part)) === number * unit)) fault('is another number');
    }
    if (said === 'unknown' && isSeen(form)) {
      // who thinks better of it means one of them
      if (chance(50)) await fill(hand, form.querySelector(`[data-field=${name}] input`), String(++number));
      await hand.press('Tab');
      const again = await saveForm(world, hand);
      // what is slow is booked by then
      await pass(60_000);
      tell(`once more: ${again.said} ${again.text.slice(0, 100)}`);
      // Counted from before the first save, so a booking that came late from it is included. If
      // the repetition is told as done, there must be one.
      const times = booked.length - before;
      if (times > 1 || (again.said === 'done' && !times)) fault(`is there ${times} times in the end`);
    }
    // The form has to be closable whatever the outcome was. A text returned here says what keeps
    // it open.
    const stays = await tidyUp(world, hand);
    if (stays) fault(`can't be closed: ${stays}`);
    if (question()) tell(readable(question()));
    faults.push(...window.faults());
  }
  await window.close();
  return faults;
});
