/*
 * Finds the first reason why a hedge can't be sent and names the form field it belongs to. The
 * tests return undefined when they find nothing, so that `??` hands over to the next one, and a
 * later fault stays unseen until the earlier ones are mended. Opening and closing share these
 * tests, but closing skips those about the basket and the margin rate. The host supplies what the
 * hedge itself doesn't hold: limits, workflows and server groups.
 */
import {
  PBDicts as F,
  hedgeRulesPriority,
  hedgeRulesStkUnit,
  numberOf,
  numTypeConst,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { isWhole } from '../../confirm-popups/common/price-fault';
import { costRemark, unknownLimit } from '../../rules/common/order-remarks';
import { unknownHoldings } from '../../rules/common/order-rows';
import type { HedgeHost, HedgeOrder } from './hedge-order';

// Why a hedge can't be sent. What can be said of one field alone its description says.

export interface HedgeFault {
  readonly field: string;
  readonly text: string;
}

const { money, rate, basket } = hedgeRulesStkUnit;

/** The first of them: of the shares, then of the futures, then of what ties them together. */
export function hedgeFault(hedge: HedgeOrder, host: HedgeHost): HedgeFault | undefined {
  return stockFault(hedge) ?? futuresFault(hedge, host) ?? termsFault(hedge) ?? accountsFault(hedge, host);
}

/**
 * Closing sells what is held, so the basket isn't asked about. Loading is tested before emptiness,
 * or a basket still on its way would be reported as empty.
 */
function stockFault({ stocks, isClosing }: HedgeOrder): HedgeFault | undefined {
  if (stocks.fault) return { field: 'code', text: stocks.fault };
  if (!isClosing && stocks.isLoading) return { field: 'code', text: '篮子成分加载中，请稍候' };
  if (!isClosing && !stocks.rows.length) return { field: 'code', text: '篮子内无成分股信息，请检查篮子' };
  if (!stocks.isPriced) return { field: 'stkNum', text: stocks.quoteFault };
  if (stocks.summary.qty > 0) return undefined;
  return { field: 'stkNum', text: isClosing ? '持仓中可卖股票数量为0' : '篮子内可买股票数量为0' };
}

function futuresFault(
  { order, values, futuresRows, futuresAccount, isClosing }: HedgeOrder,
  host: HedgeHost,
): HedgeFault | undefined {
  const [row] = futuresRows;
  const { priceMode, price, numType } = values;
  const tick = numberOf(order.security?.priceunit) || 0;
  if (priceMode !== PriceMode.MARKET_PRICE && !isWhole(numberOf(price), tick)) {
    return { field: 'price', text: `请输入正确的价格（变动单位为${tick}）` };
  }
  if (!row) return { field: 'stock', text: '请输入正确合约' };
  const unpriced = costRemark(row);
  if (unpriced) return { field: 'stock', text: unpriced };
  if (!isClosing && !row['ftMarginRate']) return { field: 'stock', text: '未设置保证金率信息，请检查设置' };
  // `calcQty` holds whole lots when money was typed: 1,000,000 for lots worth 1,200,000 gives 0.
  // Typed lots aren't rounded, so 1.5 gets as far as the next test and fails there.
  if (numType === numTypeConst.MONEY_TYPE && !row['calcQty']) {
    return { field: 'num', text: '输入合约价值小于一手合约价值' };
  }
  if (!Number.isInteger(numberOf(row['calcQty']))) return { field: 'num', text: '请输入正确数量或金额' };
  if (row.qty > 0) return undefined;
  // Zero lots may just mean that a limit isn't known yet, so that is told before a shortage is
  // blamed.
  const unknown = unknownLimit(host.order.cache, futuresAccount.projectid);
  if (unknown) return { field: 'num', text: unknown };
  return { field: 'num', text: isClosing ? '组合内无可平合约' : '账户可用保证金不足，可开数量为0' };
}

function termsFault({ values, futuresSummary }: HedgeOrder): HedgeFault | undefined {
  const { priority, stkUnit } = values;
  // Legs that go together have no steps, so whatever is left in these fields doesn't count.
  if (priority === hedgeRulesPriority.Meanwhile) return undefined;
  const [stocks, lots] = [numberOf(values.stkQty) || 0, numberOf(values.ftQty) || 0];
  // A part is a percentage: 100 passes, 100.5 doesn't. Money and baskets have no upper bound here.
  const isPart = stkUnit !== rate || stocks <= 100;
  const text = '请输入正确的联动参数';
  if (!(stocks > 0) || !isPart || ![money, rate, basket].includes(stkUnit as never)) return { field: 'stkQty', text };
  // A step can't be larger than the leg: of 3 lots, 4 at a time is refused.
  return lots > 0 && lots <= futuresSummary.num ? undefined : { field: 'ftQty', text };
}

function accountsFault({ stockAccount, futuresAccount }: HedgeOrder, host: HedgeHost): HedgeFault | undefined {
  const ids = [stockAccount.projectid, futuresAccount.projectid];
  const [stockFlow, futuresFlow] = ids.map((id) =>
    textOf((host.order.cache.asset(id)?.detail as TradeRow | undefined)?.[F.FN_FLOWTYPE]),
  );
  if (stockFlow !== futuresFlow) {
    // an account's workflow comes with its money
    const unknown = unknownHoldings(host.order.cache, [stockAccount, futuresAccount]);
    return { field: 'ftAccount', text: unknown || '请选择相同产品工作流的账户进行下单' };
  }
  const [one, other] = ids.map((id) => host.serverGroup(id));
  // Server groups are compared when both are known; if either is missing, this test finds no
  // fault.
  const isKnown = one !== undefined && other !== undefined;
  return isKnown && textOf(one) !== textOf(other)
    ? { field: 'ftAccount', text: '请选择具备相同服务组账户进行期现下单' }
    : undefined;
}
