import {
  type CameSince,
  type LbmAnswer,
  ManualClock,
  OriParamValue,
  TIMED_OUT,
  type TradeRow,
  toDataset,
} from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { UntoldInstrs } from '../../data/common/untold-instrs';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { ComplianceAnswer } from './compliance';
import { createConfig, type PopupConfig } from './popup-config';
import {
  countWaiting,
  doubtOfOrders,
  NEXT_DAY,
  type OrderQuestion,
  orderConfirm,
  PLACED_SINCE,
  type SendOrderHost,
  sendRows,
} from './send-order';

const row = { market: '1', stkcode: '600000', bsflag: '0B', qty: 100, price: 10, pricemode: '2', avlcheckflag: '1' };
const datas = [
  { ...row, projectid: 1 },
  { ...row, projectid: 2, qty: 0, remark: '可用资金不足' },
  { ...row, projectid: 3 },
];

const unasked = { noLongerRemind: true };

/** Says in its order what happens on the way. */
function desk(options: { setting?: TradeRow; cancels?: boolean; isUnsigned?: boolean; answers?: LbmAnswer[] } = {}) {
  const seen: string[] = [];
  const requests: InstrOrderRequest[] = [];
  const settings = { getVal: () => options.setting, save() {} };
  const host: SendOrderHost = {
    entry: createConfig(settings).pageConf.stockDoOrder,
    async isSigned(rows, businessType) {
      if (options.isUnsigned) seen.push(`to sign ${rows.length} ${businessType}`);
      return !options.isUnsigned;
    },
    async checkCompliance(rows) {
      seen.push(`compliance ${rows.length}`);
      const answer = { ...rows[0], serialNum: 'S1', pellmarStatus: '2' } as unknown as ComplianceAnswer;
      return { isCancelOrder: options.cancels ?? false, riskData: [answer] };
    },
    async send(request) {
      const isTrial = request.params?.['risk_precalc'] === 1;
      seen.push(`${isTrial ? 'try' : 'send'} ${request.datas![0]!['projectid']}`);
      requests.push(request);
      return [options.answers?.shift() ?? { errcode: 0 }];
    },
    async confirm({ rows, tips, doubt, items, tryRow, confirmed }: OrderQuestion) {
      seen.push(
        `confirm ${rows.length} ${[doubt(), tips].filter(Boolean).join('；')} ${items.map(({ value }) => value)}`,
      );
      await tryRow(rows[0]!);
      return confirmed([{ ...rows[0]!, price: 10.5 }], '建仓');
    },
    accountOf: ({ projectid }) => `账户${projectid}`,
    hint: (text) => seen.push(`hint ${text}`),
    trace: (rows) => seen.push(`trace ${rows.length}`),
    sent: () => seen.push('sent'),
  };
  return { host, seen, requests };
}

test.each([
  ['the user confirms', {}, ['confirm 2 注意 1笔（账户2）：可用资金不足', 'try 1', 'send 1', 'trace 1', 'sent']],
  [
    'it is not wanted any more',
    { setting: unasked },
    ['hint 注意；不下单1笔（账户2）：可用资金不足', 'send 1', 'send 3', 'trace 2', 'sent'],
  ],
  ['the compliance check ends it', { cancels: true }, []],
])('compliance comes first, then the switches: %s', async (_name, options, then) => {
  const { host, seen } = desk(options);
  await orderConfirm(host, { datas }, { tips: '注意' });
  expect(seen).toEqual(['compliance 2', ...then]);
});

test('who wants no question is asked all the same about what may be there already', async () => {
  const { host, seen } = desk({ setting: unasked });
  host.doubtAbout = (rows) => ({ text: `${rows.length}笔可能重复`, cameSince: () => [] });
  await orderConfirm(host, { datas }, { tips: '注意' });
  expect(seen).toContain('confirm 2 2笔可能重复；注意 1笔（账户2）：可用资金不足');
  expect(seen).not.toContain('send 3');
});

