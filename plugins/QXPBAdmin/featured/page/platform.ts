import { api, sendChangeTo } from '@ob/renderer';
import { PB_LBM, TIMED_OUT, type TradeRow } from '@ob/trade';
import { type PlatformAnswer, platformAnswer } from '../common/featured-products';

const requestOf = (interface_id: number, params: TradeRow) => ({
  ...{ system_id: PB_LBM.FEATURE_PRODUCT_SYSTEM, interface_id, method: 'POST', params },
});

/** Asks the service platform. */
export const askPlatform = async (interface_id: number, body: TradeRow = {}): Promise<PlatformAnswer> =>
  platformAnswer(await api.callConnectorAsync(requestOf(interface_id, body)));

/** Has it change something. After a silence the same thing isn't sent again unasked. */
export const changePlatform = (interface_id: number, body: TradeRow) =>
  sendChangeTo(requestOf(interface_id, body), (answer) => withCode(platformAnswer(answer)));

const withCode = (answer: PlatformAnswer) => ({
  ...answer,
  errcode: answer.isUnknown ? TIMED_OUT : Number(Boolean(answer.fault)),
});
