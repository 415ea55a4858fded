/*
 * Exercises lending strategies from the form to the order that goes to the firm. The earlier tests
 * run ReverseRepoStore against a small fake firm whose rows change when strategies are started or
 * stopped, so what the store shows afterwards comes from asking again. Some of them hold a promise
 * open and resolve it by hand, to see what happens when a user leaves midway. The later tests
 * follow an order of the day: whether it is offered again, how it is worded, and what repoOrderOf
 * makes of it after a Confirmation. The rows at the top are shared, so tests spread them into
 * copies.
 */
import { type LbmAnswer, ManualClock, riskLevel, TimerOrderState, type TradeRow, toDataset } from '@ob/trade';
import { expect, test } from 'vitest';
import { AlgoSelectionStore } from '../../algorithms/common/algo-store';
import { Confirmation } from '../../confirm-popups/common/confirmation';
import { reverseRepoOrder } from '../../confirm-popups/common/reverse-repo-order';
import { type ReverseRepoHost, ReverseRepoStore, type ReverseRepoValues, triggerSummary } from './reverse-repo';
import {
  beginWith,
  OrdersOfToday,
  RepoOrderTerms,
  reckonRepo,
  remindedOrder,
  repoFault,
  repoOrderOf,
  repoRowsOf,
} from './reverse-repo-orders';

/**
 * No test here advances it. Where pending promises have to run first, the tests wait with a real
 * setTimeout.
 */
const clock = new ManualClock(new Date(2024, 0, 5, 15, 5).getTime());
/**
 * A new selection for each caller, since choosing an algorithm changes it. With none chosen
 * QXAlgoPrimode is undefined, and the store prices by the form's own pricetype.
 */
const algorithm = () =>
  new AlgoSelectionStore('systemSetting.test', {
    clock,
    catalog: () => ({ all: [], granted: [], nameOf: () => '', orders: [] }),
    configs: () => new Map(),
    settings: { get: () => undefined, set() {} },
  });
/**
 * A buyunit of 10 makes a lot of 1000 yuan, and rates go in steps of 0.005: the refusals below
 * rest on both.
 */
const repo = { market: '1', stkcode: '204001', name: 'GC001', buyunit: 10, priceunit: 0.005 };
/**
 * A stopped strategy as the firm tells it: the time has lost its leading zero, and amt is a
 * fraction because amttype '1' is a part of the money.
 */
const stored = {
  ...{ strategy_sno: '7', projectid: '1001', record_status: '0', trigger_time: '93000', market: '1' },
  ...{ stkcode: '204001', stkname: 'GC001', bsflag: '0Q', pricetype: '4', subpricetype: '', price: '1.5' },
  ...{ amttype: '1', amt: '0.5', popup_confirm: '0', param_value: '' },
};

/**
 * `firm` is read at each query, so a test sees its later rows. `changes` come last and replace
 * single answers of the host; a replaced manage() no longer fills `sent`.
 */
function open(firm: { rows: TradeRow[]; refusal?: string }, changes: Partial<ReverseRepoHost> = {}) {
  const sent: TradeRow[][] = [];
  const store = new ReverseRepoStore({
    ...{ algorithm: algorithm(), accounts: () => [{ projectid: 1001 }, { projectid: 1002 }] },
    stock: () => repo,
    query: async () => firm.rows,
    async manage(strategies) {
      sent.push([...strategies]);
      // Command 1 starts, and '1' is the status that the store takes for running. A refusal is
      // still recorded in `sent`, but leaves the rows as they were.
      const record_status = strategies[0]!['cmd'] === 1 ? '1' : '0';
      if (!firm.refusal) firm.rows = firm.rows.map((row) => ({ ...row, record_status }));
      return firm.refusal ?? '';
    },
    nextOperator: ({ projectid }) => (Number(projectid) === 1001 ? 100009 : undefined),
    mayHandOn: async () => true,
    // Undefined lets the launch go on. An empty string would stop it without a message, because
    // verify() tests for undefined.
    algorithmRefusal: async () => undefined,
    sign: async () => ({ agree: true, msg: '' }),
    ...changes,
  });
  return { store, sent };
}

