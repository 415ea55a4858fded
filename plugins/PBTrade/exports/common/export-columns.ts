/*
 * Fixes, for each kind of export file, which columns it has and which field of a row fills them.
 * One table serves both ends: headingOf joins its keys into the heading line, and cellsOf turns a
 * row into values in the same order, so headings and cells can't drift apart. The order in which
 * entries are written is therefore the order of the columns, and moving, renaming or adding an
 * entry changes the file that comes out.
 */
import { PBDicts as F, type TradeRow } from '@ob/trade';

// The columns of each kind of file in their order, by their headings: the field of a record that stands there. Compact rows
// of the firm have the headings themselves for fields.

export const exportColumns = {
  asset: {
    ...{ projectid: F.FN_PROJECTID, instravl: F.FN_T1INSASSETAVL, hkinstravl: F.FN_T2INSASSETAVL },
    ...{ netasset: F.FN_NETASSET, stkasset: F.FN_STKASSET, ftmargin: F.FN_FTMARGIN },
    ...{ creditmargin: F.FN_CREDIT_ENABLE_MARGIN, assurebalance: F.FN_ASSURE_ENBUY_BALANCE },
    ...{ allasset: F.FN_FULLASSET },
  },
  hold: {
    ...{ projectid: F.FN_PROJECTID, market: F.FN_MARKET, stkcode: F.FN_STKCODE, direction: F.FN_DIRECTION },
    ...{ schemeid: F.FN_SCHEMEID, hedgeflag: F.FN_HEDGEFLAG, stkholdqty: F.FN_STKHOLDQTY, stkavl: F.FN_T0STKAVL },
    ...{ costprice: F.FN_COSTPRICE, ftmargin: F.FN_FTMARGIN },
  },
  newstk: {
    ...{ projectid: F.FN_PROJECTID, market: F.FN_MARKET, stkcode: F.FN_STKCODE, price: F.FN_IPO_LOWER_PRICE },
    ...{ maxamt: F.FN_IPO_MAX_AMT },
  },
  'credit.contract': {
    ...{ projectid: F.FN_PROJECTID, contract_type: F.FN_CONTRACT_TYPE, cash_type: F.FN_CASH_TYPE },
    ...{ market: F.FN_MARKET, stkcode: F.FN_STKCODE, contract_price: F.FN_MATCHPRICE },
    ...{ unrepaid_contract_qty: F.FN_UNREPAID_CONTRACT_QTY, td_unrepaid_contract_qty: 'td_unrepaid_contract_qty' },
    ...{ unrepaid_contract_amt: F.FN_UNREPAID_CONTRACT_AMT, td_unrepaid_contract_amt: 'td_unrepaid_contract_amt' },
    ...{ contract_status: F.FN_CONTRACT_STATUS, contract_debt: F.FN_TOTAL_UNREPAID_CONTRACT_AMT },
    ...{ contract_qty: F.FN_MATCHQTY, contract_amt: F.FN_MATCHAMT, contract_interest: F.FN_CONTRACT_INTEREST },
    ...{ open_date: F.FN_ORDERDATE, remark: F.FN_REMARK, contract_sno: F.FN_CONTRACT_SNO },
  },
  algo: {
    ...{ local_report_no: F.FN_LOCAL_REPORT_NO, instr_no: F.FN_INSTRSNO, instrstk_no: 'instrstk_no' },
    ...{ projectid: F.FN_PROJECTID, market: F.FN_MARKET, stkcode: F.FN_STKCODE, hedgeflag: F.FN_HEDGEFLAG },
    ...{ bsflag: F.FN_BSFLAG, instruqty: F.FN_INSTRQTY, instruprice: F.FN_INSTRPRICE },
    ...{ instrustatus: F.FN_EX_INSTRSTATUS, algotype: 'algotype', algostatus: F.FN_ALGOSTATUS },
    ...{ orderqty: F.FN_ORDERQTY, matchqty: F.FN_MATCHQTY, matchamt: F.FN_MATCHAMT },
    ...{ matchavgprice: F.FN_AVG_MATCHPRIVE, remark: F.FN_REMARK, algo_starttime: 'algo_starttime' },
    ...{ algo_endtime: 'algo_endtime', completion_ratio: F.FN_MATCHQTY_INSTRQTY },
    ...{ buymatchqty: F.FN_TD_BUY_MATCH_QTY, sellmatchqty: F.FN_TD_SELL_MATCH_QTY, exposure: F.FN_EXPOSURE_QTY },
    ...{ buyavgprice: F.FN_BUY_AVG_PRICE, sellavgprice: F.FN_SELL_AVG_PRICE },
  },
  order: {
    ...{ filename: F.FN_INSTR_FILENAME, local_group_no: F.FN_LOCAL_GROUP_NO },
    ...{ local_group_name: F.FN_LOCAL_GROUP_NAME, local_report_no: F.FN_LOCAL_REPORT_NO, instr_no: F.FN_INSTRSNO },
    ...{ instrstk_no: 'instrstk_no', projectid: F.FN_PROJECTID, market: F.FN_MARKET, stkcode: F.FN_STKCODE },
    ...{ hedgeflag: F.FN_HEDGEFLAG, bsflag: F.FN_BSFLAG, orderqty: F.FN_ORDERQTY, orderprice: F.FN_ORDERPRICE },
    ...{ orderstatus: F.FN_ORDERSTATUS, matchqty: F.FN_MATCHQTY, matchamt: F.FN_MATCHAMT },
    ...{ cancelqty: F.FN_CANCELQTY, fees: F.FN_HS_CLEARFEE, accrued_interest: F.FN_ACCRUED_INTR },
    ...{ clearamt: F.FN_HS_CLEARAMT, ordertime: F.FN_ORDERTIME, direct_operid: F.FN_DIRECTOPERID },
    ...{ order_operid: F.FN_ORDEROPERID, remark: F.FN_REMARK, ordersno: F.FN_ORDERSNO },
    ...{ orderextno: F.FN_ORDER_LOCAID },
  },
  match: {
    ...{ filename: F.FN_INSTR_FILENAME, local_group_no: F.FN_LOCAL_GROUP_NO },
    ...{ local_group_name: F.FN_LOCAL_GROUP_NAME, local_report_no: F.FN_LOCAL_REPORT_NO, instr_no: F.FN_INSTRSNO },
    ...{ instrstk_no: 'instrstk_no', match_no: F.FN_MATCHCODE, projectid: F.FN_PROJECTID, market: F.FN_MARKET },
    ...{ stkcode: F.FN_STKCODE, hedgeflag: F.FN_HEDGEFLAG, bsflag: F.FN_BSFLAG, matchtime: F.FN_MATCHTIME },
    ...{ matchtype: F.FN_MATCHTYPE, matchprice: F.FN_MATCHPRICE, matchqty: F.FN_MATCHQTY, matchamt: F.FN_MATCHAMT },
    ...{ direct_operid: F.FN_DIRECTOPERID, order_operid: F.FN_ORDEROPERID, remark: F.FN_REMARK },
    ...{ matchsno: F.FN_MATCHSNO, orderextno: F.FN_ORDER_LOCAID },
  },
  credit_asset: {
    ...{ projectid: F.FN_PROJECTID, netasset: F.NET_ASSET, allasset: F.ASSET_BALANCE, cashasset: F.CASH_ASSET },
    ...{ stkasset: F.MARKET_VALUE, creditmargin: F.ENABLE_BAIL_BALANCE, usedcreditmargin: F.USED_BAIL_BALANCE },
    ...{ assurebalance: F.ASSURE_ENBUY_BALANCE, enablebalance: F.ENABLE_BALANCE, outbalance: F.FETCH_BALANCE },
    ...{ frozenbalance: F.FROZEN_BALANCE, assureasset: F.ASSURE_ASSET, finenbuybalance: F.FIN_ENBUY_BALANCE },
    ...{ sloenrepaidbalance: F.SLO_ENREPAID_BALANCE, finenrepaidbalance: F.FIN_ENREPAID_BALANCE },
    ...{ slosellbalance: F.SLO_SELL_BALANCE, slousedbalance: F.SLO_USED_BALANCE },
    ...{ shortsurplusbalance: F.SLO_SURPLUS_BALANCE, totaldebit: F.TOTAL_DEBIT },
    ...{ stibclientconcratio: F.STIB_CLIENT_CONC_RATIO, reggemconcratio: F.REG_GEM_CONC_RATIO },
    ...{ registrationconcratio: F.REGISTRATION_CONC_RATIO, perassurescalevalue: F.PER_ASSURESCALE_VALUE },
    ...{ assuresecudisbalance: F.ASSURE_SECUDIS_BALANCE, finenablequota: F.FIN_ENABLE_QUOTA },
    ...{ finusedquota: F.FIN_USED_QUOTA, finmaxquota: F.FIN_MAX_QUOTA, finyearrate: F.FIN_YEAR_RATE },
    ...{ finusedbail: F.FIN_USED_BAIL, fincompactbalance: F.FIN_COMPACT_BALANCE },
    ...{ fincompactfare: F.FIN_COMPACT_FARE, fincompactinterest: F.FIN_COMPACT_INTEREST, findebit: F.FIN_DEBT },
    ...{ finmarketvalue: F.FIN_MARKET_VALUE, finincome: F.FIN_INCOME, shortenablequota: F.SLO_ENABLE_QUOTA },
    ...{ slousedquota: F.SLO_USED_QUOTA, slomaxquota: F.SLO_MAX_QUOTA, sloyearrate: F.SLO_YEAR_RATE },
    ...{ slousedbail: F.SLO_USED_BAIL, slocompactbalance: F.SLO_COMPACT_BALANCE },
    ...{ slocompactfare: F.SLO_COMPACT_FARE, slocompactinterest: F.SLO_COMPACT_INTEREST, slodebit: F.SLO_DEBT },
    ...{ shortmarketvalue: F.SLO_MARKET_VALUE, sloincome: F.SLO_INCOME },
    ...{ othercompactbalance: F.OTHER_COMPACT_BALANCE, othercompactinterest: F.OTHER_COMPACT_INTEREST },
    ...{ otherfare: F.OTHER_FARE, updatetime: F.FN_UPDATETIME },
  },
  spec_stk: {
    ...{ projectid: F.FN_PROJECTID, stkcode: F.FN_STKCODE, market: F.FN_MARKET },
    ...{ createdate: F.FN_CONTRACT_CREATE_DATE, compactid: F.FN_CASH_COMPACT_ID, compactamt: F.FN_COMPACT_AMOUNT },
    ...{ surplusamt: F.FN_LEFT_COMPACT_AMOUNT, compactbalance: F.FN_COMPACT_BALANCE },
    ...{ surplusbalance: F.FN_LEFT_COMPACT_BALANCE, refoccupedrate: F.FN_REFOCCUPED_RATE, refterm: F.FN_REF_TERM },
    ...{ validdate: F.FN_VALID_DATE, refcompactstatus: F.FN_REFCOMPACT_STATUS, interest: F.FN_OCCUPED_INTEREST },
    ...{ preoccupedinterest: F.FN_PRE_OCCUPED_INTEREST, occupedinterest: F.FN_OCCUPED_INTEREST_BACK },
    ...{ updatetime: F.FN_UPDATETIME },
  },
  stk_position_gap: {
    ...{ projectid: F.FN_PROJECTID, stkcode: F.FN_STKCODE, market: F.FN_MARKET },
    ...{ sloenablequota: F.FN_SLO_ENABLE_QUOTA, due_amt: F.FN_DUE_AMOUNT, short_amt: F.FN_SHORT_AMOUNT },
    ...{ stk_hold_amt: F.FN_SIPF_CURRENT_AMOUNT, updatetime: F.FN_UPDATETIME },
  },
  col_stk: {
    ...{ projectid: F.FN_PROJECTID, stkcode: F.FN_STKCODE, market: F.FN_MARKET, convrate: F.FN_PLEDGERATE },
    ...{ datadate: F.FN_UPDATETIME },
  },
  task_detail: {
    ...{ projectid: F.FN_PROJECTID, local_task_no: F.FN_LOCAL_TASK_NO, status: F.FN_TASK_STATUS },
    ...{ recv_time: F.FN_TASK_RECV_TIME, triggle_time: F.FN_TRIGGLE_TIME, local_report_no: F.FN_LOCAL_REPORT_NO },
    ...{ order_msg: F.FN_ORDER_MSG, trade_time: F.FN_TRADE_TIME, trade_amount: F.FN_TRADE_AMOUNT },
    ...{ stkcode: F.FN_STKCODE, market: F.FN_MARKET, trggle_type: F.FN_TRGGLE_TYPE },
    ...{ trggle_amount: F.FN_TRGGLE_AMOUNT, buy_amount: F.FN_BUY_AMOUNT },
  },
} satisfies Record<string, Readonly<Record<string, string>>>;

