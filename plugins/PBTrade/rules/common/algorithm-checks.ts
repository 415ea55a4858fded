/*
 * Decides whether an algorithm or an automatic chase may trade a security, and says why not.
 * algorithmChecks builds the single checks around a function that names algorithms; given a
 * listener, they answer true for a refusal, not for support. algorithmFault first applies the
 * rules that concern only chases, then asks the checks in turn until one refuses, and returns the
 * reason it told. Nothing is remembered between calls.
 */
import {
  bsFlagConst,
  FTQXAlgoTypeList,
  HXQXAlgoTypeList,
  isBondStkType,
  isBuyBackStkType,
  isConvertibleBond,
  isETFStkType,
  isFundStkType,
  isGpStkType,
  isHKMarket,
  isRecord,
  isReitsStkType,
  JNQXAlgoTypeList,
  KFQXAlgoTypeList,
  marketType,
  PriceMode,
  QX_DIY_POV_AlgoTypeList,
  QXVTAlgoTypeList,
  stkType_const,
  textOf,
  XTQXAlgoTypeList,
} from '@ob/trade';
import type { AlgoSelection } from './order-form';

// Which algorithm, or automatic chase, trades which securities. Each check says why not, and answers whether it refuses.

export const SelectType = { QXAlgo: 'QXAlgo', AutoOrder: 'AutoOrder' } as const;

/** Hears the reason, or "" when there is none. */
export type Tell = (message: string) => void;

/** The chosen algorithm; "" for ordinary orders and automatic chases. */
export function algoTypeOf({ selectType, selectStore }: AlgoSelection = {}): string {
  // The type in the store goes before selectType, which counts only where the store has none.
  // QXAlgo with a store of type AutoOrder therefore gives "".
  return (selectStore?.type ?? selectType) === SelectType.QXAlgo ? textOf(selectStore?.algoType) : '';
}

const shortSales = new Set<string>([bsFlagConst.RQMC, bsFlagConst.ZXRQMC]);
/**
 * These three lists name who may trade. An algorithm in none of them is refused, so a new family
 * has to be added here before it can trade receipts, REITs or Beijing shares. KF and FT stand in
 * this list but not in the next, which is why they are refused for REITs.
 */
const tradesReceipts = [
  ...[JNQXAlgoTypeList, XTQXAlgoTypeList, HXQXAlgoTypeList],
  ...[KFQXAlgoTypeList, FTQXAlgoTypeList, QXVTAlgoTypeList],
].flat();
const tradesReits = [JNQXAlgoTypeList, XTQXAlgoTypeList, QXVTAlgoTypeList, HXQXAlgoTypeList].flat();
const tradesBeijing = [JNQXAlgoTypeList, HXQXAlgoTypeList].flat();
/** Of a limit that moves with the market: the day's first price. */
const OPENING_PRICE = '12';

export function hkSoftLimitRemark(market: string, softLimitBase: unknown): string {
  // Compared as text, so that a stored number 12 and the text "12" both match.
  return isHKMarket(market) && textOf(softLimitBase) === OPENING_PRICE ? '港股不支持实时限价设置为开盘价' : '';
}

