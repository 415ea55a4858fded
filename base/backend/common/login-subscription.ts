import { type Clock, sleep } from '../../core/common/clock';
import { type Answer, getDatasetValue, hasDataSet, toDataset } from '../../core/common/dataset';
import { processLog } from '../../core/common/process-log';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import type { Api } from './api';
import type { MsgManager } from './msg-manager';

export interface SubscriptionHost {
  readonly clock: Clock;
  readonly api: Pick<Api, 'callLBMAsync'>;
  readonly messages: Pick<MsgManager, 'bindPidCounts' | 'bindFixUserFilter'>;
  showMessage(title: string, text: string): void;
}

export interface SubscriptionModes {
  /** As in `getMiniMode`. */
  miniMode: 0 | 1;
  lightMode: 0 | 1;
}

const TRIES = 3;
const PAUSE = 5000;

/**
 * Asks the firm for the day's records of all projects; what changes in them is pushed from then on. Without them the
 * lists look empty, not broken, so a user who does not get them is told.
 */
export async function subscribe(host: SubscriptionHost, modes: SubscriptionModes): Promise<void> {
  const params = { reportsno: toDataset(['projectid'], []), ...modes };
  for (let tries = 1; tries <= TRIES; tries++) {
    processLog.info('[login] [subLoadInfo] 重载流水', tries);
    const answer = await host.api.callLBMAsync(PB_LBM.LOAD_INFO_SUB, params, { formatData: false });
    if (!answer.errcode) return bind(host.messages, answer.jdata);
    processLog.error('[login] [subLoadInfo] the records of the day do not come', answer.errcode, answer.errmsg);
    if (tries < TRIES) await sleep(host.clock, PAUSE);
  }
  host.showMessage('提示', '当日指令、委托、成交等流水加载失败，列表数据可能不完整。请重新启动终端并登录。');
}

function bind(messages: SubscriptionHost['messages'], answer: Answer | null): void {
  const [row] = hasDataSet(answer, 1) ? getDatasetValue(answer, 1) : [];
  if (!row) return;
  messages.bindPidCounts({ pidcounts: row['pidCounts'] });
  messages.bindFixUserFilter(row['fixuserfilter']);
}
