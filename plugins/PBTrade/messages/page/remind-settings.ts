import { host, User } from '@ob/renderer';
import { isRecord, type TradeRow } from '@ob/trade';

const KEY = 'MsgRemind';
const settings = () => host.configs.getInstance(`SysSettingStore_${User.PB_USERINFO.uid}`);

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
