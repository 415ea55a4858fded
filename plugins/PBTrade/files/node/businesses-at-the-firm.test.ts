/*
 * Sends each sample row to a test firm by two routes and compares what gets booked. First
 * InstrFile takes the row, instrRequests makes a request of it and instrOrderMulti sends it; then
 * the same row goes out as plain CSV text. The two orders differ only in their local_report_no, by
 * which bookedAs finds each in the exchange's books. All cases share one firm and one window, so
 * bookings pile up and the numbers must not repeat.
 */
import { answerTo, fileModeType, formatDate, ManualClock, PB_LBM, type TradeRow } from '@ob/trade';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { instrRequests } from '../common/file-requests';
import { InstrFile } from '../common/instr-file';

// What each business looks like in a file, and what the firm makes of it: the same, whether the terminal has read it or the
// firm.

let firm: TestFirm;
let window: Awaited<ReturnType<TestFirm['open']>>;
beforeAll(async () => {
  firm = await startFirm(new ManualClock(Date.now()));
  window = await firm.open();
});
afterAll(async () => {
  window.line.close();
  await firm.stop();
});

const accounts = ['1001', '1003', '1004', '1005'];
const context = {
  ...{ uname: '周明远', combids: new Map(accounts.map((projectid) => [projectid, '0'])), isAutoScan: false },
  ...{ autoScanProjectIds: new Set<string>(), permitCancelProjectIds: new Set<string>(), algoComp: [] },
  today: formatDate('yyyyMMdd'),
};

const closeOf = (market: string, code: string) => Number(firm.securities.get(`${market}:${code}`)?.['closeprice']);
/**
 * Takes a future that account 1004 already holds in this market, at its cost price; without such a
 * holding the case throws.
 */
const future = (market: string) => {
  const held = [...firm.practice.exchange.accounts.get(1004)!.holdings.values()].find((one) => one.market === market)!;
  return { projectid: '1004', market, stkcode: held.stkcode, price: String(held.costprice) };
};
const option = () => ({ projectid: '1005', market: '1', stkcode: [...firm.options.values()][0]!.stkcode });
/**
 * The quantity is one buyunit of the security found, which replaces the default of 100.
 */
const hongKong = () => {
  const { stkcode, buyunit } = [...firm.securities.values()].find(({ market }) => market === '8')!;
  return { market: '8', stkcode, qty: String(buyunit) };
};
const day = { start_time: '000000', end_time: '235959' };

/**
 * The changes are functions because the firm starts only in beforeAll, after this table is built.
 * The optional third member lists fields that the booking must show; without it, only instrsource
 * and the equality of both routes are checked.
 */
const rows: [string, () => TradeRow, TradeRow?][] = [
  ['a limit price', () => ({ price: String(closeOf('1', '600000')) }), { pricemode: '2' }],
  [
    'an order at market price',
    () => ({ price_mode: '1', price_type: 'f', price: '99' }),
    { pricemode: '1', pricetype: 'f' },
  ],
  ['a price that is followed', () => ({ price_mode: '3', price_type: 'A' }), { pricemode: '3', pricetype: 'A' }],
  ['Hong Kong', () => ({ ...hongKong(), price_mode: '3', price_type: 'A' })],
  ['bonds', () => ({ stkcode: '175001', bsflag: '3B', price: String(closeOf('1', '175001')) })],
  ['money lent', () => ({ stkcode: '204001', bsflag: '0Q', price: '1.5', qty: '1000' })],
  ['shares on credit', () => ({ projectid: '1003', bsflag: '4B', price_mode: '3', price_type: 'A' })],
  ['futures', () => ({ ...future('F'), bsflag: '1U', qty: '1' }), { hedgeflag: '0' }],
  ['futures at market price', () => ({ ...future('F'), price: '', bsflag: '1U', qty: '1', price_mode: '1' })],
  ['options', () => ({ ...option(), bsflag: '7A', qty: '1', price_mode: '3', price_type: 'A' })],
  ['an algorithm', () => ({ algo_type: '8001', algo_price: '0', price_mode: '', ...day }), { strategy_id: 8001 }],
  [
    'one with names of its own',
    () => ({ algo_type: '2001', algo_price: '0', part_rate: '0.1', price_mode: '', ...day }),
    { strategy_id: 2001 },
  ],
];

/**
 * Counts up once per case: the first one books T1 and then F1.
 */
let last = 0;
/** What makes an instruction, as the books have it. */
function bookedAs(no: string): TradeRow | undefined {
  const instr = [...firm.practice.exchange.instrs.values()].find((row) => row['local_report_no'] === no);
  if (!instr) return undefined;
  // local_report_no is left out, since it differs between the two bookings by design.
  const names = ['projectid', 'market', 'stkcode', 'bsflag', 'pricemode', 'pricetype', 'instrqty', 'hedgeflag'];
  return Object.fromEntries(
    [...names, 'instrsource', 'instrsubtype', 'strategy_id', 'paramvaluestk'].map((name) => [name, instr[name]]),
  );
}

test.each(rows)('%s', async (_name, change, expected = {}) => {
  const row: TradeRow = {
    ...{ projectid: '1001', market: '1', stkcode: '600000', bsflag: '0B', price_mode: '2', qty: '100' },
    ...{ ...change(), local_report_no: `T${++last}` },
  };
  const file = new InstrFile(context);
  expect(file.take(row, 2)).toEqual([]);
  const [request] = instrRequests(
    { name: 'instr_1.csv', start_format: '1' },
    file.data,
    fileModeType.normalMode,
    () => 1,
  );
  const answer = await answerTo((callback) => window.requests.instrOrderMulti(request!.params(), callback));
  expect(answer.errmsg).toBeFalsy();
  const own = bookedAs(`T${last}`);
  expect(own).toMatchObject({ instrsource: 'F', ...expected });

  // Keys and values come in the same order, so each value stands under its name. Nothing is
  // quoted: a value with a comma would shift the columns after it.
  const told = { ...row, local_report_no: `F${last}` };
  const file_content = [Object.keys(told).join(), Object.values(told).join()].join('\n');
  const { errmsg, data } = await window.line.api.callLBMAsync(PB_LBM.INSTR_ORDER_MULTI_MIN, { file_content });
  expect([errmsg, data]).toEqual(['', expect.anything()]);
  // Two missing bookings can't pass as equal here, because toMatchObject has already failed if the
  // first is undefined.
  expect(bookedAs(`F${last}`)).toEqual(own);
});
