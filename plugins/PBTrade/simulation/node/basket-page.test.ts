/*
 * Orders baskets through the real page and compares the confirmation text with the instructions
 * that reach the exchange. Three baskets are created first, and then each round tidies up, opens
 * the basket page and orders with care, orders in a hurry, or reloads. A careful order notes how
 * many instructions exist, reads the agreed numbers per account out of the question, and
 * afterwards measures what has been added. Orders made in a hurry have no such comparison, and
 * just have to leave a page that still works.
 */
import { PB_LBM } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { fill } from './fields.testing';
import { isSeen, readable } from './layout.testing';
import { type Answer, orderForm, seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Baskets on their real page: bought, sold and rebalanced to, for several accounts at once. What goes out is what its user has agreed to,
// by account, once, and he isn't told anything else.

const USER = 100001;
const [ACCOUNTS, ON_MARGIN] = [
  [1001, 1013, 1002],
  [1003, 1015],
];
const { INSTR_ORDER_MULTI, QUERY_INDEX_DETAIL_INFO_SIMPLE, RISK_PRECALC } = PB_LBM;
const calls = [INSTR_ORDER_MULTI, INSTR_ORDER_MULTI, QUERY_INDEX_DETAIL_INFO_SIMPLE, RISK_PRECALC];
/**
 * The names resemble each other on purpose of the search: 甲2 is also the beginning of 甲21, so a
 * choice by the first letters alone could take the wrong basket.
 */
const names = ['甲2', '甲12', '甲21'];

interface Wish {
  readonly side: string;
  readonly accounts: readonly number[];
  readonly name: string;
  readonly num: number;
  /** Of its one account, where it isn't for all that this has. */
  readonly scheme?: string | undefined;
}

const isPreview = (label: Element) => isSeen(label) && readable(label) === '指令预览';

simulatePages('basket page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { baskets, exchange, securities } = firm.practice;
  // Holdings with enough to sell, so that selling the first basket has something to work on.
  const held = [...exchange.accounts.get(ACCOUNTS[0]!)!.holdings.values()].filter(
    ({ sellable, stkcode }) => sellable > 1000 && stkcode.startsWith('60'),
  );
  for (const [at, indexname] of names.entries()) {
    // The ranges may overlap: the second basket begins at 600018 and the third at 600022, so a
    // second one with 5 or 6 members shares codes with the third.
    const others = Array.from({ length: between(2, 6) }, (_, one) => `${600_014 + 4 * at + one}`);
    // he can sell the first one
    const codes = at ? others : [...new Set(held.map(({ stkcode }) => stkcode))].slice(0, 4);
    const members = codes.map((stkcode) => ({ market: '1', stkcode, qty: 100 }));
    baskets.create({ indexname, righttype: '1' }, members, USER, securities);
  }
  const window = await openWindow(world);
  // Both forms drive the same page, `calm` with the window's own hand and `hurried` with the
  // careless one.
  const calm = orderForm(world, window.hand);
  const quick = carelessHand(world, window.hand);
  const hurried = orderForm(world, quick);
  const faults: string[] = [];
  let count = 0;
  // Read from the selected tab each time, because it decides which accounts and sides `wish` may
  // choose from.
  const isOnMargin = () => seen('.order-page [role=tab][aria-selected=true]')?.textContent === '信用篮子';
  const wish = (): Wish => {
    const all = isOnMargin() ? ON_MARGIN : ACCOUNTS;
    const side = pick(isOnMargin() ? ['融资', '买入', '卖出', '调仓'] : ['买入', '买入', '卖出', '调仓']);
    // A scheme is chosen just for selling and rebalancing, and then for a single account.
    const scheme = /卖出|调仓/.test(side) && chance(40) ? pick(['红利精选', '成长轮动']) : undefined;
    // Two picks that may be the same, and the set merges them: 1001 twice gives one account, 1001
    // and 1013 give two.
    const accounts = scheme ? [pick(all)] : [...new Set([pick(all), pick(all)])];
    // `num` rises with each wish, careful or not, so no two wishes of a run ask for the same
    // number.
    return { side, accounts, name: pick(names), num: ++count, scheme };
  };

  const chooseScheme = async (wanted: string) => {
    await pass(300);
    // Clicks the rows whose tick differs from what is wanted. One that is already right stays
    // alone, as a click would turn it round.
    for (const row of seen('.MinstrScheme')?.querySelectorAll('.GridRow') ?? [])
      if (readable(row).includes(wanted) !== row.matches('.checked'))
        await window.hand.click(row.querySelector('.check_box'));
  };
  const fillIn = async ({ accounts, side, name, num, scheme }: Wish, form: typeof calm, hand: typeof quick) => {
    await form.tick(accounts);
    const label = (field: string, text: string) =>
      [...(form.form()?.querySelectorAll(`[data-field=${field}] label`) ?? [])].find((one) => readable(one) === text);
    await hand.click(label('opType', side));
    await hand.click(label('templetType', '篮子'));
    // The choice between account and scheme isn't there in every case, and without it nothing is
    // clicked.
    const range = label('fundInfoSwitch', scheme ? '按组合' : '按账户');
    if (range) await hand.click(range);
    if (scheme) await chooseScheme(scheme);
    await form.fill('stock', name);
    await hand.press('Enter');
    await form.fill('num', String(num));
    // its members and their prices come
    await pass(between(300, 3000));
  };
  /** What has come since, by account: how many securities, and how many of them. */
  const cameSince = (known: number, id: number) => {
    // New instructions are appended, so skipping the first `known` leaves what has come since. Two
    // of them with 300 and 500 give [2, 800].
    const rows = [...exchange.instrs.values()].slice(known).filter(({ projectid }) => projectid === id);
    return [rows.length, rows.reduce((sum, { instrqty }) => sum + instrqty, 0)] as const;
  };
  /** He leaves out a share, and types how many he wants of another one. */
  const changeRows = async (qty: number) => {
    const { hand } = window;
    await hand.click([...document.querySelectorAll('[role=radiogroup] label')].find(isPreview));
    await pass(300);
    const quantityIn = (row: Element | undefined) => row?.querySelector('input[aria-label$=数量]');
    // Read from the page on each call, and limited to ticked rows that have a quantity field.
    const rows = () => [...(seen('.list-tab')?.querySelectorAll('.GridRow.checked') ?? [])].filter(quantityIn);
    const [left, typed, ...others] = rows().map((row) => /\d{6}/.exec(readable(row))![0]);
    // At least three rows are needed: one to leave out, one to type into, and one that stays as it
    // was. Otherwise nothing is changed.
    if (!others.length) return undefined;
    // The quantity comes before the tick. `rows` holds just ticked ones, so without the first row
    // the second would move up, and index 1 would be another share.
    await fill(hand, quantityIn(rows()[1]), String(qty));
    await hand.press('Enter');
    await pass(300);
    await hand.click(rows()[0]?.querySelector('.check_box'));
    await pass(300);
    tell(`without ${left}, and ${qty} of ${typed}`);
    return { left, typed, qty };
  };
  const orderWithCare = async () => {
    const wanted = wish();
    const { accounts, name, side, scheme } = wanted;
    tell(`wants ${JSON.stringify(wanted)}`);
    const heard = window.told.length;
    await fillIn(wanted, calm, window.hand);
    // a machine that has just woken leaves clicks out, and says so: he looks at his form, and begins anew
    if (window.told.slice(heard).some((one) => one.includes('刚才的操作未执行'))) return;
    const changed = chance(40) ? await changeRows(100 * between(50, 90)) : undefined;
    await window.hand.click(calm.field('num'));
    // Taken right before sending, as everything beyond this count is held to be the result of this
    // order.
    const known = exchange.instrs.size;
    const agreed = new Map<number, readonly [number, number]>();
    const { indexid } = baskets.of(USER).find(({ indexname }) => indexname === name)!;
    const meant = { accounts, code: `${name} ${indexid}`, qty: accounts.length };
    const { said, text }: Answer = await calm.send(meant, (asked) => {
      tell(`agrees to ${asked}`);
      for (const id of accounts) {
        const { fundname, projectname } = exchange.accounts.get(id)!.project;
        // who has nothing to sell isn't there, and what the firm forbids doesn't go out
        const line = new RegExp(`${fundname} ${projectname} \\S+ \\S+ (\\d+) (\\d+) [\\d.]+ (?!禁止)`);
        // Number of securities and total quantity from the account's line in the question. Without
        // a matching line both are 0, and anything that arrives for this account is then too much.
        const [, types = 0, qty = 0] = line.exec(asked) ?? [];
        agreed.set(id, [Number(types), Number(qty)]);
      }
    });
    const came = accounts.map((id) => cameSince(known, id));
    tell(`${said} "${text}"; the firm has ${JSON.stringify(came)}`);
    const rows = [...exchange.instrs.values()].slice(known);
    // True if the code has come at least as often as there are accounts. The row left out may
    // belong to one account while another still orders the same share, so fewer than that proves
    // nothing.
    const hasAll = (code = '') => rows.filter(({ stkcode }) => stkcode === code).length >= accounts.length;
    // The changed rows are checked just where the order was told as done and no account was left
    // with nothing to order.
    if (changed && said === 'done' && agreed.size && [...agreed.values()].every(([types]) => types)) {
      if (hasAll(changed.left)) faults.push(`${changed.left} was left out, and has gone out`);
      if (!rows.some(({ stkcode, instrqty }) => stkcode === changed.typed && instrqty === changed.qty))
        faults.push(`${changed.qty} of ${changed.typed} were typed, and have not gone out`);
    }
    // Scheme names by id, over the accounts of this order, to see whether an instruction belongs
    // to the scheme that was chosen.
    const schemes = new Map(accounts.flatMap((id) => [...exchange.accounts.get(id)!.schemes]));
    const astray = rows.filter(({ schemeid }) => scheme && schemes.get(schemeid) !== scheme);
    if (astray.length)
      faults.push(`${astray.length} of ${side} ${name} were for ${scheme}, and are for another scheme`);
    if (said === 'silent') faults.push(`nobody says what became of ${side} ${name}`);
    // he may have said that he wants no question
    for (const [at, id] of agreed.size ? accounts.entries() : []) {
      const [[types, qty], [wantedTypes, wantedQty]] = [came[at]!, agreed.get(id) ?? [0, 0]];
      const told = `${id}: ${types} of ${wantedTypes} securities, ${qty} of ${wantedQty}, told as ${said} ${text}`;
      // More than agreed is a fault whatever he was told, and less is one if he was told that it
      // is done. Agreed to 1200 and with 900 there, "done" is wrong, while another answer may be
      // right.
      if (types > wantedTypes || qty > wantedQty || (said === 'done' && qty !== wantedQty)) faults.push(told);
    }
    // The reverse case: he hears that it failed, and yet every account has the full quantity he
    // agreed to.
    if (
      /refused|unsent|kept/.test(said) &&
      agreed.size &&
      accounts.every((id, at) => came[at]![1] === agreed.get(id)![1])
    )
      faults.push(`${side} ${name} was told as ${said}, and is there: ${text}`);
  };
  const orderInHurry = async () => {
    const wanted = wish();
    tell(`in a hurry for ${JSON.stringify(wanted)}`);
    await fillIn(wanted, hurried, quick);
    await pressOn(world, quick);
  };

  for (let step = between(5, 12); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['instr']);
    const stays = await tidyUp(world, window.hand);
    // Noted before the page is used again, since a question that stays would block what follows.
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // who has just woken the computer clicks twice
    while (!seen('.order-page .order-form')?.querySelector('[data-field=templetType]')) {
      await window.openMenu('篮子指令');
      await pass(1000);
    }
    await calm.open(chance(80) ? '普通篮子' : '信用篮子');
    await pass(500);
    if (chance(60)) await orderWithCare();
    else if (chance(80)) await orderInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  tell(`${exchange.instrs.size} instructions`);
  await window.close();
  return faults;
});
