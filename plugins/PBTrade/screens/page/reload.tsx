/*
 * Loads the day's records anew and shows how far that has come. One event asks the user first and
 * then opens the progress popup, which starts the load; the other loads at once, and the popup's
 * retry button uses it. The content listens to the load's progress and to the state of the record
 * store. It closes the popup after a good end, and otherwise has it offer the buttons that fit.
 */
import { AppDispatcher, Events, host, MsgManager, recordLoads } from '@ob/renderer';
import { storeEvent } from '@ob/trade';
import { Popup, ProgressBar, StandardIcon, StandardTemplate } from '@ob/ui';
import { useEffect, useEffectEvent, useState } from 'react';
import type { RecordsState } from '../../data/common/trade-records';
import { tradeCacheStore } from '../../data/page/trade-data';

// The user has the day's records loaded again.

/** So long the good end can be read, in ms. */
const READING = 1000;
const OVER = '当前登录已失效，请退出登录后重新登录';

export interface ReloadProgressProps {
  finished(): void;
  /** The records don't come. After the end of the session none will. */
  failed(canRetry: boolean): void;
}

export function ReloadProgressContent({ finished, failed }: ReloadProgressProps) {
  const [progress, setProgress] = useState(0);
  const [state, setState] = useState<RecordsState>('loading');
  // The effect below runs once, yet through this it calls the `finished` and `failed` of the
  // latest render.
  const end = useEffectEvent((next: RecordsState) => {
    setState(next);
    if (next === 'complete') setTimeout(finished, READING);
    if (next === 'failed' || next === 'behind' || next === 'ended') failed(next !== 'ended');
  });
  useEffect(() => {
    // Comes as a fraction: 0.4 is drawn as 40. What is no number counts as 0.
    const parts = MsgManager.on(MsgManager.event.loadLoginData, (part) => setProgress(Number(part) || 0));
    const states = tradeCacheStore.on<RecordsState>(storeEvent.LoadingProgress, (next) => end(next));
    // nothing is asked for then, so nothing will be heard
    if (recordLoads?.records === 'ended') end('ended');
    return () => {
      parts.dispose();
      states.dispose();
    };
  }, []);
  // A retry has the bar back as soon as the store tells 'loading' again.
  if (state === 'loading') return <ProgressBar progress={progress * 100} label="加载进度" />;
  const isDone = state === 'complete';
  return (
    <StandardTemplate.infoWithIconTitle icon={isDone ? StandardIcon.success : StandardIcon.error}>
      {isDone ? '重载数据完成' : state === 'ended' ? OVER : '重载数据未完成，列表中的数据可能不完整，请稍后重试'}
    </StandardTemplate.infoWithIconTitle>
  );
}

function askForReload(): void {
  Popup.show({
    title: '重载',
    content: '缓存数据将进行重载同步，是否继续进行？',
    buttons: ['确认', '取消'],
    onBtnClick(press) {
      // 1 is the second button, which cancels.
      if (press !== 1) showReload();
      return true;
    },
  });
}

function showReload(): void {
  const popup = Popup.show({
    title: '加载进度',
    style: { width: 420 },
    closable: false,
    buttons: [],
    content: (
      <ReloadProgressContent
        finished={() => popup.close()}
        failed={(canRetry) => popup.setButton(canRetry ? ['重试', '关闭'] : ['关闭'])}
      />
    ),
    onBtnClick(press) {
      // After a failure the buttons are retry (0) and close (1). Once the session has ended, close
      // stands alone and is 0, so the press alone can't tell it from a retry.
      if (press === 1 || recordLoads?.records === 'ended') return true;
      // No buttons while it loads, so a retry can't be pressed twice.
      popup.setButton([]);
      AppDispatcher.handleViewAction({ type: Events.ReloadInfo });
      return false;
    },
  });
  void recordLoads?.load();
}

/** Whoever asks for it: the window's menus, other plugins. */
export function offerReload(): void {
  const listening = AppDispatcher.register(({ action: { type } }) => {
    if (type === Events.LoadInfo) askForReload();
    if (type === Events.ReloadInfo) void recordLoads?.load();
  });
  host.pluginStore.ownedBy('PBTrade').add(listening);
}