test.each([
  ['a question', 'confirm', {}],
  ['an agreement', 'isSigned', {}],
  ['one before an order that nobody wants to be asked about', 'checkCompliance', { setting: unasked }],
] as const)(
  '%s that has stood there overnight orders nothing at the day before’s prices, and says so',
  async (_what, name, options) => {
    const { host, seen } = desk(options);
    const heard: unknown[] = [];
    host.answered = ({ row }) => heard.push(row['projectid']);
    let day = '20270108';
    host.day = () => day;
    const ask = host[name] as (...args: unknown[]) => never;
    Object.assign(host, {
      [name](...args: unknown[]) {
        day = '20270111';
        return ask(...args);
      },
    });
    const outcomes = await orderConfirm(host, { datas });
    expect(seen.filter((one) => one.startsWith('send'))).toEqual([]);
    expect(outcomes.at(-1)).toMatchObject({ state: 'refused', reason: NEXT_DAY, isUnsent: true });
    // who makes up for a cancelled order may do so again
    expect(heard).toEqual(outcomes.slice(1).map(({ row }) => row['projectid']));
  },
);

test('what turns out to be there while its user reads that it might isn’t ordered once more; the others are', async () => {
  const { host, seen } = desk();
  let there: readonly number[] = [];
  host.doubtAbout = () => ({
    text: '可能重复',
    cameSince: (rows) => rows.filter(({ projectid }) => there.includes(Number(projectid))),
  });
  host.confirm = ({ rows, confirmed }) => confirmed(rows, '');
  // the last thing that is waited for before it would go out
  host.faultNow = async () => {
    there = [1];
    return '';
  };
  const outcomes = await orderConfirm(host, { datas });
  expect(seen.filter((one) => one.startsWith('send'))).toEqual(['send 3']);
  expect(outcomes.map(({ row, state }) => `${row['projectid']} ${state}`)).toEqual(['2 kept', '3 done', '1 refused']);
});

test('who wants no question doesn’t order what a colleague has placed while he read the compliance service’s, to bring a holding to its target', async () => {
  const { host, seen } = desk({ setting: unasked });
  let there: readonly number[] = [];
  const placedSince: CameSince<TradeRow> = (rows) => rows.filter(({ projectid }) => there.includes(Number(projectid)));
  host.checkCompliance = async () => {
    there = [1];
    return { isCancelOrder: false, riskData: [] };
  };
  const outcomes = await orderConfirm(host, { datas }, { placedSince });
  expect(seen.filter((one) => one.startsWith('send'))).toEqual(['send 3']);
  expect(outcomes.at(-1)).toMatchObject({ row: { projectid: 1 }, state: 'refused', reason: PLACED_SINCE });
});

test('nothing goes on before its buyer has signed what he must', async () => {
  const { host, seen } = desk({ isUnsigned: true, setting: unasked });
  const outcomes = await orderConfirm(host, { datas }, { businessType: 'instr_trade' });
  expect([seen, outcomes.map(({ state }) => state)]).toEqual([['to sign 2 instr_trade'], ['kept', 'kept', 'kept']]);
});

test('who wants no question is told of rows that the rules refuse', async () => {
  const { host, seen } = desk({ setting: unasked });
  const outcomes = await orderConfirm(host, {
    datas: [datas[0]!, { ...datas[2]!, isHasError: true, remark: '账户已冻结，不能下单' }],
  });
  expect(outcomes).toMatchObject([{ state: 'refused', reason: '账户已冻结，不能下单' }, { state: 'done' }]);
  expect(seen).toContain('send 1');
  expect(seen).not.toContain('send 3');
});

test('what was changed in the confirmation goes out, with what the compliance service said of it', async () => {
  const { host, requests } = desk();
  await orderConfirm(host, { datas, params: { stock_property: 'A' } });
  const [tried, sent] = requests;
  expect(tried!.params).toMatchObject({ risk_precalc: 1, stock_property: 'A' });
  expect(sent!.params).toMatchObject({ risk_precalc: '0', investstrategy: '建仓', avlcheckflag: '1' });
  expect(sent!.datas).toMatchObject([{ projectid: 1, price: 10.5 }]);
  const { TradePanel } = OriParamValue.parse(sent!.datas![0]!['ori_paramvalue']);
  expect(TradePanel).toMatchObject({ pellmar: { status: '2', serialNum: 'S1' } });
});

