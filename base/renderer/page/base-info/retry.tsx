import { OTC_FUNDS_FILE } from '../../../backend/common/base-info/files';
import { processLog } from '../../../core/common/process-log';
import { marketType } from '../../../core/common/vocabulary/codes';
import { MessageApi } from '../../../ui/page/messages/message-api';
import { Popup } from '../../../ui/page/popup/popup';
import { CacheStore } from '../market';
import { mainRestart } from '../restart';

// Screens that can't do without some base information wait for it before they open.

const RETRIES = 3;
const waiting = new Map<string, Promise<void>>();

/** What the logins of some firms leave out. Once it is there, asking for it does nothing. */
export const securityLoads = {
  bonds: () => CacheStore.queryBondInfoAllFromServer(),
  futures: () => CacheStore.queryFuturesInfoAll(),
  options: () => CacheStore.queryStockOptionAllFromServer(),
  funds: () => {
    const file = CacheStore.data.baseInfoCDNConfig[OTC_FUNDS_FILE];
    return CacheStore.queryStockInfoAllFromServer({ ...file, markets: [marketType.CW] });
  },
};

export const checkBondInfo = () => untilLoaded('债券信息', securityLoads.bonds);
export const checkFutureInfo = () => untilLoaded('期货信息', securityLoads.futures);
export const checkStockOption = () => untilLoaded('期权信息', securityLoads.options);
export const checkCWStockInfo = () => untilLoaded('场外基金证券信息', securityLoads.funds);

/**
 * Resolves when it is loaded. After several tries in vain the user decides when to try again. Screens that wait for the
 * same share the tries, and the question.
 */
export function untilLoaded(label: string, load: () => Promise<unknown>): Promise<void> {
  const known = waiting.get(label);
  if (known) return known;
  const loading = tryToLoad(label, load).finally(() => waiting.delete(label));
  waiting.set(label, loading);
  return loading;
}

async function tryToLoad(label: string, load: () => Promise<unknown>): Promise<void> {
  const attempt = () =>
    load().then(Boolean, (error) => {
      processLog.error(`[${label}] 加载异常`, error);
      return false;
    });
  for (let tries = 0; tries <= RETRIES; tries++) if (await attempt()) return;
  await new Promise<void>((resolve) => {
    const popup = Popup.show({
      title: '提示',
      className: 'popup-confirm Standard info',
      content: `${label}加载失败，请重试，若重试多次无效，请重启终端`,
      ...{ closable: false, draggable: false, force: true, comesByItself: true },
      buttons,
      async onBtnClick(press) {
        if (press === 1) return mainRestart();
        popup.setButton([{ label: '重试中', disabled: true }, buttons[1]]);
        const isLoaded = await attempt();
        if (isLoaded) resolve();
        else {
          MessageApi.show({ type: 'error', content: `${label}加载失败`, duration: 3000 });
          popup.setButton(buttons);
        }
        return isLoaded;
      },
    });
  });
}

const buttons = ['重试', '重启终端'] as const;
