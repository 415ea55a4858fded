import {
  byInstruction,
  type Clock,
  type Disposable,
  type Event,
  PBDicts as F,
  flowType_const,
  instr_status_const,
  inTheEnd,
  inTurn,
  isAlgoInstr,
  type RowOutcome,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ordersByItself } from '../../rules/common/instr-actions';
import type { InstrRules } from '../../rules/common/instr-rules';
import type { AskedCancels } from './asked-cancels';

// From the ticked instructions to what became of each. An automatic chase is stopped, which takes back its orders; another
// cancel for rows of the same instruction would come too much.

export type CancelRules = Pick<
  InstrRules,
  'filterStopAddOrderData' | 'calcCancelData' | 'cancelOrder' | 'stopAddOrder'
>;

export interface CancelHost {
  readonly clock: Pick<Clock, 'passed' | 'after'>;
  readonly rules: CancelRules;
  /** What is being taken back, by key; of chases that only end `stop:` and the key. */
  readonly underWay: Set<string>;
  readonly asked: Pick<AskedCancels, 'follow'>;
  /** The instruction as the firm's pushes have it now. */
  record(kid: unknown): TradeRow | undefined;
  /** An order of the instruction waits at its exchange, and nobody takes it back. */
  isResting(kid: unknown): boolean;
  /** Pushes have changed the records of these keys. */
  readonly onRecords: Event<Iterable<string>>;
  /** Answers are waited for. */
  sending(rows: readonly TradeRow[], outcomes: Promise<unknown>): void;
  /** The user wants no question. */
  isSilent(): boolean;
  /** Somebody else would get the rows now than the last time: whether the user goes on. */
  checkNextPersons(rows: readonly TradeRow[]): Promise<boolean>;
  /** Asks, and calls `confirmed` for the rows to which the user said yes. Nothing comes back when he didn't. */
  confirm(question: CancelQuestion): Promise<readonly RowOutcome[] | undefined>;
}

export interface CancelQuestion {
  readonly rows: readonly TradeRow[];
  readonly tips: string;
  /** Asked before anything is done. */
  allows(rows: readonly TradeRow[]): Promise<boolean>;
  confirmed(rows: readonly TradeRow[]): Promise<readonly RowOutcome[]>;
}

export interface CancelPlan {
  /** Automatic chases. */
  readonly stopped: readonly TradeRow[];
  readonly cancelled: readonly TradeRow[];
  /** Other rows of a chase's instruction: the firm may take them back with it. */
  readonly beside: readonly TradeRow[];
}

export function planCancel(rules: CancelRules, datas: readonly TradeRow[]): CancelPlan {
  const stopped = rules.filterStopAddOrderData({ datas }).filterData;
  const numbers = new Set(stopped.map((row) => textOf(row[F.FN_INSTRSNO])));
  const chases = new Set(stopped.map((row) => row[F.FN_KID]));
  const open = rules.calcCancelData({ datas }).filterData.filter((row) => !chases.has(row[F.FN_KID]));
  const isBeside = (row: TradeRow) => numbers.has(textOf(row[F.FN_INSTRSNO]));
  return { stopped, cancelled: open.filter((row) => !isBeside(row)), beside: open.filter(isBeside) };
}

/** Of the rows only the chases end: what isn't ordered yet of their instructions stays. */
export function planStop(rules: CancelRules, datas: readonly TradeRow[]): CancelPlan {
  return { stopped: rules.filterStopAddOrderData({ datas }).filterData, cancelled: [], beside: [] };
}

/**
 * Nothing comes back when there is nothing to do for any row, an empty list when the user changed his mind. What is under way
 * isn't wanted once more: that would be refused, and look like a failure.
 */
