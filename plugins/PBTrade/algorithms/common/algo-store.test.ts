/*
 * These tests drive a form's algorithm selection from the choice to the request that goes out.
 * `open` builds a selection over a made-up host, `choose` picks an algorithm or a chase, and
 * values come from what is typed, then from the stored settings, then from the description. The
 * tests then compare what is asked, said, refused and sent, partly by passing a snapshot on to
 * `instrRequests`. The clock stands still at 10:00 on 5 January 2026, and the expected faults and
 * dates depend on that.
 */
import { ManualClock, PriceMode, QXAlgoType } from '@ob/trade';
import { autorun } from 'mobx';
import { expect, test } from 'vitest';
import { PriceTypeSettingStore } from '../../query-panels/common/setting-stores';
import { instrRequests } from '../../rules/common/instr-requests';
import { readAlgoConfigs } from './algo-config';
import { AlgoSelectionStore, choiceOf, snapshotOf } from './algo-store';
import { AutoAddOrderParamStore } from './chase-store';

const { QX_TWAP, QX_VWAP, KF_TWAP, JN_IS: QX_GROUPED } = QXAlgoType;
const times = {
  name: ['TimeStart', 'TimeEnd'],
  label: ['开始时间', '结束时间'],
  component: 'algo:duration',
  required: true,
};
/**
 * Typed and sent values differ by `unit`: "20" is shown as 20% and sent as 20 / 100 = "0.2". `max`
 * is held against the typed number, not the sent one.
 */
const rate = { name: 'Rate', label: '参与率', component: 'algo:number', max: 50, unit: 100, tag: '%', value: '20' };
/**
 * `Force` and `Tail` both hang on `Mode`, which begins as "1", so neither is asked for at first.
 * `SoftLimitBase` has no label and would be shown under its name.
 */
const grouped = [
  { name: 'Limit', label: '限制', component: 'group', children: [{ name: 'Share', label: '占比', required: true }] },
  { name: 'Mode', label: '模式', value: '1' },
  { name: 'Force', label: '强度', value: '5', linkShowName: 'Mode', linkShowValue: '2' },
  {
    name: 'Tail',
    label: '尾盘',
    children: [{ name: 'Last', label: '余量' }, { name: 'SoftLimitBase' }],
    linkShowName: 'Mode',
    linkShowValue: '3',
  },
];
const described = (config_type: string, config: object) => [{ config_type, config_info: JSON.stringify(config) }];
/**
 * The last description is cut off on purpose: it can't be parsed, so that algorithm gets no entry
 * in the map.
 */
const configs = readAlgoConfigs([
  described(QX_TWAP, { permission: [times, rate] }),
  described(QX_VWAP, { permission: [], nosupport: ['instr_sti'] }),
  described(QX_GROUPED, { permission: grouped }),
  [{ config_type: KF_TWAP, config_info: '{"permission"' }],
]);

function chaseWith(stored: Record<string, unknown>) {
  const settings = {
    get: (key: string, otherwise: unknown) => stored[key] ?? otherwise,
    set: (key: string, value: unknown) => (stored[key] = value),
    save: () => undefined,
  };
  return new AutoAddOrderParamStore({
    settings: new PriceTypeSettingStore(settings as never, () => ({ interval: '', num: '' })),
    limits: () => ({ num: [1, 20], interval: [30, 400] }),
  });
}

/**
 * Settings are written straight into `stored`, so two forms opened on one object share them. It is
 * a plain object, so MobX doesn't notice such a write.
 */
function open(stored: Record<string, unknown> = {}, chase?: AutoAddOrderParamStore) {
  const host = {
    clock: new ManualClock(new Date(2026, 0, 5, 10).getTime()),
    configs: () => configs,
    catalog: () => ({
      all: [QX_TWAP, QX_VWAP, KF_TWAP, QX_GROUPED],
      granted: [],
      nameOf: (id: string) => `A${id}`,
      orders: [],
    }),
    settings: { get: (key: string) => stored[key], set: (key: string, value: unknown) => (stored[key] = value) },
  };
  // For "instr" the candidates come from `all`, which is why `granted` can stay empty.
  const selection = new AlgoSelectionStore('instr', host, chase);
  selection.setTradeSubType('instr_trade');
  return selection;
}
/**
 * Keys are the algorithm's code, "-" and the parameter's name; a time is kept as its three parts.
 */
