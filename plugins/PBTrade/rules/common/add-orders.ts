import {
  BusinessType,
  calcMinUtil,
  div,
  PBDicts as F,
  getStkid,
  isBondStkType,
  isBuyBackStkType,
  isHKMarket,
  isOptionTrade,
  isRecord,
  numberOf,
  OriParamValue,
  PriceMode,
  price_amend_val,
  sub,
  type TradeRow,
  textOf,
  toDataset,
} from '@ob/trade';
import type { RulesCache } from './order-form';

// Chasing: what an instruction has not matched is taken back and ordered anew at another price.

/** How much of an instruction can be ordered anew: whole units, and no more than its limit where it has one. */
export function chaseQuantity(cache: Pick<RulesCache, 'stock'>, instr: TradeRow): number {
  const limit = numberOf(instr[F.FN_LIMITQTY]);
  // no limit is told as -1, and by records that don't know the field as 0
  const wanted = limit > 0 ? limit : numberOf(instr[F.FN_INSTRQTY]);
  const left = sub(wanted || 0, numberOf(instr[F.FN_MATCHQTY]) || 0);
  if (isOptionTrade(textOf(instr[F.FN_BSFLAG]))) return Math.max(0, left);
  const security = cache.stock(textOf(instr[F.FN_MARKET]), textOf(instr[F.FN_STKCODE]));
  if (!security) return 0;
  return calcMinUtil(left, security.buyunit, security.minbuyqty);
}

export interface AddOrderRequest extends TradeRow {
  readonly datas?: readonly TradeRow[];
}

const columns: readonly (readonly [string, (row: TradeRow) => unknown])[] = [
  ['algoparam', (row) => row[F.FN_ALGOPARAM]],
  ['instrsno', (row) => row[F.FN_INSTRSNO]],
  ['instrsno_modi', (row) => row[F.FN_INSTRSNOMODI]],
  ['projectid', (row) => row[F.FN_PROJECTID]],
  ['combid', (row) => row[F.FN_COMBID]],
  ['stkid', getStkid],
  ['direction', (row) => row[F.FN_DIRECTION]],
  ['hedgeflag', (row) => row[F.FN_HEDGEFLAG]],
  ['bsflag', (row) => row[F.FN_BSFLAG]],
  ['price', (row) => row[F.FN_INSTRPRICE]],
  ['schemeid', (row) => row[F.FN_SCHEMEID]],
  ['risk_precalc', () => 1],
  ['ori_paramvalue', (row) => row[F.FN_ORI_PARAM_VALUE_INSTR_STK]],
];

/** The request for the lines of one instruction. */
export function addOrderParams(
  cache: Pick<RulesCache, 'stock'>,
  rows: readonly TradeRow[],
  params: TradeRow,
  { businessType, priceRisk }: { businessType?: string; priceRisk?: unknown } = {},
): TradeRow {
  const priced = businessType === BusinessType.stockoption_trade ? rows.map((row) => withRisk(row, priceRisk)) : rows;
  const kindOf = (row: TradeRow): 'hk' | 'bond' | '' => {
    const market = textOf(row[F.FN_MARKET]);
    if (isHKMarket(market)) return 'hk';
    const stktype = textOf(row[F.FN_STKTYPE]) || (cache.stock(market, textOf(row[F.FN_STKCODE]))?.stktype ?? '');
    return isBondStkType(stktype) || isBuyBackStkType(stktype) ? 'bond' : '';
  };
  // a basket may have shares beside bonds: each kind is priced by fields of its own
  const kinds = new Set(rows.map(kindOf));
  const built = [...kinds].map((kind) => createAdditionalOrderData(priced, params, kind === 'bond', kind === 'hk'));
  return Object.assign({}, ...built) as TradeRow;
}

export function createAdditionalOrderData(
  rows: readonly TradeRow[],
  params: TradeRow,
  isBondOrRepo: boolean,
  isHK: boolean,
): TradeRow {
  const instrstk = toDataset(
    columns.map(([name]) => name),
    rows.map((row) => columns.map(([, value]) => value(row))),
  );
  const kind = isBondOrRepo ? 'bond_' : isHK ? 'hk_' : '';
  const [modeName, typeName] = [`${kind}pricemode`, `${kind}pricetype`];
  const mode = textOf(params[modeName]);
  const names = [modeName, typeName];
  if (!kind && mode === PriceMode.MARKET_PRICE) names.push('sz_pricetype', 'sh_pricetype', 'bj_pricetype');
  return {
    instrstk,
    ...Object.fromEntries(names.map((name) => [name, params[name]])),
    ...(mode === PriceMode.FOLLOW_PRICE ? offsetOf(params) : {}),
  };
}

/** A rate was typed in per cent. */
function offsetOf({ offsettype, offset }: TradeRow): TradeRow {
  const value = numberOf(offset) || 0;
  return { offsettype, offset: textOf(offsettype) === price_amend_val.RATE_CTRL ? div(value, 100) : value };
}

function withRisk(row: TradeRow, stockOptionPriceRisk: unknown): TradeRow {
  const field = F.FN_ORI_PARAM_VALUE_INSTR_STK;
  const text = isRecord(row[field]) ? JSON.stringify(row[field]) : textOf(row[field]);
  const option = { ...OriParamValue.getVal(text, 'StockOption'), stockOptionPriceRisk };
  return { ...row, [field]: OriParamValue.setVal(text, 'StockOption', option) };
}
