/*
 * Takes an option order from the form to the firm. It asks about prices that may interrupt the
 * trade, picks the setting for splitting, runs the shared confirmation and sending, and then
 * remembers the contract as a recent one. The day is fixed before the first question. The price
 * check, the sender and the remark also serve the actions on holdings.
 */
import { optionTopInfo, type RowOutcome, type TradeRow, textOf } from '@ob/trade';
import { confirm, tellOutcomes } from '@ob/ui';
import { accountNames } from '../../confirm-popups/common/row-values';
import { keep, onThisDay, orderConfirm, type SendOrderHost } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { askedIn, doubtAbout, withoutCompliance } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { SendOrder } from '../../order-entry/common/contracts';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import type { OptionRow } from '../../rules/common/stock-option';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { hasOwnPrice, interruptionRisk, optionRequest } from '../common/option-requests';
import { inPieces, withAccounts } from '../common/split-orders';
import { focusItemOf, optionDesk, splitRunner } from './option-desk';

const rules = orderRulesRegistry.stockOption.trade;
const entry = Config.pageConf.stockOptionDoOrder;

/** Asks where prices may interrupt the trade in a contract. */
export async function OptionPriceRiskCheck(
  rows: readonly TradeRow[],
): Promise<{ isContinue: boolean; isFusing: boolean }> {
  const quoteOf = ({ market, stkcode }: TradeRow) =>
    tradeCacheStore.quote(textOf(market), textOf(stkcode)) as TradeRow | undefined;
  // A set, so two rows with the same risk are told of once. Rows without a risk drop out, and if
  // none is left nobody is asked.
  const risks = new Set(rows.map((row) => interruptionRisk(row['price'], quoteOf(row))).filter(Boolean));
  if (!risks.size) return { isContinue: true, isFusing: false };
  const message = `${[...risks].join('；')}，是否继续？`;
  const isContinue = await confirm({ title: '价格风险提示', message, comesByItself: true });
  // isFusing says that there was a risk, also when the user declines. Callers have to look at
  // isContinue before they order.
  return { isContinue, isFusing: true };
}

/** One request a row. */
export const optionSending: Pick<SendOrderHost, 'send'> = {
  // The rules answer with a list. A request holds one row, so its first entry is the whole result.
  send: ({ datas, params }) => rules.doOrderForStockOptionTrade({ datas: datas ?? [], ...params })[0]!,
};

/** What one account lacks for its row. */
export const remarkOf = (row: TradeRow): string => rules.validate.instrData({ rowData: row as OptionRow }).errorMsg;

/** From the form's rows to the firm. */
export const sendOptionOrder: SendOrder = async (request, about) => {
  const { datas = [] } = request;
  // Has to come before the price question: it is used only after the answer, and by then the day
  // may have changed.
  const today = onThisDay(withoutCompliance);
  const { isContinue, isFusing } = await OptionPriceRiskCheck(datas.filter(hasOwnPrice));
  if (!isContinue) return keep(datas, '已取消');
  // The first row speaks for all: its price mode and quantity choose the split setting, and its
  // contract becomes the recent one. The default lets a request without rows pass.
  const [first = {}] = datas;
  const setting = optionDesk().split.activeFor(textOf(first['pricemode']), first['qty']);
  const topInfo = optionTopInfo(tradeCacheStore, { ...first, splitOrderSetting: setting });
  // Made anew for each order, since the split setting and isFusing belong to this one. Without a
  // setting nothing is spread for sendRows; with one, the pieces go out through the shared runner.
  const host: SendOrderHost = {
    ...{
      ...withoutCompliance,
      ...optionSending,
      doubtAbout,
      entry,
      ...(setting && { sendRows: inPieces(splitRunner, setting, tellPieces) }),
    },
    requestOf: (row, wishes) => optionRequest(row, wishes, isFusing),
    confirm: askedIn(entry, { remarkOf, topInfo }),
  };
  const outcomes = await today(() => orderConfirm(host, request, about))(datas, '');
  // If every row was kept back, or there were none, this is false and nothing is remembered. The
  // same goes for a contract that the store doesn't find.
  const contract = outcomes.some(({ state }) => state !== 'kept') && rulesContract(first);
  if (contract) optionDesk().recent.add(focusItemOf(contract));
  return outcomes;
};

/**
 * Names the account behind a row in the report on pieces: the names that are there, joined by a
 * slash.
 */
const accountOf = ({ projectid }: TradeRow) =>
  Object.values(accountNames(tradeCacheStore, projectid)).filter(Boolean).join('/');

const tellPieces = (outcomes: readonly RowOutcome[]) =>
  void tellOutcomes('期权拆单', withAccounts(outcomes, accountOf));

function rulesContract({ market, stkcode }: TradeRow) {
  return tradeCacheStore.getStockOption(textOf(market), textOf(stkcode)) as ChosenSecurity | undefined;
}
