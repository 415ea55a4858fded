import { host, MsgRemindService, User } from '@ob/renderer';
import { isRecord, type TradeRow, textOf } from '@ob/trade';
import type { Reminding } from '../common/msg-popup-manager';

const KEY = 'MsgRemind';
const settings = () => host.configs.getInstance(`SysSettingStore_${User.PB_USERINFO.uid}`);

const messages = new MsgRemindService();

/** How he wants to hear of a type of messages. */
export function remindingOf(type: string): Reminding | undefined {
  const own = Object(messages.loadMsgRemind())[type] as unknown;
  return isRecord(own) ? { ispopup: own['ispopup'] === true, sound: textOf(own['sound']) } : undefined;
}

/** What the user has read of today's tips, and how he wants to see them. Each user has his own. */
export const remind = {
  get(): Readonly<TradeRow> {
    const stored = settings().get(KEY);
    return isRecord(stored) ? stored : {};
  },
  set(value: object): void {
    settings().set(KEY, value, true);
  },
};