test('an algorithm whose time runs out while its user reads orders nothing, and doesn’t leave the whole to the market', async () => {
  const { host, seen } = desk();
  const heard: unknown[] = [];
  const selectStore = { orderName: 'paramvalue', value: { strategy_id: '8002' }, error: '' };
  host.algorithm = () => ({ selectType: 'QXAlgo', selectStore });
  host.answered = ({ state }) => heard.push(state);
  host.confirm = async ({ rows, confirmed }) => {
    selectStore.error = 'TWAP：结束时间已过';
    return confirmed(rows, '');
  };
  const outcomes = await orderConfirm(host, { datas });
  expect(seen).toEqual(['compliance 2']);
  expect(outcomes.map(({ state, reason }) => `${state} ${reason}`).slice(1)).toEqual(
    Array(2).fill('refused TWAP：结束时间已过'),
  );
  expect(heard).toEqual(['refused', 'refused']);
});

test('every row has an outcome of its own', async () => {
  const answers = [
    { errcode: -1, errmsg: '资产单元已冻结' },
    { errcode: TIMED_OUT, errmsg: '未收到应答' },
  ] as LbmAnswer[];
  const outcomes = await orderConfirm(desk({ setting: unasked, answers }).host, { datas });
  expect(outcomes.map(({ row, state, reason }) => `${row['projectid']} ${state} ${reason}`)).toEqual([
    '2 kept 可用资金不足',
    '1 refused 资产单元已冻结',
    '3 unknown 未收到应答',
  ]);
  expect(await orderConfirm(desk().host, { datas: [datas[1]!] })).toMatchObject([{ state: 'kept' }]);
});

test('an answer that comes when the user has been told that nothing is known still reaches whoever acts on it', async () => {
  const heard: unknown[] = [];
  let refuse: (answer: LbmAnswer) => void = () => {};
  const later = new Promise<LbmAnswer>((resolve) => (refuse = resolve));
  const send = async () => [{ errcode: TIMED_OUT, later }];
  const outcomes = await sendRows({ send, answered: ({ state }) => heard.push(state) }, [row], () => ({}));
  expect([outcomes[0]?.state, heard]).toEqual(['unknown', []]);
  refuse({ errcode: -1, errmsg: '未发送', isUnsent: true });
  await vi.waitFor(() => expect(heard).toEqual(['refused']));
});

test('rows that may not go out at once follow each other at their pace', async () => {
  const clock = new ManualClock();
  const sentAt: number[] = [];
  const send = async () => {
    sentAt.push(clock.passed() - began);
    return [{ errcode: 0 }] as LbmAnswer[];
  };
  const began = clock.passed();
  const sending = sendRows({ clock, send, pace: 150 }, [row, row, row], () => ({}));
  expect(countWaiting()).toBe(2);
  for (const count of [1, 2, 3]) {
    await vi.waitFor(() => expect(sentAt).toHaveLength(count));
    clock.advance(150);
  }
  expect((await sending).map(({ state }) => state)).toEqual(['done', 'done', 'done']);
  expect(sentAt).toEqual([0, 150, 300]);
});

test('all names of confirmations lead to an entry of its own, which nobody can change for others', () => {
  const { pageConf, PageKeysConf } = createConfig({ getVal: () => undefined, save() {} });
  const entries = Object.entries<PopupConfig>(pageConf);
  expect(entries).toHaveLength(115);
  expect(entries.filter(([key, { popupKey, text }]) => key !== popupKey || !text)).toEqual([]);
  expect(PageKeysConf.conditionOrder).toBe('conditionOrder');
  expect(pageConf.bondTradeCancel.text).toBe('债券交易撤单');
  expect(Object.isFrozen(pageConf.stockDoOrder)).toBe(true);
});

test('who wants no question, and says no to what arrives while he reads, is asked before he sends the same', async () => {
  const { host, requests } = desk({ setting: unasked });
  const untold = new UntoldInstrs();
  const wanted = { ...row, projectid: 1 };
  untold.sending(
    'a',
    { instrstk: toDataset([...Object.keys(wanted), 'ori_paramvalue'], [[...Object.values(wanted), '{}']]) },
    0,
    () => 1,
  );
  untold.answered('a', { errcode: TIMED_OUT }, 10_000);
  host.doubtAbout = (rows) => doubtOfOrders(untold, rows);
  const confirm = vi.spyOn(host, 'confirm').mockImplementation(async () => {
    untold.answered('a', { errcode: 0 }, 12_000);
    return undefined;
  });
  for (const times of [1, 2]) {
    await orderConfirm(host, { datas: [wanted] });
    expect([confirm.mock.calls.length, requests]).toEqual([times, []]);
  }
});
