import { isRecord } from '../../../core/common/trade/row';
import type { TradeCodec } from '../../common/quote/trade-messages';
import { emptyRequests } from '../../common/quote/trade-messages';
import { codecOf } from './quote-codec';
import schema from './trade.proto?raw';

const messages = codecOf(schema);
const own = new Set(['Error', 'SessionInfo', 'AccessSessionArray']);

/** Messages of the quote client's trade servers, by the names of their types. */
export const tradeCodec: TradeCodec = {
  encode(type, record) {
    if (own.has(type)) return messages.encode(type, record);
    if (emptyRequests.has(type)) return messages.encode('Nothing', {});
    const { error, ...values } = record as { error?: object };
    return messages.encode('Open', { error, values: Object.keys(values).length ? JSON.stringify(values) : undefined });
  },
  decode(type, bytes) {
    if (own.has(type)) return messages.decode(type, bytes);
    if (emptyRequests.has(type)) return {};
    const { error, values } = messages.decode('Open', bytes);
    const fields: unknown = JSON.parse(String(values || '{}'));
    return { ...(isRecord(fields) && fields), ...(error !== undefined && { error }) };
  },
};