/** `nameOf`: what the firm calls an algorithm. */
export function algorithmChecks(nameOf: (algoType: string) => string) {
  // The listener hears "" as well, which wipes out what an earlier check may have told it.
  const told = (message: string, tell?: Tell): boolean => {
    tell?.(message);
    return message !== '';
  };

  return {
    CheckFTSupportAlgo(selection: AlgoSelection, market: string, stktype: string, tell?: Tell): boolean {
      const algoType = algoTypeOf(selection);
      const isOther = isBondStkType(stktype) || isFundStkType(stktype) || isBuyBackStkType(stktype);
      // Other families pass whatever the security is: this check speaks only for FT, as the next
      // two do for HX and KF.
      const isRefused =
        FTQXAlgoTypeList.includes(algoType) && (isHKMarket(market) || market === marketType.NT || isOther);
      return told(isRefused ? `${nameOf(algoType)}算法暂不支持该品种交易` : '', tell);
    },

    CheckHXSupportAlgo(selection: AlgoSelection, market: string, _stktype: string, tell?: Tell): boolean {
      const algoType = algoTypeOf(selection);
      const isRefused = HXQXAlgoTypeList.includes(algoType) && isHKMarket(market);
      return told(isRefused ? `${nameOf(algoType)}算法暂不支持该品种交易` : '', tell);
    },

    CheckKFSupportAlgo(selection: AlgoSelection, stktype: string, tell?: Tell): boolean {
      const algoType = algoTypeOf(selection);
      // The first pair that applies gives the reason. The texts lack the name, which is put in
      // front: "算3001" and "算法暂不支持正逆回购" make one sentence.
      const others = [
        [isBuyBackStkType(stktype), '算法暂不支持正逆回购'],
        [isFundStkType(stktype) && !isETFStkType(stktype), '算法暂不支持ETF基金之外的其他基金'],
        [isBondStkType(stktype) && !isConvertibleBond(stktype), '算法暂不支持可转债之外的其他债券'],
      ] as const;
      // Gives false for another family, undefined if nothing applies, or the pair found; only the
      // pair is truthy.
      const refusal = KFQXAlgoTypeList.includes(algoType) && others.find(([isOther]) => isOther);
      return told(refusal ? `${nameOf(algoType)}${refusal[1]}` : '', tell);
    },

    CheckNTStockSupportAlgo(selection: AlgoSelection, market: string, stktype: string, tell?: Tell): boolean {
      const algoType = algoTypeOf(selection);
      // An empty type means an ordinary order or a chase, and these may trade Beijing shares.
      const isRefused =
        market === marketType.NT && isGpStkType(stktype) && algoType !== '' && !tradesBeijing.includes(algoType);
      return told(isRefused ? '目前算法不支持北交所业务，请选择其他算法服务' : '', tell);
    },

    CheckNTBondSupportAlgo(selection: AlgoSelection, market: string, stktype: string, tell?: Tell): boolean {
      // Stricter than for shares: no algorithm may trade these bonds, not even the families in
      // tradesBeijing.
      const isRefused = market === marketType.NT && isBondStkType(stktype) && algoTypeOf(selection) !== '';
      return told(isRefused ? '算法交易暂不支持北交所债券' : '', tell);
    },

    CheckCDRSupportAlgo(selection: AlgoSelection, stktype: string, tell?: Tell): boolean {
      // Here selectType alone says that an algorithm is chosen, so an empty algorithm type is no
      // way past this check, unlike in CheckNTStockSupportAlgo.
      const isAlgorithm = selection.selectType === SelectType.QXAlgo;
      const isRefused = isAlgorithm && stktype === stkType_const.cdr && !tradesReceipts.includes(algoTypeOf(selection));
      return told(isRefused ? '算法暂不支持CDR业务' : '', tell);
    },

    CheckReitsSupportAlgo(selection: AlgoSelection, stktype: string, tell?: Tell): boolean {
      const isAlgorithm = selection.selectType === SelectType.QXAlgo;
      const isRefused = isAlgorithm && isReitsStkType(stktype) && !tradesReits.includes(algoTypeOf(selection));
      return told(isRefused ? '此算法暂不支持reits基金' : '', tell);
    },

    CheckReitsSupportAutoOrder,

    /** Without anybody to tell, the answer is the reason itself. */
    CheckDiyPovSupport(bsflag: string, algoType: string, tell?: Tell, market = ''): boolean | string | undefined {
      const isHK = isHKMarket(market);
      const isRefused = QX_DIY_POV_AlgoTypeList.includes(algoType) && (isHK || shortSales.has(bsflag));
      // Hong Kong goes first: a short sale there is refused for its market, not for being short.
      const message = isRefused ? `${nameOf(algoType)}${isHK ? '暂不支持港股交易' : '暂不支持融券卖出'}` : '';
      return tell ? told(message, tell) : message || undefined;
    },

    /** Says nothing when it allows: it is asked after others. */
    CheckJNAlgoLimits(selection: AlgoSelection, tell: Tell, form: { bsflag?: string }, market: string): boolean {
      const algoType = algoTypeOf(selection);
      // Leaves before the listener is called, so other families don't disturb what it has heard.
      if (!JNQXAlgoTypeList.includes(algoType)) return false;
      const value = selection.selectStore?.value;
      // The value of a selection can be missing or something other than an object; then there is
      // no limit to object to.
      const softLimit = hkSoftLimitRemark(market, isRecord(value) ? value['SoftLimitBase'] : undefined);
      // A repo's reason goes before that of the opening price when both apply.
      const message = form.bsflag === bsFlagConst.ZHG ? `${nameOf(algoType)}算法不支持正回购` : softLimit;
      return message !== '' && told(message, tell);
    },
  };
}

/**
 * Needs no algorithm's name and therefore stands outside algorithmChecks, which offers it among
 * its own.
 */
export function CheckReitsSupportAutoOrder(selectType: string | undefined, stktype: string, tell?: Tell): boolean {
  const isRefused = selectType === SelectType.AutoOrder && isReitsStkType(stktype);
  tell?.(isRefused ? '自动追单暂不支持reits基金' : '');
  return isRefused;
}

export interface AlgorithmOrder {
  readonly selection: AlgoSelection;
  readonly market: string;
  readonly stktype: string;
  readonly bsflag: string;
}

/** The first reason why the chosen algorithm or chase can't have an order, or "". */
export function algorithmFault(
  checks: ReturnType<typeof algorithmChecks>,
  { selection, market, stktype, bsflag }: AlgorithmOrder,
): string {
  // Ordinary orders have nothing selected and are not checked at all.
  if (!selection.selectType) return '';
  // A chase that passes these three rules still goes through the checks below, where REITs are
  // refused for it.
  if (selection.selectType === SelectType.AutoOrder) {
    if (isHKMarket(market)) return '自动追单暂不支持港股';
    const isAtMarket = selection.selectStore?.priceMode === PriceMode.MARKET_PRICE;
    if (isAtMarket && shortSales.has(bsflag)) return '融券卖出不支持市价';
    if (isAtMarket && (isBondStkType(stktype) || isBuyBackStkType(stktype))) return '债券、回购不支持市价追单';
  }
  let fault = '';
  // Each message replaces the one before. As the chain below stops at the first refusal, the last
  // message heard is its reason.
  const tell = (message: string) => {
    fault = message;
  };
  // The order decides which reason is shown when several apply. For an HX algorithm in Hong Kong,
  // KF and FT tell "", HX tells its reason and answers true, and the rest are not asked.
  const isRefused =
    checks.CheckKFSupportAlgo(selection, stktype, tell) ||
    checks.CheckFTSupportAlgo(selection, market, stktype, tell) ||
    checks.CheckHXSupportAlgo(selection, market, stktype, tell) ||
    checks.CheckNTStockSupportAlgo(selection, market, stktype, tell) ||
    checks.CheckNTBondSupportAlgo(selection, market, stktype, tell) ||
    checks.CheckCDRSupportAlgo(selection, stktype, tell) ||
    checks.CheckReitsSupportAlgo(selection, stktype, tell) ||
    checks.CheckReitsSupportAutoOrder(selection.selectType, stktype, tell) ||
    checks.CheckDiyPovSupport(bsflag, algoTypeOf(selection), tell, market) ||
    checks.CheckJNAlgoLimits(selection, tell, { bsflag }, market);
  return isRefused ? fault : '';
}
