import {
  ApproveResult,
  PBDicts as F,
  filterSaleStkHold,
  fitlerMakeToTargetHold,
  numberOf,
  PB_LBM,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { byProject, type RowOutcome, type SendRows, sendEach, sendGroups } from './answers';
import {
  type ApprovalStep,
  approvalStepOf,
  canApprove,
  canCancel,
  canChase,
  canStopChase,
  select,
} from './instr-actions';
import { OrderRulesBase } from './order-rules-base';

interface Selected {
  datas?: readonly TradeRow[];
}

interface Filtered {
  filterData: TradeRow[];
}

/** Of one request to cancel. */
const MOST_ROWS = 1000;

/**
 * What is done with instructions and holdings that are there. Requests go out for one instruction at a time, and each row
 * gets its outcome.
 */
export class InstrRules extends OrderRulesBase {
  calcCancelData({ datas }: Selected): Filtered {
    return { filterData: select(datas, canCancel(this.host.userId())) };
  }

  calcAdditionalData({ datas }: Selected): Filtered {
    return { filterData: select(datas, canChase(this.host.cache, this.host.userId())) };
  }

  calcApproveData({ datas }: Selected): Filtered {
    return { filterData: select(datas, canApprove(this.host.userId())) };
  }

  filterStopAddOrderData({ datas }: Selected): Filtered {
    return { filterData: select(datas, canStopChase) };
  }

  filterSaleStkHold({ datas }: Selected): Filtered {
    return { filterData: filterSaleStkHold(datas ?? []) };
  }

  fitlerMakeToTargetHold({ datas }: Selected): Filtered {
    const { cache } = this.host;
    return { filterData: fitlerMakeToTargetHold(datas, cache.getInstr().values(), cache) };
  }

  cancelOrder({ datas = [] }: Selected): Promise<RowOutcome[]> {
    const { requests } = this.host;
    return sendEach(datas, (rows, callback) => requests.batchCancelInstr(rows, '0', callback), MOST_ROWS);
  }

  /** Orders, not instructions. */
  cancelStockOrder({ datas = [] }: Selected): Promise<RowOutcome[]> {
    const { requests } = this.host;
    return sendGroups(byProject(datas, MOST_ROWS), (rows, callback) => requests.cancelStockOrder(rows, callback));
  }

  /**
   * Lets pass, carries out or refuses what waits for the user. What is carried out is ordered at the row's price, and for
   * `PART_EXEC` in the row's quantity.
   */
  approveOrder({ datas, opType, remark = '' }: Selected & { opType: ApproveResult; remark?: string }) {
    const isRefused = opType === ApproveResult.REJECT;
    const answers = this.answersTo(isRefused);
    const rows = (datas ?? []).map((row) =>
      isRefused ? { ...row, [F.FN_REMARK]: remark } : this.executed(row, opType === ApproveResult.PART_EXEC),
    );
    return sendEach(rows, (group, callback) => {
      const step = approvalStepOf(group[0]!);
      if (step) answers[step](group, callback);
      else callback({ errcode: -1, errmsg: '该指令的操作不能在此审批' });
    });
  }

  private executed(row: TradeRow, isPart: boolean): TradeRow {
    const record = this.host.cache.getInstr().get(textOf(row[F.FN_KID])) ?? row;
    const left = sub(numberOf(record[F.FN_INSTRQTY]), numberOf(record[F.FN_ORDERQTY]) || 0);
    const asked = numberOf(row[F.FN_INSTRQTY]);
    return {
      ...row,
      [F.FN_EX_EXEC_ORDERPRICE]: row[F.FN_INSTRPRICE],
      [F.FN_EX_EXEC_ORDERQTY]: isPart ? asked : Math.min(asked, left),
    };
  }

  private answersTo(isRefused: boolean): Readonly<Record<ApprovalStep, SendRows>> {
    const { requests } = this.host;
    if (isRefused) {
      const refuse: SendRows = (rows, callback) => requests.batchSpecInstrApproveReject(rows, callback);
      return {
        dispatch: (rows, callback) => requests.batchInstrRejectDispatch(rows, callback),
        order: (rows, callback) => requests.batchInstrRejecApprove(rows, callback),
        ...{ chase: refuse, cancel: refuse, stopChase: refuse },
      };
    }
    return {
      dispatch: (rows, callback) => requests.batchInstrDispatch(rows, callback),
      order: (rows, callback) => requests.batchOrder(rows, callback),
      chase: (rows, callback) => requests.batchAdditionalOrCancel(PB_LBM.BATCH_ADDITIONAL_ORDER, rows, callback),
      cancel: (rows, callback) => requests.batchAdditionalOrCancel(PB_LBM.BATCH_INSTR_CANCEL, rows, callback),
      stopChase: (rows, callback) => requests.stopAutoAddOrder(rows, true, true, undefined, callback),
    };
  }
}
