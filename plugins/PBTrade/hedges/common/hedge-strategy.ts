import {
  answerTo,
  Constants,
  createHedgeLogScheme,
  createOBLogSno,
  errorOf,
  PBDicts as F,
  isRecord,
  type LbmAnswer,
  numberOf,
  outcomeOf,
  processLog,
  type RequestOutcome,
  type TradeRow,
  textOf,
  toDataset,
} from '@ob/trade';
import type { HedgeLeg } from '../../data/common/hedge-index';
import type { TradeRequestService } from '../../data/common/request-service';

const { hedgeStrategyStatus, hedgeStrategyStatusStep, obLogType } = Constants;
const steps = hedgeStrategyStatusStep as Readonly<Record<number, string>>;

/** A line of a hedge's story, which the firm keeps. */
export interface HedgeTrace {
  /** Follows the names of the hedge's schemes. */
  readonly info: string;
  /** The step of the hedge that it belongs to, by `hedgeStrategyStatusStep`. */
  readonly diy2: string;
  readonly diy3?: string;
}

/** The order of a story's lines, as it was told. Those of one moment are told apart by a counter. */
export const byStory = (one: TradeRow, other: TradeRow): number =>
  textOf(one['sno']).localeCompare(textOf(other['sno']), 'en', { numeric: true });

/** What is known of a hedge wherever its state is changed. */
export interface KnownHedge {
  readonly uuid: string;
  readonly hedgeParams: TradeRow;
  readonly match: Readonly<Record<string, Pick<HedgeLeg, 'FN_INSTRSNO' | 'FN_INSTRSNOMODI'>>>;
}

export interface HedgeStrategyHost {
  readonly requests: Pick<TradeRequestService, 'strategyModify'>;
  writeLog(
    rows: readonly (TradeRow & { type: string; id: string; sno: string; info: string; projectid: number })[],
  ): void;
  serverTime(): Date;
}

export interface StatusOutcome {
  readonly state: RequestOutcome;
  readonly reason: string;
}

/**
 * Tells the firm how far a hedge has come, and writes its story. Telling the same once more changes nothing, so it may be
 * told again whenever the answer did not come.
 */
export class HedgeStrategies {
  /** Those that this window has ended, or is ending: whether the firm has taken it. */
  private readonly ended = new Map<string, boolean>();

  constructor(private readonly host: HedgeStrategyHost) {}

  hasEnded(uuid: string): boolean {
    return this.ended.has(uuid);
  }

  /** `traces` are written when the firm has taken it. A forced end also takes back what is not matched. */
  async setStatus(
    hedge: KnownHedge,
    status: number,
    traces: readonly HedgeTrace[],
    isCancelled = false,
  ): Promise<StatusOutcome> {
    const numbers = Object.values(hedge.match).map((leg) => [leg.FN_INSTRSNO, leg.FN_INSTRSNOMODI]);
    if (!numbers.length) return { state: 'refused', reason: '期现单没有指令' };
    // before its push comes
    const isEnd = status === hedgeStrategyStatus.end;
    if (isEnd && !this.ended.has(hedge.uuid)) this.ended.set(hedge.uuid, false);
    const request = {
      hedgeparams: JSON.stringify({ ...hedge.hedgeParams, status }),
      instr: toDataset(['instrsno', 'instrsno_modi'], numbers),
      ...(isCancelled && { cancelinstrflag: '1' }),
    };
    const answer: LbmAnswer = await answerTo((callback) => this.host.requests.strategyModify(request, callback));
    const state = outcomeOf(answer);
    if (isEnd && state === 'done') this.ended.set(hedge.uuid, true);
    // asked twice it refuses the second time
    if (isEnd && state === 'refused' && !this.ended.get(hedge.uuid)) this.ended.delete(hedge.uuid);
    if (state === 'done') this.trace(hedge, traces);
    else processLog.error('[HedgeOrder][strategyModify] found err:', hedge.uuid, steps[status], answer);
    return { state, reason: errorOf(answer)?.errmsg ?? '' };
  }

  trace({ uuid, hedgeParams }: Pick<KnownHedge, 'uuid' | 'hedgeParams'>, traces: readonly HedgeTrace[]): void {
    if (!traces.length) return;
    const monitor = isRecord(hedgeParams['monitor']) ? hedgeParams['monitor'] : {};
    const stock = isRecord(monitor['stock']) ? monitor['stock'] : {};
    const scheme = createHedgeLogScheme(hedgeParams) ?? '';
    this.host.writeLog(
      traces.map(({ info, diy2, diy3 = '' }) => ({
        ...{ type: obLogType.HEDGE_ORDER_TRACE, id: uuid, sno: createOBLogSno(this.host.serverTime()) },
        ...{ projectid: numberOf(stock[F.FN_PROJECTID]) || 0, info: scheme + info },
        ...{ diy1: stock[F.FN_EX_HEDGE_STOCK_MONITOR_SCHEMEID], diy2, diy3 },
      })),
    );
  }
}

export const endOf = (reason: string, diy3: string, status: unknown): HedgeTrace[] => [
  { info: `【${reason}】`, diy2: steps[Number(status)] ?? '', diy3 },
  { info: '【已结束】', diy2: steps[hedgeStrategyStatus.end]! },
];
