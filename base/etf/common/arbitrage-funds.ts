import { type TradeRow, textOf } from '../../core/common/trade/row';
import { ETF_TYPE, StockTradeType } from '../../core/common/vocabulary/codes/markets';

/** Of cross-border ETFs those of shares in Hong Kong, whose prices the terminal has. */
const HONG_KONG = '1';
/** Ways in which an ETF is created and redeemed: against its shares, or against money. */
const channels = ['0', '1'];

export interface ArbitrageDay {
  /** The earliest day whose file of constituents is still good. */
  readonly since: string;
  /** Of the ETF itself. */
  tradeStateOf(market: string, ofcode: string): unknown;
}

/** Whether ETFs of this kind can be arbitraged: by what they hold, and how they are created. */
export function isArbitrageKind({ etftype, ext_etftype, chaneltype }: TradeRow): boolean {
  const type = textOf(etftype);
  const isPriced =
    type === ETF_TYPE.BSC || type === ETF_TYPE.KSC || (type === ETF_TYPE.KJ && textOf(ext_etftype) === HONG_KONG);
  return isPriced && channels.includes(textOf(chaneltype));
}

/** Whether there is anything to gain between an ETF and its basket: both can be had today, and their prices are known. */
export function isArbitrageFund(row: TradeRow, { since, tradeStateOf }: ArbitrageDay): boolean {
  const { market, ofcode, updatedate } = row;
  const state = textOf(tradeStateOf(textOf(market), textOf(ofcode)));
  return (
    isArbitrageKind(row) &&
    textOf(updatedate) >= since &&
    (state === StockTradeType.ZCJY || state === StockTradeType.ETFSS)
  );
}
