import { mul, toFixed } from '../../core/common/decimal';
import { formatMoneyDefault, formatPercent } from '../../core/common/format';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { captionText, Dict } from '../../core/common/vocabulary/captions';
import { netpriceflag } from '../../core/common/vocabulary/codes';
import { BondLevel } from '../../core/common/vocabulary/codes/bonds';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { CodeName } from './fund-info';
import type { ListDescription } from './list';

// What is to be known of a bond, as lists show it.

/** Dictionaries that have a number for a name: trading platforms, and what an issuer or a holder may choose to do. */
const [PLATFORMS, OPTIONS] = ['26028', '25308'];
const trends: Readonly<Record<string, string>> = { 1: '上调', 2: '下调' };
const percent = (rate: unknown) => `${mul(numberOf(rate) || 0, 100)}%`;
/** A day that isn't set is a 0. */
const isDaySet = (day: unknown) => !['', '0'].includes(textOf(day));

/** The price at which an option is exercised. Where there is none, neither its days nor its price are set. */
const optionPrice = (price: string, ...days: readonly string[]) => [
  price,
  (row: TradeRow) =>
    numberOf(row[price]) || days.some((day) => isDaySet(row[day]))
      ? formatMoneyDefault(numberOf(row[price]) || 0, 3)
      : '',
];

export function bondInfoValues(dict: CodeName): ListDescription['values'] {
  const days = [F.FN_CHANGEDATE, F.FN_OPERBEGDATE, F.FN_OPERENDDATE, F.FN_CHANGEBEGINDATE, F.FN_CHANGEENDDATE];
  return {
    [F.FN_STKNAME]: (row) => textOf(row['name']) || textOf(row[F.FN_STKNAME]),
    [F.FN_MARKET]: (row) => captionText(Dict.MarketCn, row[F.FN_MARKET]),
    [F.FN_TRADEPLATFORM]: (row) => dict(PLATFORMS, textOf(row[F.FN_TRADEPLATFORM])),
    [F.FN_SETTLETYPE]: (row) => dict('settle_type', textOf(row[F.FN_SETTLETYPE])),
    [F.FN_CLEARSPEED]: (row) => dict('bond_clear_speed', textOf(row[F.FN_SETTLETYPE])),
    [F.FN_BONDTYPE]: (row) => captionText(Dict.bondType, row[F.FN_BONDTYPE]),
    [F.FN_EXCHRATE]: (row) => percent(row[F.FN_EXCHRATE]),
    [F.FN_LASTEXCHARATE]: (row) => percent(row[F.FN_LASTEXCHARATE]),
    [F.FN_CHANGETYPE]: (row) => trends[textOf(row[F.FN_CHANGETYPE])] ?? '不变',
    [F.FN_PRICETYPE]: (row) => (textOf(row['netpriceflag']) === netpriceflag.netprice ? '净价' : '全价'),
    [F.FN_NEXTBONDINTR]: (row) => toFixed(numberOf(row[F.FN_NEXTBONDINTR]) || 0, 8),
    [F.FN_APPRAISE]: (row) => BondLevel[textOf(row[F.FN_APPRAISE])] ?? '',
    [F.FN_BASICRATE]: (row) => formatPercent(numberOf(row[F.FN_BASICRATE]) || 0, 2),
    [F.FN_OPERATIONTYPE]: (row) =>
      (textOf(row[F.FN_OPERATIONTYPE]).match(/[^,]+/g) ?? []).map((code) => dict(OPTIONS, code)).join(),
    ...Object.fromEntries(days.map((field) => [field, (row: TradeRow) => (isDaySet(row[field]) ? row[field] : '')])),
    ...Object.fromEntries([
      optionPrice(F.FN_OPERATIONPRICE, F.FN_OPERBEGDATE, F.FN_OPERENDDATE),
      optionPrice(F.FN_CHANGEPRICE, F.FN_CHANGEBEGINDATE, F.FN_CHANGEENDDATE),
    ]),
  };
}
