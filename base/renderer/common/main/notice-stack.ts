import { isRecord, textOf } from '../../../core/common/trade/row';
import type { Notification } from '../../../host/common/settings/msg-center';

export const noticeHeight = 56;
/** After this many milliseconds a piece of information goes by itself. */
export const infoTime = 5000;

export interface Notice {
  text: string;
  /** Its look: the payload's type. */
  type: string;
  icon: 'mail' | 'bell';
  /** The security that a click opens. */
  stock?: { market: unknown; code: unknown; name: unknown };
  /** From the bottom, in pixels: the newest is the uppermost. */
  bottom: number;
  messageId: string;
}

export function stackNotices(messages: readonly Notification[]): Notice[] {
  return messages.map(({ payload, messageId }, index) => {
    const place = { messageId, bottom: index * noticeHeight };
    if (!isRecord(payload)) return { ...place, text: textOf(payload), type: '', icon: 'mail' };
    const { title, type, market, code, stockName: name } = payload;
    const notice = { ...place, text: textOf(title), type: textOf(type) };
    return type === 'quoteStock'
      ? { ...notice, icon: 'bell', stock: { market, code, name } }
      : { ...notice, icon: 'mail' };
  });
}
