/*
 * Takes condition orders from sheets or single rows through one practice firm and compares its
 * books with what the windows show. Firm, clock and books are shared by the tests, and nothing
 * empties the books in between, so the tests trade securities of their own and filter by code.
 * `open` gives a window and a desk whose orders leave through the window's requests, while records
 * come back through its cache. Faults added to the firm make a price rise or an answer get lost,
 * and are cleared before each test.
 */
import { IMPORT_STATE, ImportRows, ManualClock, PB_LBM, storeEvent, type TradeRow, textOf } from '@ob/trade';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { conditionImport } from '../common/condition-import';
import { isPlacedByCondition } from '../common/condition-list';
import { conditionChange, conditionCreation } from '../common/condition-requests';
import { conditionRowOf } from '../common/condition-row';
import { sendConditions } from '../common/condition-sending';
import { TwinConditions } from '../common/twins';

// From a sheet to the firm's books and back, over a real line, while prices move.

const ACCOUNT = 1001;
/** Everybody waits for this one: it is brought to its limit. */
const WATCHED = '600010';
const clock = new ManualClock(Date.now());
let firm: TestFirm;
beforeAll(async () => {
  firm = await startFirm(clock);
});
afterAll(() => firm.stop());
beforeEach(() => firm.practice.faults.clear());

const own = () => firm.practice.conditions.of(new Set([ACCOUNT]));
/** Of the books, by the security that they trade. */
const placed = (codes: ReadonlySet<unknown>) =>
  [...firm.practice.exchange.instrs.values()].filter(
    ({ instrsource, stkcode }) => instrsource === 'T' && codes.has(stkcode),
  );

async function open(account = '100001') {
  const window = await firm.open(account);
  const desk = {
    ...{ cache: window.cache, clock, isAllowed: () => true, isFreeUser: () => false, nextOperator: () => '' },
    ...{
      account: (projectid: unknown) => window.cache.asset(projectid),
      chosen: async (rows: readonly TradeRow[]) => new Set(rows),
    },
    manageConditionOrder: (order: TradeRow) => window.requests.manageConditionOrder(order),
  };
  // Records that arrive are passed on to the requests, so an order whose answer got lost can be
  // settled by its record. The listener stands before the first query, so that nothing received
  // below passes it by.
  window.cache.on<readonly TradeRow[]>(storeEvent.CalcConditionOrderChange, (rows) => {
    for (const row of rows) window.requests.conditionArrived(row);
  });
  const { data } = await window.line.api.callLBMAsync(PB_LBM.QUERY_CONDITION_ORDER_DATA, {});
  window.cache.receive({ topic: 'strategy.info', data: data.flat() });
  return { ...window, desk };
}

/**
 * The headers are the keys of the first line, so there must be at least one line, and the others
 * need the same keys.
 */
const sheetOf = (lines: readonly Readonly<Record<string, string>>[]) => [
  { name: '条件单', headers: Object.keys(lines[0]!), rows: lines.map((line) => ({ ...line })) },
];
const buying = (code: number, condition: string) => ({
  ...{ project_id: `${ACCOUNT}`, instr_type: '1', stk_id: `${code}SS`, bs_flag: '0B', price_mode: '3' },
  ...{ price_type: 'M', offset_type: '1', offset_vol: '0.5', qty: '100', valid_period: '0', condition },
});

