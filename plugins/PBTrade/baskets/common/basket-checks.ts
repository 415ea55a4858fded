/*
 * Decides whether a basket can be ordered as its preview stands, and what the user is told. The
 * preview first takes in what was typed; then the obstacles are gone through in a fixed order, and
 * the first one found is returned with the field it belongs to. The helpers for price and
 * algorithm return a text that is empty when nothing is wrong. If only doubts remain, their texts
 * are joined into one warning.
 */
import {
  PBDicts as F,
  marketType,
  opTypeConst,
  PriceMode,
  PriceType,
  QXAlgoType,
  type Security,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { algoTypeOf } from '../../rules/common/algorithm-checks';
import { createValidateResponse, type InputResult } from '../../rules/common/order-form';
import { accountRemark } from '../../rules/common/order-remarks';
import type { AccountTotal, BasketPreview } from './basket-preview';

// Whether a basket may be sent as its preview stands: the first that is wrong is told.

const { SHI, SHJ, RAISE_LIMIT_PRICE, DOWN_LIMIT_PRICE } = PriceType;
/**
 * For these two kinds priceFault refuses Shanghai shares that aren't STI, unless the preview has
 * hasOwnPrices.
 */
const ownPrices = new Set<string>([SHI, SHJ]);
const limits = new Set<string>([RAISE_LIMIT_PRICE, DOWN_LIMIT_PRICE]);

/**
 * The order of the checks counts: loading is told before emptiness, since members that haven't
 * come yet would otherwise read as a basket without shares.
 */
export function basketFault(preview: BasketPreview): InputResult {
  // what stands there is what goes out, also when Enter followed the last key at once
  preview.press();
  const refuse = (errField: string, errMsg: string) => createValidateResponse(false, errField, errMsg);
  if (!preview.tabs.length) return refuse('assets', '请在账户信息下方勾选组合');
  if (preview.fault) return refuse('stock', preview.fault);
  if (preview.isLoading) return refuse('stock', '篮子成分加载中，请稍候');
  if (preview.isOnTarget) return refuse('stock', '持仓已符合调仓目标，没有可下达的指令');
  if (!preview.rows.length) return refuse('stock', '篮子内无成分股信息，请检查篮子');
  const unable = preview.tabs.map(({ asset }) => accountRemark(asset)).find(Boolean);
  if (unable) return refuse('assets', unable);
  const fault = preview.chosen.length ? priceFault(preview) || algorithmFault(preview) : '';
  if (fault) return refuse('priceMode', fault);
  // With nothing chosen the rows themselves give the reason: first that some were sent, then what
  // `soon` says, then that there is nothing to sell or to order.
  if (!preview.chosen.length) {
    const { unknown } = preview;
    const told = unknown ? `${unknown}笔结果未知，请先核对指令` : '预览中的指令均已下达';
    if (preview.rows.some(({ isSent }) => isSent)) return refuse('stock', `${told}；再次下单请重新选择`);
    const soon = new Set(preview.rows.map((row) => textOf(row['soon'])));
    // One row without such a text puts '' into the set, and the general message follows. The set
    // also tells a text that many rows share only once.
    if (!soon.has('')) return refuse('stock', [...soon].join('；'));
    const isSale = preview.values.opType === opTypeConst.Sale && preview.rows.every((row) => !row[F.FN_INSTRQTY]);
    return refuse('stock', isSale ? '持仓中可卖股票数量为0' : '篮子内无符合下单条件的成分股信息');
  }
  // Counts accounts, not totals: two tabs with the same projectid make one.
  const accountsWhere = (isMeant: (total: AccountTotal) => boolean) =>
    new Set(preview.totals.filter(isMeant).map(({ tab }) => tab.asset.projectid)).size;
  const lacking = accountsWhere((total) => total.lacking > 0);
  const unknown = accountsWhere(({ isMoneyUnknown }) => isMoneyUnknown);
  const astray = preview.chosen.filter(({ soon }) => soon).length;
  const warnings = [
    lacking && `${lacking}个账户可用资金不足，部分证券可能被拒绝`,
    unknown && `${unknown}个账户今日记录不全，可用资金未知`,
    astray && `${astray}只证券另有在途指令，成交后将偏离目标`,
    keptBack(preview),
  ];
  // Only money makes the result doubtful. One account that lacks money gives a false result with
  // shouldDoOrder true; orders under way and rows kept back are told, but leave the result true.
  const isDoubtful = lacking + unknown > 0;
  const warning = warnings.filter(Boolean).join('；');
  return { ...createValidateResponse(!isDoubtful, '', warning), shouldDoOrder: isDoubtful };
}

/** Who presses Enter at once sees no preview, and must hear that a part of the basket stays behind. */
function keptBack({ rows }: BasketPreview): string {
  // Counted by remark: three unsent rows with the same error become one text that begins with
  // 3笔不下单.
  const reasons = new Map<string, number>();
  for (const { isHasError, isSent, [F.FN_REMARK]: remark } of rows) {
    if (isHasError && !isSent) reasons.set(textOf(remark), (reasons.get(textOf(remark)) ?? 0) + 1);
  }
  return [...reasons].map(([reason, count]) => `${count}笔不下单：${reason}`).join('；');
}

function priceFault(preview: BasketPreview): string {
  const { priceMode, priceType, priceTypeSH } = preview.values;
  const any = (isMeant: (security: Security) => boolean) =>
    preview.chosen.some((row) => {
      // A row whose security isn't found counts as no match, so it raises no fault here.
      const security = preview.securityOf(row);
      return security !== undefined && isMeant(security);
    });
  const isNewChiNext = (security: Security) => security.isChiNext() && security.isInIPOFirstFiveDay();
  if (priceMode === PriceMode.MARKET_PRICE) {
    const isOther = (security: Security) => security.market === marketType.sh && !security.isSTI();
    if (!preview.hasOwnPrices && ownPrices.has(priceTypeSH) && any(isOther)) return '当前市价不支持非科创板股票';
    if (any(isNewChiNext)) return '上市前五日创业板不支持市价交易';
  }
  // priceType may still hold a limit from before in another mode, so it counts only for a followed
  // price.
  if (priceMode !== PriceMode.FOLLOW_PRICE || !limits.has(priceType)) return '';
  const isNew = (security: Security) => (security.isSTI() || security.isChiNext()) && security.isInIPOFirstFiveDay();
  const first = preview.chosen.map((row) => preview.securityOf(row)).find((security) => security && isNew(security));
  return first ? `${first.isChiNext() ? '创业板' : '科创板'}上市前五日无涨跌停价` : '';
}

/**
 * The algorithm's own message goes before the check of credit accounts, and counts only while a
 * type is selected.
 */
function algorithmFault({ algorithm, tabs }: BasketPreview): string {
  const { selectStore } = algorithm ?? {};
  const wrong = algorithm?.selectType ? textOf(selectStore?.errorMsg || selectStore?.error) : '';
  if (wrong) return wrong;
  const isOnCredit = tabs.some(({ asset }) => asset.isCreditAsset());
  const name = (selectStore as TradeRow | undefined)?.['currentAlgoName'];
  return algoTypeOf(algorithm) === QXAlgoType.QX_TWAP_PLUS && isOnCredit ? `${textOf(name)}暂不支持信用交易` : '';
}
