import type { TradeRow } from '../../core/common/trade/row';

// Bond records come in two spellings: as the back end writes them, and as local tables do.

/** The first of the members that is there. */
function first<T>(bond: TradeRow, names: readonly string[], otherwise: T): unknown {
  const name = names.find((name) => bond[name] !== undefined && bond[name] !== null);
  return name === undefined ? otherwise : bond[name];
}

export const getExpireYearRate = (bond: TradeRow) => first(bond, ['expireYearRate', 'expire_year_rate'], 0);

export const getPreendYearRate = (bond: TradeRow) =>
  first(bond, ['preendYearRate', 'preend_year_rate', 'pretermYearRate', 'preterm_year_rate'], 0);

export const getPostponeFlag = (bond: TradeRow) => first(bond, ['postponeFlag', 'postpone_flag'], null);

export const getEndDate = (bond: TradeRow) => first(bond, ['endDate', 'end_date'], null);
