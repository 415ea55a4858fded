import {
  type Clock,
  type Disposable,
  Emitter,
  PBDicts as F,
  getInstrKeyID,
  isRecord,
  OriParamValue,
  processLog,
  type TradeRow,
  textOf,
} from '@ob/trade';

/** Of a request: begun, sent, answered. Of what followed from it: pushes that arrived, and that were shown. */
export const TraceStage = { begun: 0, sent: 1, answered: 2, pushed: 3, shown: 4 } as const;
export type TraceStage = (typeof TraceStage)[keyof typeof TraceStage];

interface Pushes {
  readonly times: Map<unknown, number>;
  timer?: Disposable;
}

const PUSHES_END = 1000;
/** Requests whose pushes are waited for. Older ones have been followed long enough. */
const MOST_TRACED = 1000;
const TAG = '[PERFORCEMANCE]';

/** Writes how long requests take, and how long the records that follow from them. */
export class TraceMarks {
  private readonly traced = new Set<string>();
  private readonly pushes = new Map<string, Pushes>();
  private readonly arrivals = new Emitter<{ readonly id: string; readonly instr: TradeRow }>();
  /** A push shows that the firm has taken an instruction of the request with this id. */
  readonly onArrival = this.arrivals.event;

  constructor(private readonly clock: Clock) {}

  answered(traceid: string): void {
    this.mark(TraceStage.answered, { traceid });
  }

  /** A request by its `traceid`, or an instruction that was pushed. False for one that was marked before. */
  mark(stage: TraceStage, record: TradeRow, logger: Pick<typeof processLog, 'info'> = processLog): boolean {
    if (stage >= TraceStage.pushed) return this.markPush(stage, record, logger);
    const { traceid, info } = record;
    const entry = { topic: 'instr', time: this.clock.now(), traceid: `${traceid}-${stage}` };
    logger.info(TAG, JSON.stringify(stage === TraceStage.begun ? { ...entry, info } : entry));
    this.traced.add(textOf(traceid));
    if (this.traced.size > MOST_TRACED) this.traced.delete(this.traced.values().next().value!);
    return true;
  }

  private markPush(stage: TraceStage, instr: TradeRow, logger: Pick<typeof processLog, 'info'>): boolean {
    const id = requestIdOf(instr);
    if (!id) return true;
    this.arrivals.fire({ id, instr });
    if (!this.traced.has(id)) return true;
    const key = `${getInstrKeyID(instr)}-${stage}`;
    const pushes: Pushes = this.pushes.get(key) ?? { times: new Map() };
    this.pushes.set(key, pushes);
    if (pushes.times.has(instr[F.FN_KID])) return false;
    pushes.times.set(instr[F.FN_KID], this.clock.now());
    pushes.timer?.dispose();
    pushes.timer = this.clock.after(PUSHES_END, () => {
      const times = [...pushes.times.values()];
      const mean = times.reduce((sum, time) => sum + time, 0) / times.length;
      const span = { mean, max: Math.max(...times), min: Math.min(...times), count: times.length };
      logger.info(TAG, JSON.stringify({ topic: 'instr', traceid: `${id}-${stage}`, ...span }));
      this.pushes.delete(key);
    });
    return true;
  }
}

/** The id of the request that has placed an instruction, if a terminal has. */
export function requestIdOf(instr: TradeRow): string {
  const params = instr[F.FN_ORI_PARAM_VALUE_INSTR_STK];
  // most instructions were placed elsewhere, and thousands come in a second
  if (typeof params !== 'string' || !params.includes('"msgid"')) return '';
  const own = OriParamValue.getVal(params);
  // what other programs of the firm add stands in a record of its own
  const { Base: base } = isRecord(own['extend']) ? own['extend'] : own;
  return isRecord(base) ? textOf(base['msgid']) : '';
}

/** The rows of an order with its id, which comes back with what the firm pushes of them. */
export function tracedRows(table: unknown, msgid: string): unknown {
  if (!isRecord(table) || !Array.isArray(table['keys']) || !Array.isArray(table['rows'])) return table;
  const at = table['keys'].indexOf(F.FN_ORI_PARAM_VALUE);
  if (at < 0) return table;
  const { Base } = OriParamValue.Module;
  const rows = (table['rows'] as readonly unknown[][]).map((row) => {
    const told = row[at];
    const text = typeof told === 'string' ? told : JSON.stringify(told ?? {});
    return row.with(at, OriParamValue.setVal(text, Base, { ...OriParamValue.getVal(text, Base), msgid }));
  });
  return { ...table, rows };
}
