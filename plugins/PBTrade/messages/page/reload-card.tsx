/*
 * Keeps one card in the reminder strip in step with the state of the data reloader. Each change
 * reads the reloader afresh and shows the card for that state, or closes it once the data is
 * complete.
 */
import { type ReminderCard, reminderStrip } from '@ob/renderer';
import type { Disposable } from '@ob/trade';
import { Button, ProgressBar } from '@ob/ui';
import { pidDataReloader } from '../../data/page/trade-data';

const CARD = 'reload';

/** Accounts lack records: the user reads which, and loads them when he has time for it. */
export function offerMissingRecords(): Disposable {
  return pidDataReloader.onChange(() => {
    const { state, progress, hasFailed, projects } = pidDataReloader;
    if (state === 'complete') return reminderStrip.close(CARD);
    const failure = hasFailed
      ? '数据重载失败， 请重试！'
      : '系统监测到您的交易终端数据存在缺失，请点击重载按钮进行同步';
    // All three are built on each change, and the state picks one below. Typed by the states that
    // are left after 'complete', so a new state doesn't compile without its card. Progress is a
    // fraction: 0.4 is drawn as 40.
    const cards: Record<typeof state, Omit<ReminderCard, 'id'>> = {
      missing: {
        ...{ icon: 'reload', rank: 3, title: '数据缺失' },
        text: `${failure} 资产单元 ${projects.join('、')}`,
        action: (
          <Button size="s" kind="main" onClick={() => pidDataReloader.reloadMsgData()}>
            立即重载
          </Button>
        ),
        // the title bar's button loads them, too
        onClose() {},
      },
      loading: {
        ...{ icon: 'reload', rank: 3, title: '数据重载中' },
        action: <ProgressBar progress={progress * 100} label="重载进度" />,
      },
      done: { icon: 'success', title: '数据重载完成', text: `${pidDataReloader.secondsLeft}s 后消失` },
    };
    reminderStrip.show({ id: CARD, ...cards[state] });
  });
}