test('what was set last fills the form: a part of the money in per cent, a time with its zeros, any price as a limit', async () => {
  const { store } = open({ rows: [stored] });
  await store.load();
  expect(store.start).toBe(true);
  // '93000' is padded to six digits, and 0.5 times 100 gives '50'. The stored pricetype '4' is any
  // price, which the form itself can't express, so it becomes the limit '2'.
  expect(store.values).toMatchObject({
    ...{ trigger_time: '093000', price: '1.500', pricetype: '2', amttype: '1', amt: { 1: '50' } },
    ...{ popup_confirm: false, fundArr: ['1001'] },
  });
});

test('a strategy is started once however often the button is pressed, anew under its number, and stopped by it', async () => {
  const firm = { rows: [stored] };
  const { store, sent } = open(firm);
  await store.load();
  store.set({ price: '2', trigger_time: '000930' });
  // The first call sets `loading` before it awaits anything, so the second one returns at once.
  await Promise.all([store.launch(), store.launch()]);
  expect(sent).toHaveLength(1);
  // '000930' goes out as the number 930, and 50 per cent as 0.5 again. The '7' comes from the
  // numbers that load() kept by account; an account without one would send 0.
  expect(sent[0]).toMatchObject([
    { cmd: 1, strategy_info: { strategy_sno: '7', trigger_time: 930, amt: 0.5, price: 2, transferoperid: 100009 } },
  ]);
  expect(store.start).toBe(false);
  await store.stop();
  // What to stop is taken from a new query, not from the form. The number and the next operator
  // are enough.
  expect(sent[1]).toEqual([{ cmd: 2, strategy_info: { strategy_sno: '7', transferoperid: 100009 } }]);
  expect(store.start).toBe(true);
});

test('who stops goes on with the accounts that lent, and not with those of some other day', async () => {
  const other = { ...stored, strategy_sno: '8', projectid: '1002', record_status: '1', amt: '0.2' };
  const { store } = open({ rows: [stored, other] });
  await store.load();
  await store.stop();
  // After the stop nothing runs, so take() falls back on the strategies it had listed as running
  // before: number 8 alone, whose 0.2 shows as '20'.
  expect([store.start, store.values.fundArr, store.values.amt]).toEqual([true, ['1002'], { 1: '20' }]);
});

test('whether strategies run that got no answer is asked before anything else can be done, and what was typed stays', async () => {
  const { store, sent } = open({ rows: [stored] }, { manage: () => Promise.reject(new Error('未收到应答')) });
  await store.load();
  store.set({ price: '2' });
  await store.launch();
  // A rejected manage() leaves open whether the firm took them, so isKnown turns false. A refusal
  // in words would leave it true.
  expect([store.isKnown, store.errorMsg, sent.length]).toEqual([false, '未收到应答', 0]);
  await store.load();
  // The failed launch has also put off filling the form. Otherwise this load would bring back
  // '1.500' over the typed '2'.
  expect([store.isKnown, store.errorMsg, store.values.price]).toEqual([true, '', '2']);
});

test('the next user finds nothing of the last one, also when his answer comes late', async () => {
  let answer = (_: TradeRow[]) => {};
  const { store } = open({ rows: [] }, { query: () => new Promise((resolve) => (answer = resolve)) });
  const loading = store.load();
  store.clear();
  // load() reaches the query without awaiting, so `answer` is the real resolver by now. clear()
  // has raised the user count meanwhile, and look() drops the rows.
  answer([{ ...stored, record_status: '1' }]);
  await loading;
  expect([store.isKnown, store.stopList, store.values.fundArr]).toEqual([false, [], []]);
});

test('nothing runs for a user who left while he was to sign', async () => {
  let sign = (_: { agree: boolean; msg: string }) => {};
  const { store, sent } = open({ rows: [stored] }, { sign: () => new Promise((resolve) => (sign = resolve)) });
  await store.load();
  store.set({ price: '2' });
  const launching = store.launch();
  // Lets the checks before the signature finish, so that `sign` holds the resolver. Without this
  // the call below would hit the empty function, and the launch would never end.
  await new Promise((resolve) => setTimeout(resolve));
  store.clear();
  sign({ agree: true, msg: '' });
  await launching;
  expect(sent).toEqual([]);
});

