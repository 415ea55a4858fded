import {
  ANSWER_LIMIT,
  bsFlagConst,
  businessProps,
  type Clock,
  type Doubt,
  PBDicts as F,
  isInstrFinalState,
  match_type_const,
  numberOf,
  opTypeConst,
  outcomeIn,
  processLog,
  type RowOutcome,
  raceTimeout,
  summarizeValidation,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import type { RowTerms } from '../../confirm-popups/common/confirmation';
import { doubtOfOrders } from '../../confirm-popups/common/send-order';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';
import { type FixedIncomeRules, releaseTermsMissing } from '../../rules/common/fixed-income';

// Trades on Shenzhen's platform for fixed income that both sides have agreed on can be released again, if both want that.

const { XQBJYJCSB, XQSJYJCSB } = bsFlagConst;
const releases = new Set<string>([XQBJYJCSB, XQSJYJCSB]);

/** The instruction itself releases a trade. */
export function isSZFixedIncomeTradeCancel(instr: TradeRow): boolean {
  return releases.has(textOf(instr[F.FN_BSFLAG]));
}

/** What the exchange wants to know of a release: the number that the other side has too, and why. */
export class ReleaseTerms implements RowTerms {
  tradeCancelNo = '';
  tradeCancelReason = '';
  readonly refusal = '';

  constructor() {
    makeObservable(this, { tradeCancelNo: observableRef, tradeCancelReason: observableRef, set: action });
  }

  /** What is missing the other side may want to have. */
  get tips(): string {
    const { tradeCancelNo, tradeCancelReason } = this;
    return summarizeValidation(releaseTermsMissing({ tradeCancelNo, tradeCancelReason })).errorMsg;
  }

  set(change: Partial<Pick<ReleaseTerms, 'tradeCancelNo' | 'tradeCancelReason'>>): void {
    Object.assign(this, change);
  }

  applied(row: TradeRow): TradeRow {
    const { tradeCancelNo, tradeCancelReason } = this;
    return { ...row, tradeCancelNo, tradeCancelReason };
  }

  get choice(): string {
    return `${this.tradeCancelNo} ${this.tradeCancelReason}`;
  }

  agreed(): void {}
}

/** The declaration that releases the trade of an instruction. */
export function releaseOrderOf(instr: TradeRow, matches: readonly TradeRow[]): TradeRow {
  const isBuy = businessProps[textOf(instr[F.FN_BSFLAG])]?.opType === opTypeConst.Buy;
  return {
    ...instr,
    bsFlag: isBuy ? XQBJYJCSB : XQSJYJCSB,
    business_id: matches[0]?.[F.FN_BUSINESS_ID],
    price: numberOf(instr[F.FN_INSTRPRICE]),
    num: numberOf(instr[F.FN_INSTRQTY]),
    investstrategy: instr[F.FN_INVESTSTRATEGY],
  };
}

type Records = Pick<TradeCacheStore, 'getInstr' | 'getMatchByInstrkid' | 'untold'>;

const { tradeWillCancel, tradeCancelConfirm, tradeCancelDone } = match_type_const;
const leaving = new Set<string>([tradeWillCancel, tradeCancelConfirm, tradeCancelDone]);
const lineOf = (row: TradeRow) =>
  [F.FN_PROJECTID, F.FN_MARKET, F.FN_STKCODE, F.FN_BSFLAG, F.FN_INSTRQTY].map((name) => textOf(row[name])).join();

/** That trades may be on their way back already: whoever releases one twice may give back what he never got. */
export function releaseDoubt(cache: Records, rows: readonly TradeRow[]): Doubt<TradeRow> {
  const orderOf = (row: TradeRow): TradeRow => {
    const { bsFlag, ...order } = releaseOrderOf(row, cache.getMatchByInstrkid(row[F.FN_KID]));
    return { ...order, [F.FN_BSFLAG]: bsFlag };
  };
  const releasedIn = (some: readonly TradeRow[]) => {
    // nobody has answered it yet, or ordered it
    const open = [...cache.getInstr().values()].filter(
      (row) => isSZFixedIncomeTradeCancel(row) && !isInstrFinalState(row),
    );
    const lines = new Set(open.map(lineOf));
    return some.filter(
      (row) =>
        lines.has(lineOf(orderOf(row))) ||
        cache.getMatchByInstrkid(row[F.FN_KID]).some((match) => leaving.has(textOf(match[F.FN_MATCHTYPE]))),
    );
  };
  const before = releasedIn(rows);
  const known = new Set(before.map((row) => row[F.FN_KID]));
  // trades don't show yet what has just gone out
  const unknown = doubtOfOrders(cache.untold, rows.map(orderOf), true);
  const told = before.length ? `${before.length}笔成交已申报解除，可能重复，请先核对` : '';
  return {
    text: [told, unknown.text].filter(Boolean).join('；'),
    cameSince(chosen) {
      const orders = chosen.map(orderOf);
      const came = new Set(unknown.cameSince(orders).map((order) => chosen[orders.indexOf(order)]));
      const others = new Set(releasedIn(chosen).filter((row) => !known.has(row[F.FN_KID])));
      return chosen.filter((row) => came.has(row) || others.has(row));
    },
  };
}

interface ReleaseHost {
  readonly clock: Clock;
  readonly cache: Pick<Records, 'getMatchByInstrkid'>;
  readonly rules: Pick<FixedIncomeRules, 'validateTradeCancel' | 'instrOrder'>;
}

export const LATE = '证券交易信息查询超时';

/** What has to be asked first may not come in time: then nothing goes out, later neither. */
export async function releaseAll(host: ReleaseHost, chosen: readonly TradeRow[]): Promise<readonly RowOutcome[]> {
  const checking = host.rules.validateTradeCancel([...chosen], true);
  const checked = await raceTimeout(checking, ANSWER_LIMIT, undefined, host.clock);
  if (checked) return Promise.all(checked.map((row) => release(host, row)));
  return chosen.map((row) => ({ row, state: 'refused', reason: LATE, isUnsent: true }));
}

async function release({ cache, rules }: ReleaseHost, row: TradeRow): Promise<RowOutcome> {
  if (row['shouldDoOrder'] === false) return { row, state: 'kept', reason: textOf(row[F.FN_REMARK]) };
  try {
    const [answer] = await rules.instrOrder(releaseOrderOf(row, cache.getMatchByInstrkid(row[F.FN_KID])), true);
    return outcomeIn(row, answer);
  } catch (error) {
    processLog.error('[releaseAll] it is unknown whether this went out', row, error);
    return outcomeIn(row, undefined);
  }
}
