/*
 * Ties the baskets to the firm's data and to the sending of orders. Each business type has one
 * preview, created on loading and shared by the form, the lists and the template actions. Sending
 * reads what the preview held when the button was pressed, makes lines of it, asks about sales,
 * passes the lines to the common order sender and returns the outcomes to the same preview. The
 * values in the dialog that hold for the whole basket are put together here too.
 */
import { host, vaildNextFlow } from '@ob/renderer';
import {
  ALL_BSFLAG,
  ALL_MARKET,
  type BusinessType,
  CashType,
  captionText,
  Dict,
  isRecord,
  opTypeConst,
  PB_LBM,
  systemClock,
  type TradeRow,
  textOf,
  untilKnown,
} from '@ob/trade';
import type { ComplianceAnswer } from '../../confirm-popups/common/compliance';
import { keep, onThisDay } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { askedIn, orderHost, sendOrderBy } from '../../confirm-popups/page/send-order';
import { onDay } from '../../data/page/day-lists';
import { followOrAsk } from '../../data/page/follow-or-ask';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import type { CodeTemplate, TemplateKind } from '../../order-entry/common/code-templates';
import type { SendOrder } from '../../order-entry/common/contracts';
import type { OrderHost } from '../../order-entry/common/order-price';
import type { AlgoSelection } from '../../rules/common/order-form';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { type BasketValues, basketPriceText } from '../common/basket-choice';
import { numberItem } from '../common/basket-orders';
import { BasketPreview, isAtAnyPrice } from '../common/basket-preview';
import {
  type BasketLine,
  basketLines,
  basketRequest,
  checkedIn,
  ownPurchases,
  sendLines,
} from '../common/basket-request';
import { soldForCash } from '../common/cash-rebalancing';
import { askAboutSales } from './ask-about-sales';

// What the forms for baskets stand on besides.

const { minstr } = orderRulesRegistry;
const entry = Config.pageConf.stockDoMinstrOrder;
const FILTER = 'instrPreviewFilterCondition';

/** What a basket or a fund consists of, as the firm has it now. */
export async function membersOf(
  kind: TemplateKind,
  code: Pick<CodeTemplate, 'market' | 'stkcode'> & { data?: object },
): Promise<TradeRow[]> {
  if (kind === 'etf') return tradeRequestService.queryETFDetail(code);
  const { errcode, errmsg, data } = await ask(PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE, { indexid: code.stkcode });
  // A failed request throws instead of giving no rows, so it cannot be taken for a basket without
  // members.
  if (errcode) throw new Error(`篮子成分加载失败：${errmsg}`);
  return data;
}

/**
 * Each call makes a separate preview, but all of them keep their filter under the same storage
 * key.
 */
const create = () =>
  new BasketPreview({
    ...{ clock: systemClock, cache: tradeCacheStore, rules: minstr, membersOf },
    onDay,
    loadQuotes: (stocks) => tradeRequestService.queryQuote(stocks),
    watchQuote: followOrAsk,
    filter: {
      get() {
        const stored = host.privateStorage.getItem(FILTER);
        // Anything stored that is not a record, or nothing at all, counts as no filter.
        return isRecord(stored) ? stored : {};
      },
      set: (filter) => host.privateStorage.setItem(FILTER, filter),
    },
  });

export const previews = { minstr_trade: create(), minstr_margin: create() };

/** From the form's button to the firm: as the preview stands when it is pressed. */
function sendBasket(preview: BasketPreview): SendOrder {
  // The rows that the form passes are not used: the lines come from what the preview recorded.
  // That record must exist by now, as the next line reads it without a check.
  return async (_rows, about) => {
    const { values, subject, chosen: shares, ownPrices } = preview.pressed!;
    const lines = basketLines(minstr, shares, values);
    // This has to come before the question below. The day is noted here, and an answer given after
    // it has changed leads to a refusal; noted after the await, the new day would pass as the day
    // of the order.
    const today = onThisDay(orderHost);
    // A “no” ends the order before anything is sent. The lines come back with the reason 已取消, and
    // the preview is not settled.
    if (!(await askAboutSales(soldForCash(values, shares)))) return keep(lines, '已取消');
    // Shared by the callbacks below: checkCompliance fills it, trace and requestOf read it. They
    // rely on the check having run before them; until then they see an empty list.
    let risks: readonly ComplianceAnswer[] = [];
    const send = sendOrderBy({
      ...{ entry, confirm: askedIn(entry, { topInfo: topInfo(values, lines, { ...about, ownPrices }) }) },
      isSigned: (_lines, businessType) => orderHost.isSigned!(shares, businessType),
      async checkCompliance() {
        // Compliance is checked on the chosen shares, not on the lines made from them. The sender
        // is therefore given an empty list of risks, while the real answers stay in risks and are
        // matched to the lines by checkedIn and basketRequest.
        const { isCancelOrder, riskData } = await orderHost.checkCompliance(shares);
        risks = riskData;
        return { isCancelOrder, riskData: [] };
      },
      trace: (lines) => orderHost.trace(checkedIn(lines, risks)),
      requestOf: (line, wishes) => basketRequest(minstr, line as BasketLine, { values, risks }, wishes),
      send: (request) => minstr.instrOrderMulti(request),
      sendRows: sendLines,
    });
    // The form's reckon is taken out, while the rest of what it says about the order goes along.
    const sendAll = () => send({ datas: lines }, { ...about, reckon: undefined });
    const outcomes = await today(sendAll)(lines, '');
    // The preview first gets the outcomes there are now. Those that become known later are settled
    // through untilKnown under the same subject, which was read at the start, so they do not
    // depend on what the form holds by then.
    preview.settle(outcomes, subject);
    untilKnown(systemClock, outcomes, (known) => preview.settle(known, subject));
    return outcomes;
  };
}

interface Pricing {
  readonly algorithm?: AlgoSelection | undefined;
  readonly ownPrices: number;
}

/** What holds for all securities: the rows have sums of them. */
function topInfo(values: BasketValues, lines: readonly BasketLine[], { algorithm, ownPrices }: Pricing) {
  const { stock: code, opType, isSpecial } = values;
  // Without a chosen basket there is nothing to tell, and the dialog gets no block.
  if (!code) return [];
  const own = ownPurchases(lines);
  const cashType = isSpecial ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH;
  return [
    [
      { label: '标的', value: [code.name, code.stkcode].filter((text) => text && text !== '0').join(' ') },
      { label: '账户', value: `${new Set(lines.map(({ projectid }) => textOf(projectid))).size}个` },
      numberItem(values),
      // an algorithm tells its own
      ...(isAtAnyPrice(algorithm)
        ? []
        : [
            { label: '价格盘口', value: basketPriceText(values) },
            ...(ownPrices ? [{ label: '手工改价', value: `${ownPrices}笔` }] : []),
          ]),
      ...(opType === opTypeConst.MarginSale ? [{ label: '头寸', value: captionText(Dict.cashType, cashType) }] : []),
      ...(own ? [{ label: '非融资标的以自有资金买入', value: `${own}笔` }] : []),
    ],
  ];
}

/**
 * The type has to be one of the keys of previews; the cast only quiets the compiler and checks
 * nothing.
 */
export function basketHost(type: BusinessType): Partial<OrderHost> {
  return {
    send: sendBasket(previews[type as keyof typeof previews]),
    // of many securities there are several
    vaildNextFlow: (projectids) =>
      vaildNextFlow(
        projectids.map((projectid) => ({ projectid })),
        ALL_BSFLAG,
        ALL_MARKET,
      ),
  };
}
