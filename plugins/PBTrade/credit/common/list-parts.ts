import { captionText, Dict, PBDicts as F, type TradeRow } from '@ob/trade';

// What the lists of this room say alike.

export const marketName = (row: TradeRow): string => captionText(Dict.MarketCn, row[F.FN_MARKET]);
