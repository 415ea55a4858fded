/*
 * Places instructions to exercise options. The form's rows go through the shared confirmation,
 * which shows why a row can't be exercised, and then to the exercise rules. The sender and the
 * remark are exported on their own as well, so that a batch made from ticked holdings follows the
 * same rules as the form.
 */
import { LangUtil, type TradeRow } from '@ob/trade';
import { orderConfirm, type SendOrderHost } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { askedIn, doubtAbout, withoutCompliance } from '../../confirm-popups/page/send-order';
import type { SendOrder } from '../../order-entry/common/contracts';
import type { OptionRow } from '../../rules/common/stock-option';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { optionRequest } from '../common/option-requests';

const rules = orderRulesRegistry.stockOption.execute;

/** Each row is an instruction of its own. */
export const exerciseSending: Pick<SendOrderHost, 'send'> = {
  // Missing rows become an empty list. Params are spread last, so a key of the same name in them
  // wins.
  send: ({ datas, params }) => rules.doOrderForStockOptionExecute({ datas: datas ?? [], ...params }),
};

/** Why a contract can't be exercised, or not as often. */
export const exerciseRemark = (row: TradeRow): string => rules.validate({ rowData: row as OptionRow }).errorMsg;

const entry = Config.pageConf.stockOptionExecute;
const host: SendOrderHost = {
  ...{ ...withoutCompliance, ...exerciseSending, doubtAbout, entry, requestOf: optionRequest },
  confirm: askedIn(entry, { title: LangUtil.Lang('行权确认'), remarkOf: exerciseRemark }),
};

/** From the form's rows to the firm. */
export const sendExercise: SendOrder = (request, about) => orderConfirm(host, request, about);
