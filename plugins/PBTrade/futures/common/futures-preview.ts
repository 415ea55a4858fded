/*
 * Turns one reckoned futures order into the row that a preview table shows, with codes put into
 * captions and the account's names looked up in the cache. Opening and closing differ in scheme,
 * scheme number and margin. The incoming row is only read.
 */
import {
  captionText,
  Dict,
  PBDicts as F,
  ftDirection,
  getBuySellAndDirection,
  getFtBuySellAndDirection,
  numberOf,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountNames } from '../../confirm-popups/common/row-values';
import type { RulesCache } from '../../rules/common/order-form';

/**
 * In these modes the preview shows 0 for the price, whatever the row holds.
 */
const unpriced = new Set<unknown>([PriceMode.MARKET_PRICE, PriceMode.ANY_PRICE]);

/** What each account would order, before anybody is asked. */
export function previewRow(cache: RulesCache, row: TradeRow): TradeRow {
  const { fundname, projectname } = accountNames(cache, row['projectid']);
  const bsflag = textOf(row['bsflag']);
  const { buysell, direction } = getBuySellAndDirection(bsflag);
  // Decided by the code of the direction, as the direction read above is the text that is shown.
  const isClose = getFtBuySellAndDirection(bsflag).direction === ftDirection.Close;
  const isLimit = row['pricemode'] === PriceMode.LIMIT_PRICE;
  // A close with scheme number 0 shows 无组合 even if the row has a scheme name, and so does any row
  // whose name is empty. Margin is 0 for a close, which ties up no new money. The key is the
  // account's number, so rows are distinct only while each account has one.
  return {
    ...{ [F.FN_KID]: textOf(row['projectid']), [F.FN_PROJECTID]: row['projectid'] },
    [F.FN_FUNDNAME_PROJECTNAME]: `${fundname}/${projectname}`,
    [F.FN_SCHEMENAME]: (!(isClose && !numberOf(row['schemeid'])) && row['schemename']) || '无组合',
    ...{ [F.FN_STKCODE]: row['stkcode'], [F.FN_EX_CONTRACT_ID]: row['stkcode'] },
    ...{ [F.FN_STKNAME]: row['stkName'], [F.FN_EX_CONTRACT_NAME]: row['stkName'] },
    ...{ [F.FN_MARKET_S]: captionText(Dict.MarketCn, row['market']), [F.FN_BSFLAG]: bsflag },
    ...{ [F.FN_BSFLAG_S]: buysell, [F.FN_EX_TRADE_FLAG]: direction },
    [F.FN_EX_PRICEMODE_S]: captionText(Dict.price_mode, row['pricemode']),
    [F.FN_EX_PRICETYPE_F]: isLimit ? '' : captionText(Dict.price_type, row['pricetype']),
    [F.FN_INSTRPRICE]: unpriced.has(row['pricemode']) ? 0 : row['price'],
    ...{ [F.FN_INSTRQTY]: row['qty'], [F.FN_SCHEMEID]: isClose ? row['schemeid'] : '0' },
    ...{ [F.FN_PREMARGIN]: isClose ? 0 : row['money'], [F.FN_EX_CONTRACT_VAL]: row['contrVal'] },
    [F.FN_HEDGEFLAG_S]: captionText(Dict.ftHedgeFlagToCn, row['hedgeFlag']),
    [F.FN_REMARK]: row['remark'],
  };
}
