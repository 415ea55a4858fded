import { api } from '@ob/renderer';
import { ANSWER_LIMIT, type Ask, toldOf } from '@ob/trade';

/** Sends once, whatever becomes of the line. */
export const change: Ask = async (funcid, params = {}) =>
  toldOf(await api.callLBMAsync(funcid, params, { timeout: ANSWER_LIMIT }));
