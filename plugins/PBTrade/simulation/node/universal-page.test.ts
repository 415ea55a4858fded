/*
 * Fills in forms that the firm describes, on several tabs of one page, while calls fail and
 * descriptions change under the user's hands. Each order takes the next number from count, and a
 * business turns that number into both the values typed and the test that finds the instruction
 * again. order repeats until it is told done or sees its mark in the list, then checks that no
 * account has it twice. The main loop mixes this with hurried orders, cancelling and reloading,
 * and gathers the faults of all of them.
 */
import { bsFlagConst, PB_LBM } from '@ob/trade';
import type { InstrRow } from '../../../../practice/common/exchange/rows';
import { carelessHand, pressOn } from './careless.testing';
import { actions, hearOf, takeBack } from './day-lists.testing';
import { choose } from './dialogs.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Businesses whose forms the firm describes, and passwords for its votes, on their page. The firm thinks again while they are filled in.
// Each is there once for each account, and is told as it is.

const { YSYY, ZTG, YATP, MMFWJH } = bsFlagConst;
const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI],
  ...[PB_LBM.QUERY_UNIVERSAL_CONFIG, PB_LBM.RISK_PRECALC, PB_LBM.BATCH_INSTR_CANCEL],
];
const ACCOUNTS = [1001, 1013, 1009];
const PROPOSALS = ['总议案', '议案一', '议案二'];

/**
 * fields and is have to agree: whatever one makes of the number, the other must recognise in the
 * exchange's row.
 */
interface Business {
  readonly tab: string;
  readonly group?: string;
  readonly bsflag: string;
  /** What is filled in, from the number of the order. What has to be chosen comes from a list. */
  fields(count: number): Readonly<Record<string, string>>;
  is(instr: InstrRow, count: number): boolean;
}
/**
 * Two businesses share this tab and differ by group, so cancelling on it concerns both.
 */
const common = { tab: '通用交易' };
const businesses: readonly Business[] = [
  {
    ...{ ...common, group: '交易业务', bsflag: YSYY },
    fields: (count) => ({ stock: '600000', bsflag: '预受要约', price: '10', instrqty: `${100 * count}` }),
    // For order 3 the form gets 300, and an instruction of 300 is the one looked for.
    is: ({ instrqty }, count) => instrqty === 100 * count,
  },
  {
    ...{ ...common, group: '非交易业务', bsflag: ZTG },
    fields: (count) => ({
      ...{ stock: '000001', bsflag: '转托管', contractno: '南方证券营业部', instrqty: `${100 * count}` },
    }),
    is: ({ instrqty }, count) => instrqty === 100 * count,
  },
  {
    ...{ tab: '议案投票', bsflag: YATP },
    // a meeting for each order
    fields: (count) => ({
      ...{ stock: String(600_000 + count), bsflag: '议案投票', price: PROPOSALS[count % 3]!, instrqty: '同意' },
    }),
    // A vote is told by its stock, 600003 for order 3, because what is typed as its quantity is a
    // word and not a number.
    is: ({ stkcode }, count) => stkcode === String(600_000 + count),
  },
  {
    ...{ tab: '密码服务', bsflag: MMFWJH },
    fields: (count) => ({ code: String(1000 + count) }),
    // The code typed in is found again as the quantity of the instruction: 1003 for order 3.
    is: ({ instrqty }, count) => instrqty === 1000 + count,
  },
];