/**
 * The kinds are taken from the table, so a new entry there is a new kind here without a second
 * list to keep in step. This works because the table is checked with "satisfies": a plain
 * annotation as Record<string, ...> would widen the keys to string, and a misspelt kind would then
 * compile.
 */
export type FileKind = keyof typeof exportColumns;

/**
 * join() without an argument puts commas between the headings: 'col_stk' gives
 * "projectid,stkcode,market,convrate,datadate", without a line end. Nothing is quoted, so a
 * heading must not contain a comma itself. Keys come in the order of writing, across the spread
 * groups, too. Two things would break that: a heading that is a whole number would move to the
 * front, and one that is repeated in a later group would keep its first place but take the later
 * field.
 */
export const headingOf = (kind: FileKind): string => Object.keys(exportColumns[kind]).join();

/** What stands in a row, of a record or of a compact row. */
export function cellsOf(kind: FileKind, isCompact: boolean): (row: TradeRow) => unknown[] {
  // The table is read once for a kind, and the function that is returned keeps the list of fields.
  // Call cellsOf once for a file and use its result for all the rows, as only the last step
  // depends on the row.
  const columns = exportColumns[kind];
  // Object.keys and Object.values go through an object in the same order, so both sorts of row fit
  // the one heading line. For 'hold', the eighth cell is row['stkavl'] in a compact row and
  // row[F.FN_T0STKAVL] in a record. Columns whose field is written as their own heading, such as
  // 'instrstk_no', are read alike in both. A wrong isCompact raises no error: most lookups would
  // just miss.
  const fields = isCompact ? Object.keys(columns) : Object.values(columns);
  // A field that the row lacks gives undefined and still takes its place, so there are as many
  // cells as headings. For 'newstk', a row with nothing but a project and a price gives five
  // cells, of which the second, third and fifth are undefined. Dropping them would shift later
  // values under the wrong headings. Values come out as they are in the row, neither formatted nor
  // quoted.
  return (row) => fields.map((field) => row[field]);
}