export async function cancelInstructions(
  host: CancelHost,
  wanted: readonly TradeRow[],
  planOf = planCancel,
): Promise<readonly RowOutcome[] | undefined> {
  const { rules, underWay } = host;
  const keyOf = ({ kid }: TradeRow) => `${planOf === planStop ? 'stop:' : ''}${textOf(kid)}`;
  const isFree = (row: TradeRow) => !underWay.has(keyOf(row));
  if (wanted.length && !wanted.some(isFree)) return [];
  async function once<T>(chosen: readonly TradeRow[], run: () => Promise<T>): Promise<T> {
    for (const row of chosen) underWay.add(keyOf(row));
    try {
      return await run();
    } finally {
      for (const row of chosen) underWay.delete(keyOf(row));
    }
  }
  // what else there is of a chase's instruction waits until the chase has ended
  const plan = planOf(rules, wanted);
  const [stopped, cancelled] = [plan.stopped.filter(isFree), plan.cancelled.filter(isFree)];
  const rows = [...stopped, ...cancelled];
  if (!rows.length) return plan.stopped.length || plan.cancelled.length ? [] : undefined;
  const chases = new Set(stopped.map((row) => row[F.FN_KID]));
  const send = async (chosen: readonly TradeRow[]) => {
    // pushes may have changed the rows while the user read them: they are others then, with the same keys
    const stopping = chosen.filter((row) => chases.has(row[F.FN_KID]));
    const cancelling = chosen.filter((row) => !chases.has(row[F.FN_KID]));
    const stops = stopChases(rules, stopping).then((ended) =>
      Promise.all(ended.map((one) => withWhatIsLeft(host, one, planOf === planStop))),
    );
    const numbers = new Set(stopping.map((row) => row[F.FN_INSTRSNO]));
    const beside = plan.beside.filter((row) => numbers.has(row[F.FN_INSTRSNO]));
    const left = stops.then(() => leftBeside(host, beside));
    const pushes = new CancelPushes(host);
    const cancels = inTurn(host.clock, byInstruction(cancelling), async (group) => {
      // a push that tells of it is as good as the answer, which may be late or lost
      const pushed = pushes.cancelled(group);
      const outcomes = await Promise.race([rules.cancelOrder({ datas: group }), pushed]);
      return outcomes.map((outcome): RowOutcome => {
        const { row, later } = outcome;
        const shown = () => pushed.then((): RowOutcome => ({ row, state: 'done', reason: '' }));
        return later ? { ...outcome, later: Promise.race([later, shown()]) } : outcome;
      });
    });
    const answers = Promise.all([stops, cancels, left]);
    const all = answers.then(([ended, outcomes, kept]) => [...ended, ...outcomes.flat(), ...kept]);
    host.asked.follow(chosen, all);
    const end = () => pushes.dispose();
    answers.then(([, outcomes]) => Promise.all(outcomes.flat().map(inTheEnd))).then(end, end);
    host.sending(chosen, answers);
    return all;
  };
  const allows = (chosen: readonly TradeRow[]) => host.checkNextPersons(chosen);
  if (host.isSilent()) return once(rows, async () => ((await allows(rows)) ? send(rows) : []));
  const confirmed = async (chosen: readonly TradeRow[]) => {
    // another window may have been quicker
    const left = chosen.filter(isFree);
    return left.length ? once(left, () => send(left)) : [];
  };
  return (await host.confirm({ rows, tips: tipsOf(stopped, cancelled), allows, confirmed })) ?? [];
}

/** Hears by pushes of what is cancelled. One listener for all of it: there may be thousands. */
class CancelPushes implements Disposable {
  private readonly waiting = new Map<string, () => void>();
  private readonly listening: Disposable;

  constructor(private readonly host: Pick<CancelHost, 'record' | 'onRecords'>) {
    this.listening = host.onRecords((kids) => {
      for (const kid of kids) this.waiting.get(kid)?.();
    });
  }

  cancelled(rows: readonly TradeRow[]): Promise<readonly RowOutcome[]> {
    const isCancelled = ({ [F.FN_KID]: kid }: TradeRow) =>
      textOf(this.host.record(kid)?.[F.FN_INSTRSTKSTATUS]) === instr_status_const.canceled;
    return new Promise((resolve) => {
      const look = () => {
        if (rows.every(isCancelled)) resolve(rows.map((row) => ({ row, state: 'done', reason: '' })));
      };
      for (const row of rows) this.waiting.set(textOf(row[F.FN_KID]), look);
    });
  }

