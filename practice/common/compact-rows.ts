/*
 * Turns a full record of one topic into the short one that goes out under another topic. A table
 * pairs each known topic with its outgoing name and a function that builds the row. Rows about
 * orders, matches and algorithms begin with the same block of fields, to which each adds its own.
 * Nothing is kept between calls and the given record is not changed. The caller gets nothing for a
 * topic without an entry, or for a record that its function declines.
 */
import { formatSecondToTime } from '../../base/core/common/format';
import { calcRatio } from '../../base/core/common/trade/instr-status';
import { OriParamValue } from '../../base/core/common/trade/ori-param-value';
import { isRecord, type TradeRow, textOf } from '../../base/core/common/trade/row';

// The firm's records as files have them, for terminals that order by files in speed mode: everything is text, and a field
// has its heading's name.

const places = (value: unknown, count: number) => Number(value || 0).toFixed(count);

/**
 * Picks these four alone, so that no other field of the full record slips into a compact one.
 */
const security = ({ projectid, fundid, market, stkcode }: TradeRow) => ({ projectid, fundid, market, stkcode });

/**
 * The part that orders, matches and algorithms share. The number of the instruction's line is
 * joined from three fields, with 0 for a missing modification: 100001 with 600001SS gives
 * 100001_0_600001SS.
 */
function deal(row: TradeRow): TradeRow {
  const file = OriParamValue.getVal(row['ori_paramvalue'], OriParamValue.Module.FileTrade);
  // The name is either plain text or a record that carries it in `name`; both end up as text.
  const named = file['instr_filename'];
  return {
    ...{ ...security(row), hedgeflag: row['hedgeflag'], bsflag: row['bsflag'], remark: textOf(row['remark']) },
    filename: isRecord(named) ? textOf(named['name']) : textOf(named),
    ...{ local_group_no: textOf(row['local_group_no']), local_group_name: textOf(file['local_group_name']) },
    ...{ local_report_no: textOf(row['local_report_no']), instr_no: row['instrsno'] },
    instrstk_no: `${row['instrsno']}_${row['instrsnomodi'] ?? 0}_${row['stkid']}`,
    ...{ matchqty: textOf(row['matchqty']), matchamt: places(row['matchamt'], 2) },
    ...{ direct_operid: row['directoperid'], order_operid: row['orderoperid'], orderextno: row['orderlocalid'] },
  };
}

/**
 * By incoming topic. Amounts go through `places`, so a missing, null or empty one becomes 0 with
 * its decimals ("0.00" for two), not an empty field. Where a row spreads `deal` or `security`
 * first, a field of the same name written after it would win. The entry for `instr` answers
 * undefined unless the record has an algorithm's status, which keeps ordinary instructions out.
 */
const rowsOf: Readonly<Record<string, readonly [topic: string, row: (row: TradeRow) => TradeRow | undefined]>> = {
  order: [
    'mini.order',
    (row) => ({
      ...{ ...deal(row), ordersno: row['ordersno'], orderstatus: row['orderstatus'] },
      ...{ orderqty: textOf(row['orderqty']), cancelqty: textOf(row['cancelqty']) },
      ...{ orderprice: places(row['orderprice'], 5), fees: places(row['hs_clearfee'], 2) },
      ...{ accrued_interest: places(row['accrued_intr'], 2), clearamt: places(row['hs_clearamt'], 2) },
      ordertime: formatSecondToTime(textOf(row['ordertime'])),
    }),
  ],
  match: [
    'mini.match',
    (row) => ({
      ...{ ...deal(row), matchsno: row['matchsno'], match_no: row['business_id'], matchtype: row['matchtype'] },
      ...{ matchtime: formatSecondToTime(textOf(row['matchtime'])), matchprice: places(row['matchprice'], 3) },
    }),
  ],
  asset: [
    'mini.asset',
    (row) => ({
      ...{ projectid: row['projectid'], fundid: row['fundid'], instravl: places(row['t1insassetavl'], 2) },
      ...{ hkinstravl: places(row['t2insassetavl'], 2), netasset: places(row['netasset'], 2) },
      ...{ stkasset: places(row['stkasset'], 2), ftmargin: places(row['ftmargin'], 2) },
      creditmargin: places(row['credit_enable_margin'], 2),
      ...{ assurebalance: places(row['assure_enbuy_balance'], 2), allasset: places(row['fullasset'], 2) },
    }),
  ],
  stkhold: [
    'mini.stkhold',
    (row) => ({
      ...{ ...security(row), direction: row['direction'], hedgeflag: textOf(row['hedgeflag']) },
      ...{ schemeid: row['schemeid'], secuid: textOf(row['secuid']), stkholdqty: textOf(row['stkholdqty']) },
      ...{ stkavl: textOf(row['t0stkavl']), costprice: places(row['costprice'], 4) },
      ftmargin: places(row['ftmargin'], 2),
    }),
  ],
  'credit.contract': [
    'mini.credit.contract',
    (row) => ({
      ...{ ...security(row), contract_type: row['contract_type'], cash_type: row['cash_type'] },
      ...{ contract_price: places(row['matchprice'], 4), contract_status: row['contract_status'] },
      unrepaid_contract_qty: textOf(row['unrepaid_contract_qty']),
      td_unrepaid_contract_qty: textOf(row['unrepaid_contract_qty']),
      unrepaid_contract_amt: places(row['total_unrepaid_contract_amt'], 2),
      td_unrepaid_contract_amt: places(row['total_unrepaid_contract_amt'], 2),
      contract_debt: places(row['total_unrepaid_contract_amt'], 2),
      ...{ contract_qty: textOf(row['matchqty']), contract_amt: places(row['matchamt'], 2) },
      contract_interest: places(row['contract_interest'], 2),
      ...{ open_date: row['orderdate'], remark: textOf(row['remark']), contract_sno: textOf(row['contract_sno']) },
    }),
  ],
  instr: [
    'mini.algo',
    (row) =>
      row['fn_algo_status']
        ? {
            ...{ ...deal(row), instruqty: textOf(row['instrqty']), instruprice: textOf(row['instrprice']) },
            ...{ instrustatus: row['instrstkstatus'], algotype: row['strategy_id'], algostatus: row['fn_algo_status'] },
            ...{ orderqty: textOf(row['orderqty']), matchavgprice: places(row['avg_matchprice'], 3) },
            ...{ algo_starttime: row['algo_starttime'], algo_endtime: row['algo_endtime'] },
            completion_ratio: places(calcRatio(row), 4),
          }
        : undefined,
  ],
};

/** Of a record; nothing for those that files don't have. */
export function compactRow(topic: string, row: TradeRow): { topic: string; row: TradeRow } | undefined {
  // The empty list lets an unlisted topic be taken apart like a listed one, with both parts
  // undefined.
  const [compact, rowOf] = rowsOf[topic] ?? [];
  // Without a function nothing is called, and `made` stays undefined.
  const made = rowOf?.(row);
  // Both are needed: a listed topic may still have declined this record, and then no empty row may
  // go out under its name.
  return made && compact ? { topic: compact, row: made } : undefined;
}
