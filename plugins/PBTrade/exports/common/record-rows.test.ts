/*
 * Puts single records through `ExportRows` against a fixed context and reads the finished line
 * back by column heading, so a case names only the columns it is about. The table gives a kind, a
 * record and the cells expected, where `undefined` means that the record must give no row.
 * Algorithm orders have a test of their own, because T0 and the others fill different columns of
 * the same row.
 */
import { bsFlagConst, ManualClock, QXAlgoType, type TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { headingOf } from './export-columns';
import type { LiveKind } from './export-kinds';
import { ExportRows } from './export-rows';
import type { RecordContext } from './record-rows';

const accounts: Record<string, TradeRow> = {
  1: { busiflag: '0' },
  2: { busiflag: '1' },
  3: { busiflag: '5' },
  4: { busiflag: '0' },
};
/**
 * Account 4 alone has markets 5 and G, which is what gives it a Hong Kong balance below. `today`
 * is the order date of the borrowed shares, so that case takes the branch for contracts opened
 * today.
 */
const context: RecordContext = {
  account: (projectid) => accounts[`${projectid}`],
  marketsOf: (projectid) => (projectid === 4 ? ['5', 'G'] : ['0', '1']),
  originOf: (kid) => (kid === 'i1' ? { instr_filename: 'instr_1.csv', local_report_no: 'r1' } : undefined),
  newIssues: new Set(['301999']),
  today: '20270104',
};

/** Cells of a record's row, by heading. */
function cellsOf(kind: LiveKind, record: TradeRow): Record<string, string> | undefined {
  // The record is spread last, so a case can replace the account: `projectid: 4` wins over the 1
  // given here.
  const line = new ExportRows(kind, false, () => context, new ManualClock()).put(
    { kid: '1', projectid: 1, ...record },
    1,
  )?.line;
  // Splitting at each comma works only while no value holds one. The first case guards that:
  // `a,b\nc` must come out with full-width commas, or the later cells would move one heading on.
  const cells = line?.split(',');
  return (
    cells &&
    Object.fromEntries(
      headingOf(kind)
        .split(',')
        .map((name, index) => [name, cells[index]!]),
    )
  );
}

/**
 * 300 shares at 10.5 are 3150, with no interest. The total of 9 is there to show that it isn't
 * used for borrowed shares.
 */
const contract = { contract_type: '1', unrepaid_contract_qty: 300, lastprice: 10.5, total_unrepaid_contract_amt: 9 };
/**
 * `matchqty` is 800 here and yet expected empty: T0 shows its two sides and the gap between them,
 * 500 - 300 = 200.
 */
const t0 = { bsflag: bsFlagConst.T0, td_buymatchqty: 300, td_sellmatchqty: 500, instrqty: 1000, matchqty: 800 };
const algo = { instrsubtype: 'a', strategy_id: QXAlgoType.QX_TWAP };

it.each<[string, LiveKind, TradeRow, Record<string, string> | undefined]>([
  [
    'a time with eight figures, and a remark that would end its row',
    'order',
    { ordertime: 93015123, remark: 'a,b\nc' },
    { ordertime: '09:30:15', remark: 'a，b，c' },
  ],
  ['no price, no time and no amount are none', 'order', {}, { orderprice: '', ordertime: '', matchamt: '' }],
  [
    'an order from a file',
    'order',
    { instrkid: 'i1', instrsno: 7, market: '1', stkcode: '600000', orderprice: 1e-5 },
    { filename: 'instr_1.csv', local_report_no: 'r1', instrstk_no: '7_0_600000SS', orderprice: '0.00001' },
  ],
  [
    'a match',
    'match',
    { business_id: 'm1', matchprice: 10, matchamt: 1000 },
    { match_no: 'm1', matchprice: '10.000', matchamt: '1000.00' },
  ],
  [
    'money of an account that trades in Hong Kong',
    'asset',
    { projectid: 4, t2insassetavl: 5 },
    { hkinstravl: '5.00', ftmargin: '' },
  ],
  [
    'and of one that does not',
    'asset',
    { t2insassetavl: 5, ftmargin: 3, netasset: '' },
    { hkinstravl: '0.00', ftmargin: '', netasset: '0.00' },
  ],
  ['the margin of futures', 'asset', { projectid: 2, ftmargin: 3 }, { ftmargin: '3.00' }],
  [
    'derivatives count by what they are worth now',
    'asset',
    { projectid: 3, fullasset: 8, netasset: 1 },
    { netasset: '8.00' },
  ],
  ['a standard bond', 'hold', { baseqty: 1, stkcode: '888880', costprice: 3 }, { costprice: '100.0000' }],
  ['nothing held, before or now', 'hold', { baseqty: 0, buyqty: 0, saleqty: '0' }, undefined],
  ["one of today's issues", 'hold', { baseqty: 1, stkcode: '301999' }, undefined],
  ['a part that belongs to a scheme', 'hold', { baseqty: 1, schemeid: 7 }, undefined],
  [
    'borrowed shares',
    'credit.contract',
    { ...contract, orderdate: 20270104 },
    { contract_debt: '3150.00', td_unrepaid_contract_qty: '0', unrepaid_contract_qty: '300' },
  ],
])('%s', (_case, kind, record, expected) => {
  const cells = cellsOf(kind, record);
  // `toMatchObject` looks at the named columns only; the rest of the row may hold what it likes.
  if (expected) expect(cells).toMatchObject(expected);
  else expect(cells).toBeUndefined();
});

it('tells of T0 what was bought and sold, and of other algorithms how far they are', () => {
  expect(cellsOf('algo', { ...algo, ...t0 })).toMatchObject({
    buymatchqty: '300',
    sellmatchqty: '500',
    exposure: '200',
    matchqty: '',
  });
  // 250 of 1000 is a ratio of 0.2500. The status goes from code to text and back, and must end as
  // the same `0`.
  const share = { ...algo, instrqty: 1000, matchqty: 250, fn_algo_status: '0' };
  expect(cellsOf('algo', share)).toMatchObject({
    completion_ratio: '0.2500',
    matchqty: '250',
    exposure: '',
    algostatus: '0',
  });
  // Without the two fields in `algo` this is an ordinary instruction, which has no row in the
  // algorithm file.
  expect(cellsOf('algo', { instrqty: 1000 })).toBeUndefined();
});