  dispose(): void {
    this.listening.dispose();
  }
}

const isDirect = (row: TradeRow) => textOf(row[F.FN_FLOWTYPE]) === flowType_const.FLOWTYPE_DIRECTOR;

/** So soon a firm that takes back more than a chase has done it. In ms. */
const TAKEN_BACK = 1000;

/**
 * Of a chase that others approve or carry out the firm may end no more than that: its orders stay in the market, and what isn't
 * ordered yet in the dealer's hands. Who wanted it back, or was promised its orders, has to know.
 */
async function withWhatIsLeft(host: CancelHost, ended: RowOutcome, isStop: boolean): Promise<RowOutcome> {
  const { row, state, later } = ended;
  if (later) return { ...ended, later: later.then((next) => withWhatIsLeft(host, next, isStop)) };
  const isLeft = () => {
    const record = host.record(row[F.FN_KID]);
    if (state !== 'done' || isDirect(row) || !record) return false;
    return isStop
      ? host.isResting(row[F.FN_KID])
      : host.rules.calcCancelData({ datas: [record] }).filterData.length > 0;
  };
  if (!isLeft()) return ended;
  await new Promise<void>((resolve) => host.clock.after(TAKEN_BACK, resolve));
  if (!isLeft()) return ended;
  return isStop
    ? { row, state, reason: '未成委托仍在市场，请撤单' }
    : { row, state: 'kept', reason: '仅停止了追单，指令未撤销，请在今日指令中再次撤单' };
}

/** Nobody has asked for these, and who has ticked them thinks so. */
async function leftBeside(host: CancelHost, rows: readonly TradeRow[]): Promise<RowOutcome[]> {
  const left = () => {
    const datas = rows.map((row) => host.record(row[F.FN_KID])).filter((record) => record !== undefined);
    return host.rules.calcCancelData({ datas }).filterData;
  };
  if (left().length) await new Promise<void>((resolve) => host.clock.after(TAKEN_BACK, resolve));
  return left().map((row) => ({ row, state: 'kept', reason: '与自动追单同属一条指令，本条未撤单，请再次撤单' }));
}

/** Who orders for himself takes the orders back at once; of others' instructions the firm decides that. */
export async function stopChases(rules: CancelRules, rows: readonly TradeRow[]): Promise<RowOutcome[]> {
  const stop = (datas: readonly TradeRow[], cancelflag: boolean) =>
    rules.stopAddOrder({ datas, params: { approveflag: false, cancelflag, autoflag: '0' } });
  const outcomes = [
    stop(rows.filter(isDirect), true),
    stop(
      rows.filter((row) => !isDirect(row)),
      false,
    ),
  ];
  return (await Promise.all(outcomes)).flat();
}

/** What ends with these instructions beside their orders. */
export function tipsOf(stopped: readonly TradeRow[], cancelled: readonly TradeRow[]): string {
  const algorithms = cancelled.filter(isAlgoInstr).length;
  const orders = stopped.every(isDirect) ? '并撤回未成委托' : '';
  return [
    stopped.length && `含自动追单指令${stopped.length}条，将停止追单${orders}`,
    algorithms && `含算法指令${algorithms}条，将终止算法`,
  ]
    .filter(Boolean)
    .join('；');
}

/** Orders taken back by themselves leave their instructions: what is to be known of those that order again by themselves. */
export function orderedAgainTips(orders: readonly TradeRow[], record: CancelHost['record']): string {
  const again = orders.filter((order) => ordersByItself(record(order[F.FN_INSTRKID]) ?? {})).length;
  return again ? `其中${again}条属于自动追单或算法指令，撤单后仍会再次委托，如需终止请撤销其指令。` : '';
}