test('500 orders of one sheet fire once each when the price jumps past all of them, and those cancelled meanwhile never', async () => {
  const { cache, desk } = await open();
  const rows = new ImportRows(conditionImport(desk));
  // For a close of 10 the prices run from 10.7000 to 10.9894 (1.07 + 0.029 * 499 / 500 =
  // 1.098942), below the 11.00 of a rise by 10%. One jump to the limit therefore meets the 500
  // conditions together.
  const { close } = firm.practice.exchange.security({ market: '1', stkcode: WATCHED });
  // spread over the way to the limit, none of them there yet
  const prices = Array.from({ length: 500 }, (_, at) => (close * (1.07 + (0.029 * at) / 500)).toFixed(4));
  // Line `at` trades 600100 + at, up to 600599: an order has a security of its own, so an
  // instruction can be traced back to it by the code.
  const lines = prices.map((price, at) => buying(600_100 + at, `LAST(${WATCHED}SS)>=${price}`));
  rows.read(sheetOf([...lines, buying(600_099, 'LAST(600010SS)>1')]));
  expect(rows.rows.at(-1)).toMatchObject({ [IMPORT_STATE]: 'faulty' });
  const sent = rows.send([]);
  const count = (state: string) => rows.rows.filter((row) => row[IMPORT_STATE] === state).length;
  await sent;
  clock.advance(1000);
  expect([count('done'), count('faulty')]).toEqual([500, 1]);
  const mine = () => own().filter(({ param_value }) => textOf(param_value).includes(WATCHED));
  expect([mine().length, new Set(mine().map(({ strategy_status }) => strategy_status))]).toEqual([500, new Set(['4'])]);

  // a user cancels some of them just as the price moves
  const chosen = mine().slice(100, 200);
  // Started but not awaited before the price rises, so that stops and triggers meet at the firm.
  // Awaiting it here would leave nothing to race.
  const cancelling = sendConditions(desk, chosen, (order) => conditionChange('stop', order, () => ''));
  firm.practice.faults.add({ kind: 'rise', code: WATCHED });
  const outcomes = await cancelling;
  await vi.waitFor(() => expect(mine().some(({ strategy_status }) => strategy_status === '4')).toBe(false), 5000);

  const stopped = mine().filter(({ strategy_status }) => strategy_status === '5');
  const fired = mine().filter(({ instr_sno }) => instr_sno);
  const refused = mine().filter(({ strategy_status }) => strategy_status === 'c');
  // Say 60 are stopped, 438 fired and 2 refused. An order that was stopped and has an instruction
  // too would be counted twice and push the sum over 500.
  expect(stopped.length + fired.length + refused.length).toBe(500);
  // who was told that an order is stopped has it stopped, and who was refused has it fired
  for (const { row, state, reason } of outcomes) {
    const now = firm.practice.conditions.get(Number(row['strategy_sno']))!;
    expect([state, reason]).toEqual(
      now.strategy_status === '5' ? ['done', ''] : ['refused', expect.stringContaining('已触发')],
    );
  }
  const [late] = await sendConditions(desk, fired.slice(0, 1), (order) => conditionChange('stop', order, () => ''));
  expect(late).toMatchObject({ state: 'refused', reason: `条件单已触发，指令编号${fired[0]!.instr_sno}，不能停止` });
  // one instruction for each that fired, and none for the others
  const codes = new Set(mine().map(({ stkid }) => parse(stkid)));
  // Searched by the codes of all 500, so an instruction for a stopped or refused order would turn
  // up as well and break the comparison of numbers.
  const instrs = placed(codes);
  expect(instrs.map(({ instrsno }) => instrsno).sort()).toEqual(fired.map(({ instr_sno }) => instr_sno).sort());
  // The orders trade different securities, so a code that comes twice would mean that one order
  // fired twice.
  expect(new Set(instrs.map(({ stkcode }) => stkcode)).size).toBe(instrs.length);
  expect(refused.every(({ remark }) => remark)).toBe(true);
  // the window has what the books have
  await vi.waitFor(() => {
    const shown = [...cache.getConditionOrder().values()].map((row) => [
      row['kid'],
      row['strategy_status'],
      row['instr_sno'],
    ]);
    const known = new Map(shown.map((row) => [row[0], row]));
    for (const { kid, strategy_status, instr_sno } of mine()) {
      expect(known.get(kid)).toEqual([kid, strategy_status, instr_sno]);
    }
    for (const { kid } of instrs) expect(cache.getInstr(kid)).toBeDefined();
  }, 5000);
}, 60_000);

const parse = (stkid: unknown) => textOf(stkid).slice(0, 6);

test('what is followed is paid with its offset', async () => {
  const { cache, desk } = await open();
  const words = { ...{ projectid: `${ACCOUNT}`, stkid: '600060SS', bsflag: '0B', qty: '100', valid_period: '0' } };
  const price = { price_mode: '3', price_type: 'K', offset_type: '2', offset_vol: '-0.05' };
  const row = conditionRowOf(cache, { ...words, ...price, condition: 'LAST(600060SS)>=0.01' });
  await sendConditions(desk, [row], () => conditionCreation(row, () => ''));
  await vi.waitFor(() => expect(placed(new Set(['600060']))).toHaveLength(1), 5000);
  const { close, limit } = firm.practice.exchange.security({ market: '1', stkcode: '600060' });
  // The limit price is rounded to cents before the offset is taken off: a close of 10 with a limit
  // of 0.1 gives 11.00 - 0.05 = 10.95.
  expect(placed(new Set(['600060']))[0]?.instrprice).toBeCloseTo(Math.round(close * (1 + limit) * 100) / 100 - 0.05, 2);
});

