import {
  type Clock,
  type Disposable,
  Emitter,
  type LbmAnswer,
  Limiter,
  processLog,
  type TradeRow,
  unsentReason,
} from '@ob/trade';
import { isUnknown } from '../../data/common/requests';
import type { FileRecord } from './file-orders';
import { type FileRow, isDone, type RowResult, succeeded, unknown } from './row-results';

/** Results as they become known. */
export type Tell = (results: readonly RowResult[]) => void;

export type Ask = (begin: () => Promise<LbmAnswer>) => Promise<LbmAnswer>;

/** More would wait at the firm until nobody listens for their answers any more. */
const AT_ONCE = 50;
/** After its caller was told that no answer has come, one may still come for so long. */
const LATE = 50_000;
const LOOK = 1000;
/** What could not leave for so long had no line. */
const NO_LINE = 3000;
export const UNSENT = '未发送：';
const LEFT = '用户已退出';

export interface RowSendingHost {
  readonly clock: Clock;
  /** Resolves when no push is missing in the records. */
  whenCurrent(): Promise<void>;
}

/** What all rows of files have in common on their way: each goes out once, and an answer that doesn't come is no refusal. */
export abstract class RowSending {
  protected readonly lane = new Limiter(AT_ONCE);
  /** What takes something back doesn't wait behind new ones. */
  protected readonly cancels = new Limiter(AT_ONCE);
  private readonly freed: (() => void)[] = [];
  private stops = 0;
  private readonly stopping = new Emitter<void>();

  constructor(private readonly sender: RowSendingHost) {}

  /** What the firm's records show of a row. */
  protected abstract shown(file: FileRecord, row: FileRow): TradeRow | undefined;

  /** How many rows may go out without waiting for others. Resolves when there are any. */
  async room(): Promise<number> {
    while (this.lane.size >= AT_ONCE) await new Promise<void>((resolve) => this.freed.push(resolve));
    return AT_ONCE - this.lane.size;
  }

  /** Nothing more of the files that are on their way. */
  stop(): void {
    this.stops++;
    this.stopping.fire();
  }

  /**
   * One that waited for a line in vain isn't followed by the rest of its file: prices have changed. What only ends a thing
   * that has been begun (`isEnding`) goes out all the same.
   */
  protected askerOf(lane: Limiter, isEnding = false): Ask {
    const { clock } = this.sender;
    const { stops } = this;
    let isCut = false;
    return (begin) => {
      let isWaiting = true;
      const turn = lane.queue(async () => {
        isWaiting = false;
        const isStopped = stops !== this.stops;
        const errmsg = isStopped ? LEFT : isCut ? '连接中断' : '';
        if (errmsg && !isEnding) return { errcode: -1, errmsg, isUnsent: true };
        const since = clock.passed();
        const answer = await begin();
        isCut ||= answer.isUnsent === true && clock.passed() - since >= NO_LINE;
        return answer;
      });
      return new Promise((resolve, reject) => {
        // when his turn would come, whoever waits for it may be gone: he hears now that it won't
        const listening = this.stopping.event(() => {
          if (isWaiting && !isEnding) resolve({ errcode: -1, errmsg: LEFT, isUnsent: true });
        });
        const end = () => {
          listening.dispose();
          // also after one that threw: the files behind it would wait for ever
          for (const free of this.freed.splice(0)) free();
        };
        turn.finally(end).then(resolve, reject);
      });
    };
  }

  /** An answer that says what became of the request, however late. Nothing when none has come. */
  protected async known(answer: LbmAnswer, isShown: () => boolean): Promise<LbmAnswer | undefined> {
    if (!isUnknown(answer)) return answer;
    const shown = this.untilShown(isShown, this.sender.clock.passed() + LATE);
    const next = await (answer.later ? Promise.race([answer.later, shown]) : shown);
    return next && !isUnknown(next) ? next : undefined;
  }

  private untilShown(isShown: () => boolean, until: number): Promise<undefined> {
    const { clock } = this.sender;
    return new Promise((resolve) => {
      const looking: Disposable = clock.every(LOOK, () => {
        if (!isShown() && clock.passed() < until) return;
        looking.dispose();
        resolve(undefined);
      });
    });
  }

  protected async lookFor(
    file: FileRecord,
    rows: readonly FileRow[],
    [tag, check, caption]: readonly [string, string, string],
  ): Promise<RowResult[]> {
    const { whenCurrent } = this.sender;
    const name = `${file.start}_${file.name}`;
    processLog.info(tag, `[${check}.start]`, `[${caption}]`, name, '[resolve]', rows);
    const find = (row: FileRow) => this.shown(file, row);
    if (!rows.every(find)) await whenCurrent();
    const results = rows.map((row) => {
      const instr = find(row);
      return instr ? succeeded(row, instr) : unknown(row);
    });
    const found = results.filter(isDone).length;
    if (found) processLog.info(tag, `[${check}]`, `[${caption}-缓存找到]`, name, found);
    if (found < rows.length) processLog.warn(tag, `[${check}]`, `[${caption}-缓存找不到]`, name, rows.length - found);
    return results;
  }
}

export const whyNot = ({ isUnsent }: LbmAnswer, reason: string) =>
  isUnsent ? `${UNSENT}${unsentReason(reason)}` : reason;
