import {
  ApproveResult,
  byProject,
  PBDicts as F,
  filterSaleStkHold,
  isAwaitApprover,
  numberOf,
  type RowOutcome,
  sendEach,
  sendGroups,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { canApprove, canCancel, canChase, canStopChase, select } from './instr-actions';
import { OrderRulesBase } from './order-rules-base';
import { holdingsToTarget } from './under-way';

interface Selected {
  datas?: readonly TradeRow[];
}

interface Approval extends Selected {
  opType: ApproveResult;
  remark?: string;
  again?: ReadonlySet<unknown>;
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
    return { filterData: select(datas, canApprove(this.host.userId(), this.host.posts())) };
  }

  filterStopAddOrderData({ datas }: Selected): Filtered {
    return { filterData: select(datas, canStopChase) };
  }

  filterSaleStkHold({ datas }: Selected): Filtered {
    return { filterData: filterSaleStkHold(datas ?? []) };
  }

  fitlerMakeToTargetHold({ datas }: Selected): Filtered {
    const { cache } = this.host;
    return { filterData: holdingsToTarget(cache, datas) };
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
   * Passes, carries out or refuses what waits for the user. What is carried out is ordered at the row's price, and for
   * `PART_EXEC` in the row's quantity. `again`: keys of those of which the user
   * knows that they may have been sent before.
   */
  approveOrder({ datas = [], opType, remark = '', again }: Approval): Promise<RowOutcome[]> {
    const { adapter } = this.host;
    if (opType === ApproveResult.REJECT) {
      return adapter.cancelOrderAdapter(datas.map((row) => ({ ...row, [F.FN_REMARK]: remark })));
    }
    const isPart = opType === ApproveResult.PART_EXEC;
    return adapter.orderAdapter(
      datas.map((row) => this.executed(row, isPart)),
      undefined,
      again,
    );
  }

  private executed(row: TradeRow, isPart: boolean): TradeRow {
    const record = this.host.cache.getInstr().get(textOf(row[F.FN_KID])) ?? row;
    const left = sub(numberOf(record[F.FN_INSTRQTY]), numberOf(record[F.FN_ORDERQTY]) || 0);
    const asked = numberOf(row[F.FN_INSTRQTY]);
    return {
      ...row,
      // the firm tells orders of approvers from those of dealers
      ...(isAwaitApprover(record, this.host.userId()) && { busi_source: 1 }),
      [F.FN_EX_EXEC_ORDERPRICE]: row[F.FN_INSTRPRICE],
      [F.FN_EX_EXEC_ORDERQTY]: isPart ? asked : Math.min(asked, left),
    };
  }
}
