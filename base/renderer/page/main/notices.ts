import type { ConfigMirror } from '../../../../shared/common/mirror';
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

const UNSAVED = 'settings-unsaved';

/**
 * What was changed holds until the program ends: who has turned something automatic off would find it on again, and read
 * nothing of it. He is told once, until the disk takes it.
 */
export function tellUnsavedSettings({ onKept }: Pick<ConfigMirror, 'onKept'>): void {
  let isTold = false;
  onKept((isKept) => {
    if (isKept !== isTold) return;
    isTold = !isKept;
    if (isKept) return reminderStrip.close(UNSAVED);
    const text = '重新启动后可能丢失，请检查磁盘空间';
    reminderStrip.show({ id: UNSAVED, icon: 'warning', title: '设置未能保存', text, rank: 4, onClose() {} });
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
