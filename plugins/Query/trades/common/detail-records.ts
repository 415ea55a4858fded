import {
  buildStkid,
  type DetailRecord,
  PBDicts as F,
  filterInstrSource,
  getCurrentInstrOperType,
  getInstrKeyIDWithDate,
  getInstrStatus,
  getMatchKeyID,
  getOrderKeyID,
  isBlankValue,
  numberOf,
  type TradeRow,
  textOf,
} from '@ob/trade';

// The firm's records of any day under the names that lists have for them. Their numbers are unique for a day only, so a key
// begins with its day.

type Names = Readonly<Record<string, string>>;

/** Fields that these answers call otherwise. All others have their own names. */
const instrNames: Names = {
  ...{
    price: F.FN_INSTRPRICE,
    pricetype: F.FN_PRICEMODE,
    subpricetype: F.FN_PRICETYPE,
    stgremark: F.FN_INVESTSTRATEGY,
  },
  ...{ td_orderqty: F.FN_ORDERQTY, td_orderamt: F.FN_ORDERAMT, td_matchqty: F.FN_MATCHQTY, td_matchamt: F.FN_MATCHAMT },
  ...{ ori_paramvalue: F.FN_ORI_PARAM_VALUE_INSTR_STK, instrfrzamt: F.FN_INSTRFROZEN_BAL },
  ...{ otherstkid: F.FN_EXCHANGECODE, otherstkname: F.FN_EXCHANGENAME, [F.FN_AVG_PRIVE]: F.FN_AVG_MATCHPRIVE },
};
const orderNames: Names = {
  ...{ orderfrzamt: F.FN_ORDERFROZEN_BAL, switch_prod_code: F.FN_EXCHANGECODE, business_id: F.FN_ORDERLOCALID },
};
const matchNames: Names = {
  ...{ switch_prod_code: F.FN_EXCHANGECODE, switch_balance: F.FN_EXCHANGEQTY, switch_nav: F.FN_EXCHANGENAV },
};

/** What isn't told keeps what stands under its own name. */
function renamed(row: TradeRow, names: Names, numbers: readonly string[]): TradeRow {
  const told = Object.entries(names).filter(([name]) => !isBlankValue(row[name]));
  const record = { ...row, ...Object.fromEntries(told.map(([name, field]) => [field, row[name]])) };
  for (const field of [F.FN_FUNDID, F.FN_PROJECTID, ...numbers]) {
    if (!isBlankValue(record[field])) record[field] = numberOf(record[field]);
  }
  return record;
}

export function normalizeInstrRecord(row: TradeRow): TradeRow {
  const record = renamed(row, instrNames, [F.FN_INSTRQTY, F.FN_ORDERQTY, F.FN_MATCHQTY]);
  // the name that a price's mode comes under is that of its type elsewhere
  record[F.FN_PRICETYPE] = row['subpricetype'] ?? '';
  record[F.FN_INSTRSNOMODI] ||= '0';
  record[F.FN_STKID] = buildStkid(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
  record[F.FN_ORI_PARAM_VALUE_INSTR_STK] ||= row[F.FN_INSTRSTK_ORI_PARAMVALUE];
  const basket = textOf(row[F.FN_BASTKETID]).split(',');
  if (basket.length === 3) [, record[F.FN_BASTKETID], record[F.FN_BASTKETNAME]] = basket;
  const operation = getCurrentInstrOperType(record[F.FN_CONFIRMSTATUS], record[F.FN_ORI_PARAM_VALUE_INSTR_STK]);
  return {
    ...record,
    [F.FN_EX_CURRENT_INSTROPERTYPE]: operation,
    [F.FN_EX_INSTRSTATUS]: getInstrStatus(record),
    [F.FN_EX_SOURCE]: filterInstrSource(record),
  };
}

export const normalizeOrderRecord = (row: TradeRow): TradeRow =>
  renamed(row, orderNames, [
    ...[F.FN_ORDERPRICE, F.FN_CANCELQTY, F.FN_ORDERQTY, F.FN_MATCHQTY, F.FN_MATCHAMT, F.FN_ORDERFROZEN_BAL],
    F.FN_ORDERAMT,
  ]);

export const normalizeMatchRecord = (row: TradeRow): TradeRow =>
  renamed(row, matchNames, [F.FN_MATCHQTY, F.FN_MATCHAMT, F.FN_MATCHPRICE]);

const normalized: Readonly<Record<DetailRecord, (row: TradeRow) => TradeRow>> = {
  instr: normalizeInstrRecord,
  order: normalizeOrderRecord,
  match: normalizeMatchRecord,
};

const keys: Readonly<Record<DetailRecord, (row: TradeRow) => string>> = {
  instr: getInstrKeyIDWithDate,
  order: getOrderKeyID,
  match: getMatchKeyID,
};
/** A basket has several securities under one number, and counters number their matches each for itself. */
const about = [F.FN_PROJECTID, F.FN_MARKET, F.FN_STKCODE, F.FN_BSFLAG, F.FN_SCHEMEID, F.FN_MATCHTIME];

export function detailRecord(kind: DetailRecord, row: TradeRow): TradeRow {
  const record = normalized[kind](row);
  return { ...record, [F.FN_KID]: [keys[kind](record), ...about.map((field) => textOf(record[field]))].join('_') };
}
