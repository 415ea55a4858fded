import { type BusinessType, Dict, isBondStkType, isBuyBackStkType, opTypeConst } from '@ob/trade';

export interface ChaseOptions {
  /** Price modes by their codes. */
  readonly mode: Readonly<Record<string, string>>;
  /** The prices that a followed one can be. */
  readonly type: Readonly<Record<string, string>>;
}

/** How an automatic chase may price the orders of a form. Borrowed shares are never sold at what the other side asks. */
export function createAutoOrderHandicap(
  { opType }: { readonly opType?: unknown },
  businessType: BusinessType,
  isBond = false,
): ChaseOptions {
  if (businessType === 'instr_margin' && opType === opTypeConst.MarginSale) {
    return { mode: Dict.price_mode_autoAddOrder2Bond, type: isBond ? Dict.marginBondPriceType : Dict.marginPriceType };
  }
  if (businessType === 'stockoption_trade') {
    return { mode: Dict.price_mode_autoAddOrder2Bond, type: Dict.stockoption_follow_price_type };
  }
  // from here Hong Kong's shares can't be ordered at the market's price either, and have no limits of the day
  return isBond || businessType === 'instr_hk'
    ? { mode: Dict.price_mode_autoAddOrder2Bond, type: Dict.bond_price_type_select }
    : { mode: Dict.price_mode_autoAddOrder, type: Dict.minstr_price_type_select };
}

/** Nobody orders bonds and repos at the market's price. */
export const isChasedAsBond = ({ stktype = '', stkcode }: { stktype?: string; stkcode?: string } = {}): boolean =>
  isBondStkType(stktype, stkcode) || isBuyBackStkType(stktype);
