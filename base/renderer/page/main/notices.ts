import { isRecord, textOf } from '../../../core/common/trade/row';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import type { Notification } from '../../../host/common/settings/msg-center';
import type { Host } from '../../../host/page/host';
import { type ReminderCard, reminderStrip } from './reminder-strip';

/** After this many milliseconds a piece of information goes by itself. */
const INFO_TIME = 5000;
const urgent = new Set(['risk', 'error']);

/** What comes to the message centre is told in the title bar, until it is closed. */
export function tellNotices({ msgCenter }: Pick<Host, 'msgCenter'>): void {
  msgCenter.onNotify((message) => {
    AppDispatcher.handleViewAction({ type: 'UPDATE_UNREAD' });
    reminderStrip.show(cardOf(message));
  });
}

function cardOf({ payload, messageId: id }: Notification): ReminderCard {
  const told = isRecord(payload) ? payload : { title: payload };
  const { title, type, market, code, stockName: name } = told as Readonly<Record<string, unknown>>;
  const card: ReminderCard = {
    ...{ id, icon: 'mail', title: textOf(title), onClose() {} },
    ...(type === 'info' && { stays: INFO_TIME }),
    ...(urgent.has(textOf(type)) && { rank: 3 }),
  };
  if (type !== 'quoteStock') return card;
  const onOpen = () =>
    AppDispatcher.handlePluginAction({ type: 'StockQuote:OPEN_STOCK_DETAIL_LAYER', market, code, name });
  return { ...card, icon: 'bell', onOpen };
}
