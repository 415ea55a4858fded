import { formatPercent } from '../../core/common/format';
import { isAgreedAtRate } from '../../core/common/trade/flags';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';

// Where all businesses stand in one list: agreed repos and loans of bonds have a rate for their price. It is kept as a
// fraction and read in percent.

const DECIMALS = 3;
const fields = [F.FN_INSTRPRICE, F.FN_ORDERPRICE_S, F.FN_MATCHPRICE_S, F.FN_AVG_MATCHPRIVE];

export function agreedRates(view: TradeRow): TradeRow {
  if (!isAgreedAtRate(textOf(view[F.FN_BSFLAG]), textOf(view[F.FN_MARKET]))) return {};
  const told = fields.filter((field) => numberOf(view[field]));
  return Object.fromEntries(told.map((field) => [field, formatPercent(numberOf(view[field]), DECIMALS)]));
}