test('the order and the trade that follow are known as those of a condition', async () => {
  const { cache, desk } = await open();
  const words = { ...{ projectid: `${ACCOUNT}`, stkid: '600061SS', bsflag: '0B', qty: '100', valid_period: '0' } };
  const row = conditionRowOf(cache, { ...words, price_mode: '3', price_type: 'K', condition: 'LAST(600061SS)>=0.01' });
  await sendConditions(desk, [row], () => conditionCreation(row, () => ''));
  const shown = (rows: ReadonlyMap<string, TradeRow>) =>
    [...rows.values()].filter((one) => one['stkcode'] === '600061' && isPlacedByCondition(one)).length;
  await vi.waitFor(
    () => expect([cache.getInstr(), cache.getOrder(), cache.getMatch()].map(shown)).toEqual([1, 1, 1]),
    10_000,
  );
});

test('an order whose answer does not come is told by its record, and is not sent again', async () => {
  const { cache, desk } = await open();
  const rows = new ImportRows(conditionImport(desk));
  rows.read(sheetOf([buying(600_070, 'LAST(600070SS)<=0.01')]));
  // The answer is lost while the order stands in the books. `sending` is therefore awaited after
  // the record has come and the clock, which doesn't move by itself, has been advanced.
  firm.practice.faults.add({ kind: 'lose', funcid: PB_LBM.MANAGE_CONDITION_ORDER });
  const sending = rows.send([]);
  const known = () => [...cache.getConditionOrder().values()].filter(({ stkid }) => stkid === '600070SS');
  await vi.waitFor(() => expect(known()).toHaveLength(1), 5000);
  clock.advance(4000);
  await sending;
  expect(rows.rows[0]).toMatchObject({ [IMPORT_STATE]: 'done' });
  await rows.send([]);
  expect(own().filter(({ stkid }) => stkid === '600070SS')).toHaveLength(1);
});

test('of two who place the same at the same moment the later one is told, and has still a twin until one of them is taken back', async () => {
  const people = [await open(), await open('100015')];
  const found: (readonly TradeRow[])[] = [];
  const twins = people.map(({ cache, requests, desk }, at) => {
    const own = new TwinConditions({ clock, cache });
    own.onFound((rows) => (found[at] = rows));
    // The desk's sending is replaced so that the twin search hears of an order together with the
    // promise of its answer. The sender gets that same promise back.
    desk.manageConditionOrder = (order) => {
      const answering = requests.manageConditionOrder(order);
      void own.note(order, answering);
      return answering;
    };
    return own;
  });
  // a sheet may say the same twice
  const lines = [80, 81, 81].map((code) => buying(600_000 + code, 'LAST(600070SS)<=0.01'));
  await Promise.all(
    people.map(({ desk }) => {
      const rows = new ImportRows(conditionImport(desk));
      rows.read(sheetOf(lines));
      return rows.send([]);
    }),
  );
  const mine = () => own().filter(({ stkid }) => /^60008/.test(textOf(stkid)));
  const isShown = ({ cache }: (typeof people)[number]) => mine().every(({ kid }) => cache.getConditionOrder().has(kid));
  await vi.waitFor(() => expect([mine().length, people.every(isShown)]).toEqual([6, true]), 5000);
  await vi.waitFor(() => {
    // Each retry moves the clock on, as the twin search runs by it. Of 600080 one of two orders is
    // told, and of 600081, which both sheets have twice, two of four: 3 together.
    clock.advance(1000);
    expect(found.flat()).toHaveLength(3);
  }, 5000);
  // Deleting these 3 of 6 leaves one 600080 and two 600081: what a sheet itself repeats isn't
  // taken for a twin.
  for (const [at, { desk }] of people.entries())
    await sendConditions(desk, twins[at]!.among(found[at] ?? []), (order) =>
      conditionChange('delete', order, () => ''),
    );
  expect(
    mine()
      .map(({ stkid }) => parse(stkid))
      .sort(),
  ).toEqual(['600080', '600081', '600081']);
  // What was found before is sifted again by the present records: with the deleted ones gone,
  // nothing of it counts as a twin.
  await vi.waitFor(() => expect(twins.flatMap((one, at) => one.among(found[at] ?? []))).toEqual([]), 5000);
});
