/*
 * Lists the export tasks of a session and creates new ones, both through the firm's exportTasks,
 * and tells each outcome as a platform reply with one fixed code.
 */
import { isRecord, type TradeRow } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { fromPlatform, type Handlers, type Reply } from '../calls';

const told = (errorMsg: string, data: unknown = []): Reply => fromPlatform(errorMsg, data, '280340901');

/** The system that exports what is too much for a terminal to ask for. */
export const exportHandlers: Handlers = {
  [PB_LBM.OBOP_QUERY_EXPORT_RECORD]: ({ session }, { exportTasks }) => told('', exportTasks.of(session)),

  [PB_LBM.OBOP_CREATE_EXPORT_TASK]({ params, session }, { exportTasks }) {
    const { export_list: tasks }: TradeRow = Object(params['body']);
    if (!Array.isArray(tasks) || !tasks.length) return told('export_list不能为空');
    // All tasks are tried before the first error text is picked, so a refused task does not hold
    // back those after it.
    return told(tasks.map((task) => exportTasks.create(session, isRecord(task) ? task : {})).find(Boolean) ?? '');
  },
};
