import { processLog } from '../../core/common/process-log';
import type { TradeCache } from '../../core/common/trade/cache';
import type { TradeRow } from '../../core/common/trade/row';
import { Dict } from '../../core/common/vocabulary/captions';
import { PB_LBM, PB_MSG } from '../../core/common/vocabulary/function-ids';
import { type LbmResult, TIMED_OUT } from './calls';
import { newMessageId } from './envelope';
import type { MsgManager } from './msg-manager';

// What the notice centre says once an instruction or a batch was answered. The trading plugin has fuller notices of its
// own (see notice-messages in core).

const { NOTICE_SUB_TYPE: subType } = PB_MSG;

const placed = new Set<number>([
  PB_LBM.INSTR_ORDER_MULTI,
  PB_LBM.HEDGE_INSTR_ORDER,
  PB_LBM.INSTR_SUBMIT,
  PB_LBM.INSTR_MU_NODE_SUBMIT,
  PB_LBM.INSTR_SUBMIT_ERROR,
  PB_LBM.DIRECT_ORDER,
  PB_LBM.REVERSEREPO_ORDER,
]);

const batches = new Set<number>([
  PB_LBM.BATCH_INSTR_DISPATCH,
  PB_LBM.BATCH_INSTR_REJECT_DISPATCH,
  PB_LBM.BATCH_ORDER,
  PB_LBM.BATCH_INSTR_REJECT_APPROVE,
  PB_LBM.BATCH_ADDITIONAL_ORDER,
  PB_LBM.BATCH_INSTR_CANCEL,
  PB_LBM.AUTO_ADD_ORDER_STOP,
]);

/** These have notices of their own elsewhere. */
const silent = new Set<number>([PB_LBM.RISK_CHECK, PB_LBM.BATCH_CREATE_INDEX_INFO, PB_LBM.SCHEME_MANAGER_FUNC]);

export class ResultNotices {
  constructor(
    private readonly messages: Pick<MsgManager, 'sendNotice'>,
    private readonly cache: Pick<TradeCache, 'asset'>,
  ) {}

  /** `rows` are the records that were sent. What the first one says itself stands above what is said here. */
  sendMsgToNotice(rows: readonly TradeRow[], result: Pick<LbmResult, 'funcid' | 'errcode' | 'errmsg'>): void {
    const funcid = Number(result.funcid);
    const [first = {}] = rows;
    const hasFailed = result.errcode !== 0;
    if (placed.has(funcid)) {
      const notice: TradeRow = {
        kid: newMessageId(),
        title: titleOf(result.errcode),
        remark: result.errmsg,
      };
      if (!hasFailed) notice['fundid'] = this.cache.asset(first['projectid'])?.fundid;
      this.sendNotice('instr', subType.INSTR, { ...notice, ...first });
    } else if (batches.has(funcid)) {
      const title = Dict.notice_sub_type[subType.ERROR];
      const notice = { title, remark: result.errmsg, NOTICESUBTYPE: subType.ERROR };
      if (hasFailed) this.sendNotice('instr', subType.ERROR, { ...notice, ...first });
    } else if (!silent.has(funcid)) {
      processLog.info(`功能号${funcid}未定义消息模板`);
    }
  }

  sendNotice(kind: string, msubtype: string, notice: TradeRow): void {
    this.messages.sendNotice(kind, msubtype, notice);
  }
}

/** Who reads of a failure places the instruction again, which must not happen to one that may have been executed. */
function titleOf(errcode: number): string {
  if (errcode === TIMED_OUT) return '指令执行结果未知';
  return errcode === 0 ? '指令执行成功' : '指令执行失败';
}
