import { confirm } from '../../../ui/page/kit/confirm';
import { toast } from '../../../ui/page/kit/toast';
import type { Session } from '../session';

/** Tells the user after the login what could not be loaded, and loads it again as often as they wish. */
export function offerToLoadAgain({ info, backend: { messages } }: Session): void {
  const { cache } = info;
  messages.on(messages.event.loginFinish, async () => {
    for (let { failed } = cache.loadingList; failed.length; { failed } = cache.loadingList) {
      const names = failed.join('、');
      const message = `${names}加载失败，请重试，若重试多次无效，请重启终端`;
      if (!(await confirm({ message, confirmText: '重试', cancelText: '取消' }))) return;
      toast({ content: `${names}重试中` });
      await cache.loadAgain();
      if (!cache.loadingList.failed.length) toast({ type: 'success', content: `${names}加载成功` });
    }
  });
}
