import { confirm } from '../../../ui/page/kit/confirm';
import { toast } from '../../../ui/page/kit/toast';
import type { Session } from '../session';

/**
 * Tells the user what could not be loaded, and loads it again as often as they wish. The login does not wait for all
 * loads: it is looked at its end, and again when the last one has ended.
 */
export function offerToLoadAgain({ info, backend: { messages } }: Session): void {
  const { cache } = info;
  const declined = new Set<string>();
  const missing = () => cache.loadingList.failed.filter((name) => !declined.has(name));
  let isAsking = false;
  const offer = async () => {
    if (isAsking) return;
    isAsking = true;
    for (let failed = missing(); failed.length; failed = missing()) {
      const names = failed.join('、');
      const message = `${names}加载失败，请重试，若重试多次无效，请重启终端`;
      if (await confirm({ message, confirmText: '重试', comesByItself: true })) {
        toast({ content: `${names}重试中` });
        await cache.loadAgain();
        if (!cache.loadingList.failed.length) toast({ type: 'success', content: `${names}加载成功` });
      } else for (const name of failed) declined.add(name);
    }
    isAsking = false;
  };
  messages.on(messages.event.loginFinish, () => void offer());
  cache.onAllEnded(() => void offer());
}
