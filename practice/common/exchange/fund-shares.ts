import { mul } from '../../../base/core/common/decimal';
import { isETFStkType } from '../../../base/core/common/trade/security-kinds';
import { accountBusiFlag, marketType, replaceflagConst } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { constituentsOf, isListedFund, LEAST_AMOUNT, LEAST_UNITS, offerOf, unitsOf, waysOf } from '../funds';
import type { Securities, Security } from '../securities';
import type { Account } from './account';
import type { Asked } from './admission';
import { dealOf, isSubscription, ofEtfs } from './deals';

// Shares of listed funds that their issuers make and take back.

/** Why an issuer doesn't take a request, or ''. Funds that exchanges don't list are bought elsewhere. */
export function fundRefusal({ line, project, security }: Asked): string {
  const { bsflag, qty, amount, more } = line;
  const deal = dealOf(bsflag);
  const isListed = isListedFund(security);
  const { isIssued, canBuy, canRedeem } = offerOf(security);
  if (deal?.kind !== 'fund') return isListed && !isIssued ? '基金尚在认购期，不能买卖' : '';
  if (security.market === marketType.CW) return '';
  if (!isListed) return '该证券不支持申购赎回';
  const isEtf = isETFStkType(security.stktype);
  if (isEtf !== ofEtfs.has(bsflag)) return '业务类别与证券不符';
  if (project.busiflag !== accountBusiFlag.stock) return '请选择普通交易账户';
  if (deal.opens && !project.isProfessional) return '非专业投资者不能认购和申购';
  if (more['chaneltype'] && !waysOf(security).includes(String(more['chaneltype']))) return '基金没有该申赎通道';
  if (isSubscription(bsflag)) return isIssued ? '基金不在认购期' : '';
  if (!isIssued) return '基金尚在认购期，不能申购赎回';
  if (!(deal.opens ? canBuy : canRedeem)) return deal.opens ? '基金暂停申购' : '基金暂停赎回';
  const units = unitsOf(security);
  if (isEtf) return qty > 0 && qty % units === 0 ? '' : `申赎份额须为最小申赎单位${units}的整数倍`;
  if (deal.opens) return qty > 0 ? '请填写申购金额' : amount < LEAST_AMOUNT ? `申购金额不能少于${LEAST_AMOUNT}元` : '';
  return qty < LEAST_UNITS ? `赎回份额不能少于${LEAST_UNITS}份` : '';
}

/** Of an ETF's shares those must be there that money can't replace. */
export function lackingShares(
  securities: Securities,
  account: Account,
  fund: Security,
  { bsflag, qty, way }: { bsflag: string; qty: number; way: unknown },
): string {
  if (bsflag !== bsFlagConst.ETFSG) return '';
  const baskets = qty / unitsOf(fund);
  const lacking = constituentsOf(securities, fund, way).find(
    ({ security, amount, flag }) =>
      flag === replaceflagConst.BanCashRepl && account.deliverable(security) < mul(amount, baskets),
  );
  return lacking ? `成份股${lacking.security.code}数量不足，且不能以现金替代` : '';
}

/**
 * An ETF's basket changes hands: the account gives the shares that it has, or gets them, and each share counts as money at
 * the last day's price. Answers with the shares whose holdings have changed.
 */
export function exchangeBasket(
  securities: Securities,
  account: Account,
  fund: Security,
  { isCreation, qty, way }: { isCreation: boolean; qty: number; way: unknown },
): Security[] {
  const baskets = qty / unitsOf(fund);
  return constituentsOf(securities, fund, way).flatMap(({ security, amount, flag }) => {
    if (flag === replaceflagConst.MustCashRepl) return [];
    const wanted = mul(amount, baskets);
    const moved = isCreation ? -Math.min(wanted, account.deliverable(security)) : wanted;
    if (moved) account.exchange(security, moved);
    return moved ? [security] : [];
  });
}