test('what strategies wanted yesterday isn’t offered today', async () => {
  let day = '20240105';
  const orders = new OrdersOfToday({ today: () => day, query: async () => [stored] });
  await orders.load();
  expect(orders.rows).toEqual([stored]);
  // The rows are still held, but they carry the day they were asked for, and `rows` compares it
  // with today at each reading.
  day = '20240106';
  expect(orders.rows).toBeUndefined();
});

test('who was asked about an order isn’t asked again, though its answer is lost, however the question had come', async () => {
  const order = { ...stored, logsno: 1, strategy_status: '1' };
  const failed = { ...order, logsno: 4, strategy_status: TimerOrderState.failed };
  const firm = [order, { ...order, logsno: 2, strategy_status: '2' }, failed];
  const orders = new OrdersOfToday({ today: () => '20240105', query: async () => firm });
  await orders.load();
  expect(orders.news).toEqual([order]);
  // Offering marks the unconfirmed order alone. The failed one stays unmarked, which is why
  // takeFailures() can still give it below.
  expect(orders.offer(orders.rows!)).toEqual([order]);
  firm.push({ ...order, logsno: 3 });
  // The firm still tells order 1 as unconfirmed, as it would after a lost answer. Its key is
  // remembered across loads, so only order 3 is news.
  await orders.load();
  expect(orders.news).toEqual([firm[3]]);
  expect([orders.takeFailures(), orders.takeFailures()]).toEqual([[failed], []]);
});

test('an algorithm that had any price for one order hasn’t for the next', () => {
  const selection = algorithm();
  const order = { algo_strategy_id: 103, pricetype: '4' };
  beginWith(selection, order);
  expect(selection.QXAlgoPrimode).toBe('4');
  beginWith(selection, { ...order, pricetype: '2' });
  expect(selection.QXAlgoPrimode).toBe('2');
  // A strategy without an algorithm has 0 here, which beginWith turns into an empty choice. That
  // also clears what the order before had chosen.
  beginWith(selection, { ...order, algo_strategy_id: 0 });
  expect(selection.QXAlgoPrimode).toBeUndefined();
});

// Each change breaks one rule of a form that is otherwise valid. 1.503 / 0.005 is 300.6 and no
// whole step; 1500 leaves 500 over a lot of 1000. The 101 counts as per cent because the stored
// amttype still holds.
test.each<[string, Partial<ReverseRepoValues>, string]>([
  ['no account', { fundArr: [] }, '请选择产品/账户'],
  ['no time', { trigger_time: '' }, '请输入正确的触发时间'],
  ['a rate between two steps', { price: '1.503' }, '逆回购价格须为0.005的整数倍'],
  ['more than all of the money', { amt: { 1: '101' } }, '资金比例须大于0且不超过100%'],
  ['a part of a lot', { amttype: '0', amt: { 0: '1500' } }, '委托金额须为1000元的整数倍'],
])('%s is refused before anything is signed or sent', async (_, change, message) => {
  // A launch that got as far as signing would end with 'asked' as its message instead of the
  // expected one.
  const { store, sent } = open({ rows: [stored] }, { sign: () => Promise.reject(new Error('asked')) });
  await store.load();
  store.set(change);
  await store.launch();
  expect([store.errorMsg, store.start, sent.length]).toEqual([message, true, 0]);
});

test('without the signatures, or against the will of the firm, nothing runs, and the reason stands there', async () => {
  const unsigned = open({ rows: [stored] }, { sign: async () => ({ agree: false, msg: '未签署' }) });
  await unsigned.store.load();
  await unsigned.store.launch();
  expect([unsigned.store.errorMsg, unsigned.sent.length, unsigned.store.loading]).toEqual(['未签署', 0, false]);
  const refused = open({ rows: [stored], refusal: '该资产单元已有启用中的逆回购策略' });
  await refused.store.load();
  await refused.store.launch();
  // The firm was asked here, unlike above. The store looks again after the refusal, finds nothing
  // running, and keeps the reason.
  expect([refused.store.errorMsg, refused.store.start]).toEqual(['该资产单元已有启用中的逆回购策略', true]);
});

