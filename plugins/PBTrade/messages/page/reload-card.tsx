import { Button, ProgressBar } from '@ob/ui';
import { pidDataReloader } from '../../data/page/trade-data';
import { corner } from './corner';

const CARD = 'reload';

/** Accounts lack records: the user reads which, and loads them when he has time for it. */
export function offerMissingRecords(): ReturnType<typeof pidDataReloader.onChange> {
  return pidDataReloader.onChange(() => {
    const { state, progress, hasFailed, projects } = pidDataReloader;
    if (state === 'complete') return corner.close(CARD);
    corner.show({
      ...{ id: CARD, icon: state === 'done' ? 'success' : 'reload', isUrgent: state === 'missing' },
      title: state === 'done' ? '数据重载完成' : state === 'loading' ? '数据重载中' : '数据缺失',
      content:
        state === 'loading' ? (
          <ProgressBar progress={progress * 100} label="重载进度" />
        ) : (
          state === 'missing' && (
            <>
              <p>
                {hasFailed ? '数据重载失败， 请重试！' : '系统监测到您的交易终端数据存在缺失，请点击重载按钮进行同步'}
              </p>
              <p className="weak" title={projects.join('、')}>
                资产单元 {projects.slice(0, 5).join('、')}
                {projects.length > 5 && ` 等 ${projects.length} 个`}
              </p>
              <div className="do">
                <Button size="s" onClick={() => pidDataReloader.reloadMsgData()}>
                  立即重载
                </Button>
              </div>
            </>
          )
        ),
    });
  });
}