simulatePages('universal page', async (world) => {
  const { pick, between, chance, tell, pass, firm, clock } = world;
  const { exchange } = firm.practice;
  const held = [
    { market: '1', stkcode: '600000' },
    { market: '0', stkcode: '000001' },
  ];
  // Every account holds plenty of both stocks, so an order isn't short of shares.
  for (const id of ACCOUNTS) for (const one of held) exchange.accounts.get(id)!.hold(exchange.security(one), 1_000_000);
  const window = await openWindow(world);
  const quick = carelessHand(world, window.hand);
  const calm = orderForm(world, window.hand);
  const faults: string[] = [];
  let count = 0;

  // The pauses let the tab draw its contents before the next click looks for a label in them.
  const open = async ({ tab, group }: Business) => {
    await window.openMenu('综合交易');
    await window.hand.click(named('[role=tab]', tab));
    await pass(300);
    if (group) await window.hand.click(named('label', group));
    await pass(300);
  };
  const fillIn = async (hand: Hand, fields: Readonly<Record<string, string>>) => {
    for (const [name, text] of Object.entries(fields)) {
      // Looked up just before it is filled in, since the firm may have sent another form after the
      // field before. Its role decides whether to pick from a list or to type.
      const field = calm.field(name);
      if (field?.role === 'combobox') await choose(world, hand, field, text);
      else await fill(hand, field, text);
      await pass(between(100, 500));
    }
  };
  // Gives one count per account in the order of accounts, such as 1,0 when the second one has
  // nothing yet.
  const there = ({ bsflag, is }: Business, accounts: readonly number[], number: number) =>
    accounts.map(
      (id) =>
        [...exchange.instrs.values()].filter((one) => one.projectid === id && one.bsflag === bsflag && is(one, number))
          .length,
    );
  /** His form may be another one by then. */
  const thinkAgain = ({ bsflag }: Business) => {
    // A new label on the last element is enough to make the description differ, while the fields
    // keep their names and fillIn still finds them.
    tell('the firm thinks again');
    firm.practice.described.describe(bsflag, (form) => {
      form.children!.at(-1)!.attribute = { text: `提交${between(1, 1000)}` };
      return form;
    });
  };
  /** He wants it once, and does it again until he is told that it is done, or reads it in his list. */
  const order = async (business: Business) => {
    // Taken once, before the rounds, so that all attempts are for the same order and a second
    // instruction can be noticed.
    const number = ++count;
    // Two equal picks leave one account, so orders for one and for two accounts both occur.
    const accounts = [...new Set([pick(ACCOUNTS), pick(ACCOUNTS)])].sort();
    const fields = business.fields(number);
    // found counts anew on each call, which matters as late instructions may arrive between two of
    // them.
    const [name, found] = [`${business.bsflag} ${number}`, () => there(business, accounts, number)];
    const isAll = `已选 ${accounts.length} / ${accounts.length}`;
    tell(`wants ${JSON.stringify(fields)} for ${accounts}`);
    /** What his list has of it. */
    const mark = business.bsflag === YATP ? fields['stock'] : (fields['code'] ?? fields['instrqty']);
    // Up to four rounds. isFirst is true in the first alone, where an answer can't stem from an
    // earlier attempt.
    for (let left = between(1, 4), isFirst = true; left > 0; left--, isFirst = false) {
      // The list writes 1,000 where the mark is 1000, so commas go first. The spaces around the
      // mark keep 100 from matching inside 1100.
      if (readable(seen('.list-tab')).replaceAll(',', '').includes(` ${mark} `)) break;
      // Accounts and fields are set again in each round, because a reload or a closed form may
      // have cleared them.
      await calm.tick(accounts);
      await fillIn(window.hand, fields);
      // With the short patience he gives up after a second, most likely before the answer, and
      // then tries again.
      const patience = pick([1000, 150_000]);
      // He confirms only if the dialog shows every account as chosen, such as 已选 2 / 2, and speaks
      // of no unknown result. Otherwise a repeat might send a second one.
      const agrees = (asked: string) => asked.includes(isAll) && !/结果未知/.test(asked);
      const way = { key: '', asks: '下单确认', told: '下单：', agrees, patience };
      if (business.bsflag !== MMFWJH && chance(15)) clock.after(between(0, 8000), () => thinkAgain(business));
      const answer = await hearOf(world, window, way, accounts.length, () =>
        window.hand.click(seen('.order-form button[type=submit]')),
      );
      const said = readable(calm.form()?.querySelector('.tm-form-message'));
      tell(`${answer.said} "${answer.text}" ${said}; the firm has ${found()}`);
      // what comes late is of the first one
      if (isFirst && (answer.said !== 'silent' || patience > 1000))
        faults.push(...faultsOfAnswer(name, answer, found()));
      if (answer.said === 'done') break;
      // Whoever hears nothing loads the page again, so the next round has to learn from the list
      // what has gone out.
      if (answer.said === 'silent') await window.reload(world.isSudden());
      await pass(pick([100, 1000, 15_000, 60_000]));
      await tidyUp(world, window.hand);
      await open(business);
    }
    // Nothing there is accepted, since his rounds may run out before an order gets through. Two
    // for one account are not.
    if (found().some((times) => times > 1)) faults.push(`${name} was wanted once, and is there ${found()}`);
  };
  // It takes its own number, so that several presses here are never counted as a repeat of a calm
  // order.
  const orderInHurry = async (business: Business) => {
    await calm.tick([pick(ACCOUNTS)]);
    await fillIn(quick, business.fields(++count));
    await pressOn(world, quick);
  };

  /** Each tab lists its own. */
  const cancel = ({ tab }: Business) => {
    // Gathers the flags of this tab's businesses; for 通用交易 these are YSYY and ZTG. Rows of other
    // tabs are left alone.
    const flags = businesses.flatMap((one) => (one.tab === tab ? one.bsflag : []));
    return takeBack(world, window, actions.cancel, ({ bsflag }) => flags.includes(bsflag));
  };

  for (let step = between(5, 12); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    const business = pick(businesses);
    tell(`${business.tab} ${business.group ?? ''}`);
    await open(business);
    // a form may come late, or go while he fills it in
    const giveUp = ({ message }: Error) => tell(`gave up: ${message}`);
    // Each draw is made only if the one before it failed, so changing one number shifts the share
    // of all that follow.
    if (chance(65)) await order(business).catch(giveUp);
    else if (chance(50)) await orderInHurry(business).catch(giveUp);
    else if (chance(45)) faults.push(...(await cancel(business)));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  tell(`${exchange.instrs.size} instructions`);
  faults.push(...(await closeWhenCalm(world, window, ACCOUNTS)));
  return faults;
});