const until = (...time: string[]) => ({ '8002-TimeStart': ['09', '30', '00'], '8002-TimeEnd': time });

test('asks, and says to who agrees, what is sent: nothing of a group that is off, nor what belongs to another choice', () => {
  const selection = open(until('11', '00', '00'));
  selection.choose(QX_GROUPED);
  const { algorithms: store } = selection;
  const asked = () => store.fields.map(({ name }) => name);
  // The first two items are the algorithm's name and the price mode, not parameters.
  const said = () => store.items.map(({ label }) => label).slice(2);
  expect([asked(), said(), store.error]).toEqual([['Limit', 'Mode'], ['模式'], '']);
  // `disable: true` is what turns a group on. `Share` is then asked for, and being required and
  // empty it is the fault.
  store.setStoreValue('Limit', { disable: true });
  expect([asked(), store.error]).toEqual([['Limit', 'Share', 'Mode'], `A${QX_GROUPED}：请填写占比`]);
  store.setStoreValue('Share', '30');
  store.setStoreValue('Mode', '2');
  expect([said(), store.value]).toMatchObject([['占比', '模式', '强度'], { Share: '30', Mode: '2', Force: '5' }]);
  // `Tail` belongs to `Mode` "3" while `Mode` is "2", but a group that is on is asked for and sent
  // regardless of its link.
  store.setStoreValue('Tail', { disable: true });
  store.setStoreValue('Last', '7');
  expect([said(), store.value]).toMatchObject([['占比', '模式', '强度', '余量'], { Last: '7' }]);
});

test('a form that is seen says what it sends also when another one, which shares its settings, has turned a group on', () => {
  const stored = {};
  const [one, other] = [open(stored), open(stored)];
  for (const selection of [one, other]) selection.choose(QX_GROUPED);
  // Keeps `fields` observed. If it were a computed value, MobX would hand out the cached one here,
  // since the other form's write reaches only the plain settings.
  const end = autorun(() => void one.algorithms.fields);
  other.algorithms.setStoreValue('Limit', { disable: true });
  other.algorithms.setStoreValue('Share', '30');
  expect([one.algorithms.value, one.algorithms.items]).toMatchObject([
    { Share: '30' },
    expect.arrayContaining([{ label: '占比', value: '30' }]),
  ]);
  end();
});

test('rows are held against the limit that is sent, not against one of a group that is off', () => {
  // The limit is stored from the start, yet it counts only once `Tail` is on.
  const selection = open({ '2004-SoftLimitBase': '12' });
  selection.choose(QX_GROUPED);
  const limit = () => choiceOf(selection)?.selectStore?.value;
  expect(limit()).toEqual({ SoftLimitBase: undefined });
  selection.algorithms.setStoreValue('Tail', { disable: true });
  expect(limit()).toEqual({ SoftLimitBase: '12' });
});

test('algorithms that the firm did not describe are not offered', () => {
  // With no `orders` given, the algorithms are sorted by their own codes as numbers.
  expect(open().algorithms.algoTypeArr.map(({ key }) => key)).toEqual([QX_GROUPED, QX_VWAP, QX_TWAP]);
});

// The order of the checks shows here: an end equal to the start is refused for that before it is
// compared with the clock, while 09:59 passes the first check and fails against 10:00.
test.each([
  ['', until('11', '00', '00')],
  ['A8002：请填写开始时间', {}],
  ['A8002：结束时间须晚于开始时间', until('09', '30', '00')],
  ['A8002：结束时间已过', until('09', '59', '00')],
  ['A8002：参与率须大于0且不超过50%', { ...until('11', '00', '00'), '8002-Rate': '50.01' }],
])('says "%s"', (fault, stored) => {
  const selection = open(stored);
  selection.choose(QX_TWAP);
  expect(selection.selectStore!.error).toBe(fault);
});

// The choice stays in `algoType` though the list no longer has it, so `error` can name it.
test('an algorithm that the next tab does not have is refused there, and not exchanged for another one', () => {
  const selection = open();
  selection.choose(QX_VWAP);
  expect(selection.selectStore!.error).toBe('');
  selection.setTradeSubType('instr_sti');
  expect([selection.algorithms.algoType, selection.selectStore!.error]).toEqual([QX_VWAP, 'A8001算法暂不支持该业务']);
});

