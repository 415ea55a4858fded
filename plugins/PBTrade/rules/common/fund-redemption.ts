import {
  type Account,
  bsFlagConst,
  businessProps,
  div,
  ETF_TYPE,
  PBDicts as F,
  getETFTradeUnit,
  isETFStkType,
  isLofStkType,
  isReitsStkType,
  marketType,
  moneyForBuying,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  replaceflagConst,
  StockTradeType,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { FundRules, fundSides } from './fund-trade';
import type { Availability, OrderForm, OrderInput, OrderRow } from './order-form';
import { accountRemark, overQuantityRemark, unitOf, unknownLimit } from './order-remarks';
import type { Business } from './order-rules-base';
import { holdingIn, sellable } from './sides';
import type { Check } from './stock-checks';

// Shares of ETFs and LOFs that their issuer makes or takes back. Such orders have no price of their own.

const calls = new Set<unknown>([opTypeConst.FundOrAssetManagementCall, opTypeConst.MultiFundOrAssetManagementCall]);

const redemptions = new Set<unknown>([
  opTypeConst.FundOrAssetManagementRedeem,
  opTypeConst.MultiFundOrAssetManagementRedeem,
]);
const purchases = new Set<unknown>([
  ...calls,
  opTypeConst.FundOrAssetManagementPurchase,
  opTypeConst.MultiFundOrAssetManagementPurchase,
]);

const redeemable: Check = ({ input, security }) => {
  const stktype = security?.stktype ?? '';
  const isOpen = calls.has(input.opType) || isReitsStkType(stktype);
  const isKind = isETFStkType(stktype) || isLofStkType(stktype);
  const isWrong = !isOpen && !(isKind && textOf(security?.trdid) === StockTradeType.ZCJY);
  return [{ isError: isWrong, errorField: 'stkcode', errorMsg: '请输入正确基金申赎代码！' }];
};

export const fundRedemption: Business = { sides: fundSides(), checks: [redeemable] };

/** Purchases of LOFs, and what is subscribed to in Shanghai, are typed in money. */
export function isByAmount({ bsflag, market }: Pick<OrderInput, 'bsflag' | 'market'>): boolean {
  const isCall = bsflag === bsFlagConst.JJRG || bsflag === bsFlagConst.WSXJRG;
  return bsflag === bsFlagConst.JJSG || (isCall && market === marketType.sh);
}

/**
 * How much of a holding can be given for an ETF: also what was bought today, and can't be sold before tomorrow. What is in pledge,
 * or locked for options, stays.
 */
export function deliverable(holding: TradeRow | undefined): number {
  const of = (field: string) => numberOf(holding?.[field]) || 0;
  const kept = [F.FN_INSTRFROZEN_QTY, F.FN_ORDERFROZEN_QTY, F.FN_IMPAWN_QTY, F.FN_QQ_ENABLE_UNLOCK_AMOUNT].map(of);
  const held = sub(of(F.FN_STKHOLDQTY), ...kept);
  return Math.max(of(F.FN_T0STKAVL), held, 0);
}

export class FundRedemptionRules extends FundRules {
  /** One row an account. `isHasError`: its `remark` says why it must not be sent. */
  override calcOrderData(input: OrderInput): OrderRow[] {
    const form = this.formOf(input);
    const { market = '', stkcode = '', bsflag = '', num } = input;
    const { security } = form;
    if (!stkcode || !security || !numberOf(num)) return [];
    const typed = numberOf(num);
    const byAmount = isByAmount(input);
    return (input.funds ?? []).map(({ asset }) => {
      const fault = this.faultOf(form, asset, typed, byAmount);
      const remark = accountRemark(asset) || (fault && (unknownLimit(form.cache, asset.projectid) || fault));
      return {
        projectid: asset.projectid,
        fundid: asset.fundid,
        combid: 0,
        market,
        stkcode,
        stkName: input.stkName,
        stkType: security.stktype,
        stktype: security.stktype,
        bsflag,
        opType: input.opType,
        pricemode: input.priceMode ?? PriceMode.LIMIT_PRICE,
        pricetype: input.priceType ?? '',
        price: numberOf(input.price) || 0,
        qty: byAmount ? 0 : typed,
        calcQty: typed,
        money: byAmount ? typed : 0,
        inputNum: typed,
        chaneltype: input.chaneltype,
        secuid: form.secuid,
        tradeDeclare: '{}',
        isHasError: remark !== '',
        remark,
      };
    });
  }

  /** What one account can ask for. How many shares of an ETF its basket comes to, only the firm knows. */
  override calcNumMoneyAvail(input: OrderInput): Availability {
    const [fund, ...others] = input.funds ?? [];
    const isRedeemed = redemptions.has(input.opType);
    if (!isRedeemed && !purchases.has(input.opType)) return super.calcNumMoneyAvail(input);
    if (!fund || others.length || !input.stkcode) return { numAvail: -1, placeholder: '' };
    if (!isRedeemed && !isByAmount(input)) return { numAvail: -1, placeholder: '' };
    const numAvail = isRedeemed
      ? this.redeemable(this.formOf(input), fund.asset)
      : Math.floor(moneyForBuying(fund.asset));
    return { numAvail, placeholder: `${isRedeemed ? '可赎回' : '可用'}${numAvail}` };
  }

  private faultOf(form: OrderForm, asset: Account, typed: number, byAmount: boolean): string {
    if (byAmount) return typed > moneyForBuying(asset) ? '账户可用资金不足' : '';
    if (businessProps[form.input.bsflag ?? '']?.opType !== opTypeConst.Sale)
      return this.lackingShare(form, asset, typed);
    const available = this.redeemable(form, asset);
    return typed > available ? overQuantityRemark('overSaleNum', available, unitOf(form.security?.stktype ?? '')) : '';
  }

  /** Some shares of an ETF's basket have to be there: money doesn't take their place. */
  private lackingShare({ cache, input }: OrderForm, asset: Account, typed: number): string {
    const { market = '', stkcode = '', chaneltype, datas = [] } = input;
    const baskets = div(typed, getETFTradeUnit(cache, market, stkcode, chaneltype) || typed);
    for (const share of datas) {
      if (textOf(share['replaceflag']) !== replaceflagConst.BanCashRepl) continue;
      const [at, code] = [textOf(share['market']), textOf(share['stkcode'])];
      const held = deliverable(cache.holding(asset.projectid, at, code));
      const lacking = sub(mul(numberOf(share['amount']) || 0, baskets), held);
      if (lacking > 0) return `成份股${code}缺少${Math.ceil(lacking)}股，且不能以现金替代`;
    }
    return '';
  }

  private redeemable(form: OrderForm, asset: Account): number {
    const { market = '', stkcode = '', chaneltype } = form.input;
    if (!isETFStkType(form.security?.stktype ?? '')) return sellable(form, asset);
    const base = form.cache.etf(market, stkcode, chaneltype) as TradeRow | undefined;
    return this.getRedemptionAvlQty(asset, market, stkcode, base?.['etftype'], base?.['othermarket'], form.secuid);
  }

  /** What the account can give back of an ETF. It is held under the fund's first code. */
  getRedemptionAvlQty(
    asset: Account,
    market: string,
    stkcode: string,
    etfType: unknown,
    otherMarket: unknown,
    secuid?: string,
  ): number {
    const { cache } = this.host;
    const base = cache.etf(market, stkcode) as TradeRow | undefined;
    const code = textOf(base?.['etfcode0']) || stkcode;
    const holding = holdingIn({ cache, input: { market, stkcode: code }, security: undefined, secuid }, asset);
    const isCross = textOf(etfType) === ETF_TYPE.KSC && market === marketType.sh && otherMarket === marketType.sz;
    return numberOf(holding?.[isCross ? F.FN_ETF_AVL_CROSSMARKET : F.FN_ETF_AVL]) || 0;
  }
}
