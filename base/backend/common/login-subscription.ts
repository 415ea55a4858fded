import { getDatasetValue, hasDataSet, toDataset } from '../../core/common/dataset';
import { processLog } from '../../core/common/process-log';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import type { Api } from './api';
import type { MsgManager } from './msg-manager';

export interface SubscriptionModes {
  /** As in `getMiniMode`. */
  miniMode: 0 | 1;
  lightMode: 0 | 1;
}

/** Asks the firm for the day's records of all projects; what changes in them is pushed from then on. */
export async function subscribe(
  api: Pick<Api, 'callLBMAsync'>,
  messages: Pick<MsgManager, 'bindPidCounts' | 'bindFixUserFilter'>,
  modes: SubscriptionModes,
): Promise<void> {
  processLog.info('[login] [subLoadInfo] 重载流水');
  const params = { reportsno: toDataset(['projectid'], []), ...modes };
  const { errcode, errmsg, jdata } = await api.callLBMAsync(PB_LBM.LOAD_INFO_SUB, params, { formatData: false });
  if (errcode) return processLog.error('[login] [subLoadInfo] the records of the day do not come', errmsg);
  const [row] = hasDataSet(jdata, 1) ? getDatasetValue(jdata, 1) : [];
  if (!row) return;
  messages.bindPidCounts({ pidcounts: row['pidCounts'] });
  messages.bindFixUserFilter(row['fixuserfilter']);
}