test('whom thousands of rows are left to stays the same while its parameters are typed', () => {
  const selection = open(until('11', '00', '00'));
  selection.choose(QX_TWAP);
  const chosen = choiceOf(selection);
  selection.algorithms.setStoreValue('Rate', '2');
  // `choiceOf` carries no parameter but `SoftLimitBase`, so typing a rate leaves it equal; the
  // price mode is part of it.
  expect(choiceOf(selection)).toEqual(chosen);
  selection.setPriceMode(PriceMode.ANY_PRICE);
  expect(choiceOf(selection)).not.toEqual(chosen);
});

test('what was agreed to is sent with each security, whatever is chosen afterwards', () => {
  const selection = open(until('11', '00', '00'));
  expect(snapshotOf(selection)).toBeUndefined();
  selection.choose(QX_TWAP);
  selection.setPriceMode(PriceMode.ANY_PRICE);
  const { selectStore: agreed } = snapshotOf(selection)!;
  // The snapshot has already read every getter into plain fields, so clearing the choice can't
  // reach it.
  selection.choose('');
  expect(agreed!.items!.map(({ value }) => value)).toEqual(['A8002', '任意价', '09:30:00', '11:00:00', '20%']);

  const datas = [{ projectid: 1, pricemode: '4', price: 0, qty: 100 }];
  const [request] = instrRequests({ datas, params: { [agreed!.orderName!]: agreed!.value } });
  expect(request).toMatchObject({ instrsubtype: 'a', paramvalue: '' });
  const { keys, rows } = request!['instrstk'] as { keys: string[]; rows: unknown[][] };
  // Securities travel as one list of column names and rows of values in the same order; this pairs
  // them up again.
  const row = Object.fromEntries(keys.map((key, at) => [key, rows[0]![at]]));
  expect(row).toMatchObject({ strategy_id: 8002, pricemode: '4', price: 0, instrqty: 100 });
  expect(JSON.parse(String(row['paramvalue']))).toEqual({
    StkAlgoParam: {
      ...{ strategy_id: QX_TWAP, TimeStart: '20260105-09:30:00', TimeEnd: '20260105-11:00:00', Rate: '0.2' },
      hidden: ['hidden', 'strategy_id'],
    },
  });
});

test.each([
  ['', {}],
  ['追单次数须为1至20次', { num: '21' }],
  ['追单间隔须为30至400秒', { interval: '' }],
  ['请选择追单价格', { priceMode: PriceMode.LIMIT_PRICE }],
])('a chase says "%s", and stores only what is right', (fault, change) => {
  const stored: Record<string, unknown> = {};
  const selection = open({}, chaseWith(stored));
  selection.choose('AutoOrder');
  selection.chase!.setVal(change);
  expect(selection.selectStore!.error).toBe(fault);
  // `num` is stored even when nothing was changed, provided the whole setting is right; one fault
  // keeps all of it out.
  expect('num' in stored).toBe(!fault);
});

test('a chase goes with each security under an id of its own, and the order keeps the price of the form', () => {
  const selection = open({}, chaseWith({}));
  selection.choose('AutoOrder');
  selection.chase!.setVal({ num: '3', priceMode: PriceMode.MARKET_PRICE });
  const { selectStore: agreed } = snapshotOf(selection)!;
  const datas = [1, 2].map((projectid) => ({ projectid, pricemode: '2', price: 9, qty: 100 }));
  const requests = instrRequests({ datas, params: { [agreed!.orderName!]: agreed!.value } });
  const chases = requests.map(({ instrsubtype, instrstk }) => {
    const { keys, rows } = instrstk as { keys: string[]; rows: unknown[][] };
    expect([instrsubtype, rows[0]![keys.indexOf('pricemode')]]).toEqual(['2', '2']);
    return JSON.parse(String(rows[0]![keys.indexOf('algoparam')]));
  });
  // The typed "3" goes out as a number, and `left` starts out equal to it. The chase has price
  // mode "1", while the order itself kept "2".
  expect(chases[0]).toMatchObject({ num: 3, left: 3, interval: '60', params: { pricemode: '1', sz_pricetype: 'a' } });
  expect(new Set(chases.map(({ uuid }) => uuid)).size).toBe(2);
});
