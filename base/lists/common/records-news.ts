import type { RecordsState } from '../../backend/common/connector-sub';
import type { Disposable } from '../../core/common/lifecycle';

/** Why what a list shows of the day's records may be old, or only a part. Empty when it is all there. */
export const recordsNotes: Readonly<Record<RecordsState, string>> = {
  loading: '今日记录加载中，列表尚不完整',
  complete: '',
  behind: '与交易站点的连接中断或延迟，列表可能不是最新',
  ended: '登录已失效，列表不再更新，请重新登录',
  failed: '今日记录未能全部加载，列表可能不完整',
};

/** The same, for lists of records that others write. */
export interface RecordsNews {
  readonly note: string;
  onChange(listener: () => void): Disposable;
}