test('what runs is told line by line, and a protection only where there is one', () => {
  const host = { accountName: (id: unknown) => `产品/${id}`, modes: { 3: '跟盘价' }, types: { M: '最新价' } };
  const lines = (row: TradeRow) =>
    Object.fromEntries(
      triggerSummary([row, { ...row, projectid: 1002 }], host).map(({ label, value }) => [label, value]),
    );
  // toEqual also proves that no line for the protection is there while param_value is empty. Apart
  // from the accounts, the lines are read from the first row.
  expect(lines(stored)).toEqual({
    ...{ 触发时间: '09:30:00', '产品/账户': '产品/1001,产品/1002', 逆回购代码: '204001 GC001', 逆回购价格: '0' },
    ...{ 金额类型: '资金比例', 可用资金比例: '50%', 确认弹窗: '否' },
  });
  const param_value = '{"buy_back_param_value":{"price_protect":"1.2"}}';
  // The empty subpricetype falls back to the last price, 'M', whose caption follows the mode.
  expect(lines({ ...stored, pricetype: '3', param_value })).toMatchObject({
    逆回购价格: '跟盘价-最新价',
    价格保护: '1.2',
  });
});

test('orders of strategies go out as their user changed them, but for those that the trial forbids', async () => {
  const orders = [1001, 1002].map((projectid, index) => ({
    ...{ ...stored, projectid, logsno: index + 1, busidate: 20240105, logtime: '93000123', amt: '1234567' },
  }));
  const selection = algorithm();
  const confirmation = new Confirmation(repoRowsOf(orders, [repo, { ...repo, market: '0', stkcode: '131801' }]), {
    ...{ clock, cache: { asset: () => undefined } as never, isOfMoney: true, reckon: reckonRepo, faultOf: repoFault },
    terms: new RepoOrderTerms(selection, () => ''),
    // The trial bans account 1002, so its line is missing from `chosen` although nobody removed
    // it.
    tryRow: async ({ projectid }) => {
      const verdict = toDataset(['result'], [[projectid === 1002 ? riskLevel.ban : riskLevel.pass]]);
      return { errcode: 0, data: [{ ...verdict, rownum: 1, colnum: 1 }] } as unknown as LbmAnswer;
    },
  });
  const [line] = confirmation.lines;
  const other = reverseRepoOrder.columns.find(({ label }) => label === '逆回购代码')!.choice!.options(line!.row)[1]!;
  confirmation.choose(line!, other.row);
  confirmation.edit(line!, 'price', '1.8');
  confirmation.startTrial();
  await new Promise((resolve) => setTimeout(resolve));
  expect(reverseRepoOrder.dataForRow(line!.row, 0, { asset: () => undefined } as never)['logtime']).toBe('09:30:00');
  // 1234567 is cut to whole lots of 1000, so 1,234,000 yuan go out, and qty is that divided by
  // 100. The stored any price became a limit in repoRowsOf, so the edited 1.8 is sent.
  expect(confirmation.chosen.map(({ row }) => repoOrderOf(row, selection, 100009))).toMatchObject([
    {
      ...{ logsno: 1, projectid: 1001, stkid: '131801SZ', pricetype: '2', price: 1.8, amt: 1_234_000, qty: 12_340 },
      transferoperid: 100009,
    },
  ]);
  // Less than one lot: reckonRepo rounds 999 down to 0.
  confirmation.edit(line!, 'money', '999');
  expect(confirmation.refusal).toBe('请输入正确的金额');
});

test.each([
  [
    { logtime: '93000123', amt: '1234567' },
    { time: '09:30:00', price: '1.500', amount: '123.46', state: '待确认' },
  ],
  [
    { logtime: 143000000, pricetype: '3', subpricetype: 'M' },
    { time: '14:30:00', price: '最新价', isOfAlgorithm: false },
  ],
  [
    { instrsubtype: 'a', strategy_status: '5', remark: '资金不足', projectid: 9 },
    { isOfAlgorithm: true, fault: '资金不足', account: '' },
  ],
])('an order of the day is told in texts: %j', (over, told) => {
  // Account 9 of the last case isn't known here, so its account text is empty rather than a lone
  // slash.
  const cache = { asset: (id: unknown) => (id === 1001 ? { fundname: '一号', projectname: '普通' } : undefined) };
  const order = { ...{ projectid: 1001, logtime: 0, pricetype: '2', price: 1.5, strategy_status: '1' }, ...over };
  // `told` comes last, so a case can replace the usual account. The amount is in units of 10,000:
  // 1234567 reads 123.46.
  expect(remindedOrder(order, cache as never)).toMatchObject({ account: '一号/普通', ...told });
});
