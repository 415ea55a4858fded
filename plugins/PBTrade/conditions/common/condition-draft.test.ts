/*
 * Runs ConditionDraft against a host made of the test desk, a manual clock and a queue of prepared
 * answers. Every request the draft sends is recorded in `sent`, and its `cmd` tells a creation
 * (41001) from a deletion (41004). The tests follow the replacement of an old order, the question
 * about prices, answers that come late or not at all, and the choice of the security that is
 * watched. The variables at the top are shared with the host's closures and set anew before each
 * test.
 */
import { type LbmAnswer, ManualClock, type Quote, type Security, TIMED_OUT, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import { conditionDesk } from './condition-desk.testing';
import { ConditionDraft } from './condition-draft';
import type { ConditionRow } from './condition-row';
import { thrownOutToday } from './price-limits';

const clock = new ManualClock();
let sent: TradeRow[];
let answers: LbmAnswer[];
let isIdle: boolean;
let isMeant: boolean;
let told: string[];
let whileAsked: () => void;
beforeEach(() => {
  whileAsked = () => {};
  [sent, answers, told, isIdle, isMeant] = [[], [], [], true, true];
});

/**
 * With an original the draft reads that order into its form; without one it begins with a single
 * empty order.
 */
const open = (original?: TradeRow) =>
  new ConditionDraft(
    {
      ...{ ...conditionDesk, clock, accounts: () => ['1001'], nextOperator: () => '', isIdle: () => isIdle },
      // Only what is said after the form was closed arrives here; otherwise the draft keeps it in
      // `message`.
      tell: (text) => void told.push(text),
      // Stands for the question to the user. `whileAsked` runs first, so a test can change the
      // state of the old order while the draft is waiting for the answer.
      async meansPrices(rows) {
        whileAsked();
        return isMeant || !thrownOutToday(market, rows);
      },
      async manageConditionOrder(order) {
        sent.push(order);
        // Answers are used up in order, and once none is left each request succeeds with errcode
        // 0.
        return answers.shift() ?? { errcode: 0 };
      },
    },
    original,
  );
/**
 * The day's range is 9 to 11, in steps of 0.01 and buying lots of 100; the prices and quantities
 * below are chosen around these.
 */
const limits = { maxrisevalue: 11, maxdownvalue: 9 } as Quote;
const security = { priceunit: 0.01, buyunit: 100, minbuyqty: 100 } as Security;
const market = { quote: () => limits, stock: () => security };
const original = {
  ...{ kid: '7', strategy_sno: 7, projectid: 1001, instr_type: '1', stkid: '600000SS', bsflag: '0B', qty: 100 },
  ...{ price_mode: '2', price_type: '9', price: 10.6, valid_period: '1', begin_time: 93_000, end_time: 150_000 },
  ...{ param_value: 'REF(600000SS,10)<=-3%', offset: 0, offsettype: '' },
};
const commands = () => sent.map(({ cmd }) => cmd);

test('who saves an order untouched places the same one, and the old one goes behind it', async () => {
  const draft = open(original);
  expect(await draft.send()).toBe(true);
  expect(commands()).toEqual([41001, 41004]);
  // A new order must not carry the identity of the old one, so `kid` and `strategy_sno` are left
  // out of the comparison.
  const { kid: _, strategy_sno: __, ...same } = original;
  // Two fields differ in form from the original: an offset of 0 without a type goes out empty, and
  // valid_period '1' goes out as 49, the character code of '1'.
  expect(sent[0]?.strategy_info).toMatchObject({ ...same, offset: '', valid_period: 49 });
  expect(sent[1]?.strategy_info).toMatchObject({ strategy_sno: 7 });
});

test('a price that the exchange does not take today goes out once the user says that he means it', async () => {
  const draft = open({ ...original, price: 11.01 });
  isMeant = false;
  // A refusal at the question must also reset `isSending`, or the second `send` would return false
  // at once.
  expect([await draft.send(), draft.isSending, sent]).toEqual([false, false, []]);
  isMeant = true;
  expect(await draft.send()).toBe(true);
  const row = { market: '1', stkcode: '600000', stkname: '海天股份', price_mode: '2' } as ConditionRow;
  const told = (price: string, over = {}) => thrownOutToday(market, [{ ...row, price, ...over }]);
  expect(told('11.01')).toContain('海天股份的价格11.01高于今日涨停价11，');
  expect(told('8.99')).toContain('低于今日跌停价9，');
  // The limits themselves are still accepted, and a row with price_mode '1' isn't measured against
  // them even at 99.
  expect([told('11'), told('9'), told('99', { price_mode: '1' })]).toEqual(['', '', '']);
  // 10.005 lies between 9 and 11, so only the price step can speak against it.
  expect(told('10.005')).toContain('价格10.005不是最小变动单位0.01的整数倍，');
  const ordered = (qty: string, bsflag: string) => told('10', { qty, bsflag });
  expect(ordered('150', '0B')).toContain('数量150不是100的整数倍，');
  // The lot counts for the buy only: 150 is refused with '0B' and passes with '0S'.
  expect([ordered('200', '0B'), ordered('150', '0S')]).toEqual(['', '']);
  // nothing is known of it
  expect(thrownOutToday({ ...market, quote: () => undefined }, [{ ...row, price: '99' }])).toBe('');
});

test('the old order stays while the new one is refused, and one that runs again is not replaced', async () => {
  const draft = open(original);
  answers = [{ errcode: -1, errmsg: '没有权限' }];
  expect(await draft.send()).toBe(false);
  expect([commands(), draft.faultOf(draft.table.rows[0]!)]).toEqual([[41001], '没有权限']);
  // The first pass starts out idle and is caught by the second look, after the question; the next
  // is caught by the look before it. Both must send nothing, so `sent` stays at one.
  whileAsked = () => (isIdle = false);
  // while the user is asked about its price, and before
  for (let times = 0; times < 2; times++) {
    expect([await draft.send(), draft.isSending]).toEqual([false, false]);
    expect([sent.length, draft.message]).toEqual([1, '原条件单的状态已改变，请先停止后再修改']);
  }
});

test.each([
  ['', true, [41001, 41004], []],
  [', though the form is closed', true, [41001, 41004], []],
  [' unless it was started meanwhile', false, [41001], [expect.stringContaining('以免两者都触发')]],
])(
  'what nobody answers for is not sent again; the old order goes when it is heard of%s',
  async (how, stays, gone, news) => {
    const draft = open(original);
    let hear = (_answer: LbmAnswer) => {};
    // `later` is the answer that still arrives after the timeout; the test releases it through
    // `hear`.
    answers = [{ errcode: TIMED_OUT, errmsg: '未收到应答', later: new Promise((resolve) => (hear = resolve)) }];
    expect(await draft.send()).toBe(false);
    // An unknown outcome counts as settled, so no order is left to send and the request isn't
    // repeated.
    expect(await draft.send()).toBe(false);
    expect(commands()).toEqual([41001]);
    // Closing the form mustn't end the wait here, as the original hasn't been replaced yet.
    if (how) draft.dispose();
    // Set only after both sends, so that it is the check just before the deletion that notices it.
    isIdle = stays;
    hear({ errcode: 0 });
    await clock.advanceAsync(1000);
    await vi.waitFor(() => expect([commands(), told]).toEqual([gone, news]));
  },
);

test('an order that may have gone out stays as it went, whatever the others are to wait for now', async () => {
  const draft = open();
  draft.change({ kind: 'TPAMT', stkid: '600000SS' });
  draft.table.save(0, { ...draft.table.rows[0]!, price: '11', amt: '10000' });
  answers = [{ errcode: TIMED_OUT, errmsg: '未收到应答' }];
  await draft.send();
  const [gone] = draft.table.rows;
  draft.change({ kind: 'LAST', stkid: '000001SZ' });
  // The new kind and security would be written into the rows, but `change` passes over settled
  // ones, and an unknown outcome is settled.
  expect([commands(), draft.table.rows[0]]).toEqual([[41001], gone]);
});

test('each order waits for its own security unless another price is named', async () => {
  const draft = open();
  const stock = { stkid: '600000SS', stkcode: '600000', market: '1', stkname: '' };
  draft.table.handleChangeStock(0, stock, draft.table.rows[0]!);
  draft.table.save(0, { ...draft.table.rows[0]!, price: '10', qty: '100' });
  expect(await draft.send()).toBe(false);
  // The order's own security already serves as the one watched, so the first thing missing is the
  // trigger price.
  expect(draft.faultOf(draft.table.rows[0]!)).toBe('请填写触发价格');
  draft.change({ value: '9.5', sign: '<=' });
  const textOfFirst = () => draft.conditionOf(draft.table.rows[0]!).text;
  expect(textOfFirst()).toBe('LAST(600000SS)<=9.5');
  draft.change({ stkid: '000300SS' });
  // A security named in the terms goes before the order's own 600000SS.
  expect(textOfFirst()).toBe('LAST(000300SS)<=9.5');
  // what is typed and not chosen is no choice of the order's own
  draft.change({ stkid: '', isOpen: true });
  expect([await draft.send(), draft.faultOf(draft.table.rows[0]!)]).toEqual([false, '请从列表中选择监控的证券或指数']);
  draft.change({ isOpen: false });
  // With nothing typed any more and no security named, the order waits for its own again and can
  // go out.
  expect(await draft.send()).toBe(true);
});
