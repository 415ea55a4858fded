import {
  type Clock,
  type Disposable,
  FoType,
  getDatasetValue,
  type LbmAnswer,
  Limiter,
  processLog,
  sleep,
  type TradeRow,
} from '@ob/trade';
import type { TradeRequestService } from '../../data/common/request-service';
import { isUnknown } from '../../data/common/requests';
import { answerTo, inTurn, outcomesIn } from '../../rules/common/answers';
import type { FileRecord, InstrData } from './file-orders';
import {
  type CancelRow,
  cancelParams,
  cancelRowOf,
  type FileMode,
  instrRequests,
  instrsToCancel,
  type SentRecords,
  shownOf,
} from './file-requests';
import { PlacedRows } from './placed-rows';
import {
  codeOf,
  type ErrorName,
  type FileRow,
  failed,
  isDone,
  type RowResult,
  succeeded,
  unknown,
} from './row-results';

export interface SendingHost {
  readonly clock: Clock;
  readonly requests: Pick<TradeRequestService, 'instrOrderMulti' | 'batchCancelFoInstr' | 'instrOrderMultiMin'>;
  readonly records: SentRecords;
  /** Resolves when no push is missing in the records. */
  whenCurrent(): Promise<void>;
  readonly errorName: ErrorName;
  mode(): FileMode;
}

/** Results as they become known. */
export type Tell = (results: readonly RowResult[]) => void;

type Ask = (begin: () => Promise<LbmAnswer>) => Promise<LbmAnswer>;

/** More would wait at the firm until nobody listens for their answers any more. */
const AT_ONCE = 50;
/** After its caller was told that no answer has come, one may still come for so long. */
const LATE = 50_000;
const LOOK = 1000;
/** What was placed shows in the records within this time. */
const SHOWN = 5000;
const LOOK_FOR_NEW = 200;
/** What could not leave for so long had no line. */
const NO_LINE = 3000;
export const UNSENT = '未发送：';

/**
 * Sends the rows of files, each once, some dozens side by side. An answer that doesn't come is no refusal: the firm's
 * records decide, or what comes after all.
 */
export class FileSending {
  private readonly lane = new Limiter(AT_ONCE);
  /** What takes instructions back doesn't wait behind new ones. */
  private readonly cancels = new Limiter(AT_ONCE);
  private readonly placed = new PlacedRows();
  private readonly freed: (() => void)[] = [];
  private orders = 0;
  private stops = 0;

  constructor(private readonly host: SendingHost) {}

  /** How many rows may go out without waiting for others. Resolves when there are any. */
  async room(): Promise<number> {
    while (this.lane.size >= AT_ONCE) await new Promise<void>((resolve) => this.freed.push(resolve));
    return AT_ONCE - this.lane.size;
  }

  /** Resolves when each row has its result. */
  async send(file: FileRecord, tell: Tell): Promise<void> {
    const { clock, mode } = this.host;
    const isCancel = file.type === FoType.cancel;
    const ask = this.askerOf(isCancel ? this.cancels : this.lane);
    if (isCancel) {
      const rows = ((file.data ?? []) as TradeRow[]).map(cancelRowOf);
      await inTurn(clock, rows, async (row) => tell([await this.cancel(file, row, ask)]));
    } else {
      const requests = instrRequests(file, file.data as InstrData, mode(), () => ++this.orders);
      for (const { rows } of requests) this.placed.begin(file.start_format, rows);
      await inTurn(clock, requests, async ({ rows, params }) => {
        const results = await this.place(file, rows, params, ask);
        this.placed.end(results);
        tell(results);
      });
    }
  }

  /** Nothing more of the files that are on their way. */
  stop(): void {
    this.stops++;
  }

  /** One that waited for a line in vain isn't followed by the rest of its file: prices have changed. */
  private askerOf(lane: Limiter): Ask {
    const { clock } = this.host;
    const { stops } = this;
    let isCut = false;
    return async (begin) => {
      const answer = await lane.queue(async () => {
        const isStopped = stops !== this.stops;
        if (isCut || isStopped) return { errcode: -1, errmsg: isStopped ? '用户已退出' : '连接中断', isUnsent: true };
        const since = clock.passed();
        const answer = await begin();
        isCut ||= answer.isUnsent === true && clock.passed() - since >= NO_LINE;
        return answer;
      });
      for (const resolve of this.freed.splice(0)) resolve();
      return answer;
    };
  }

  private async place(
    file: FileRecord,
    rows: readonly FileRow[],
    params: () => TradeRow,
    ask: Ask,
  ): Promise<RowResult[]> {
    const { records, requests, errorName } = this.host;
    const answer = await ask(() => answerTo((callback) => requests.instrOrderMulti(params(), callback)));
    const known = await this.known(answer, () => rows.every((row) => shownOf(records, file, row)));
    if (!known) return this.checkOrderStatus(file, rows);
    const lines = getDatasetValue(known, 0);
    const outcomes = outcomesIn(rows as unknown as readonly TradeRow[], known);
    const told = outcomes.map(({ state, reason }, index): RowResult | undefined => {
      const row = rows[index]!;
      if (state === 'refused') return failed(row, whyNot(known, reason), codeOf(known, errorName));
      if (state !== 'done') return undefined;
      // where pushes came instead of the answer, they have its number
      return succeeded(row, lines.length === rows.length ? lines[index] : shownOf(records, file, row));
    });
    const left = rows.filter((_row, index) => !told[index]);
    const looked = left.length ? await this.checkOrderStatus(file, left) : [];
    return told.map((result) => result ?? looked.shift()!);
  }

  private async cancel(file: FileRecord, row: CancelRow, ask: Ask): Promise<RowResult> {
    const { requests, records, errorName, mode } = this.host;
    const instrs = await this.meantBy(row);
    if (!instrs.length) return failed(row, `未找到本地编号为${row.local_no}的指令，未撤单`);
    const send = () => cancelParams(file, row, instrs, mode());
    const answer = await ask(() => answerTo((callback) => requests.batchCancelFoInstr(send(), callback)));
    const known = await this.known(answer, () => shownOf(records, file, row) !== undefined);
    if (!known) return (await this.checkCancelStatus(file, [row]))[0]!;
    const outcomes = outcomesIn(instrs, known);
    const refused = outcomes.filter(({ state }) => state !== 'done');
    if (!refused.length) return succeeded(row);
    const count = refused.length < instrs.length ? `${instrs.length}条中${refused.length}条未撤单：` : '';
    return failed(row, count + whyNot(known, refused[0]!.reason), codeOf(known, errorName));
  }

  /** Whatever is to be cancelled may still wait for its turn, or be on its way into the records. */
  private async meantBy(row: CancelRow): Promise<TradeRow[]> {
    const { clock, records } = this.host;
    for (let since = clock.passed(); ; await sleep(clock, LOOK_FOR_NEW)) {
      const instrs = instrsToCancel(records.index, row);
      if (this.placed.isAwaited(row)) since = clock.passed();
      else if (this.placed.isNewest(row, instrs)) return instrs;
      else if (clock.passed() - since >= SHOWN) return [];
    }
  }

  /** An answer that says what became of the request, however late. Nothing when none has come. */
  private async known(answer: LbmAnswer, isShown: () => boolean): Promise<LbmAnswer | undefined> {
    if (!isUnknown(answer)) return answer;
    const shown = this.untilShown(isShown, this.host.clock.passed() + LATE);
    const next = await (answer.later ? Promise.race([answer.later, shown]) : shown);
    return next && !isUnknown(next) ? next : undefined;
  }

  private untilShown(isShown: () => boolean, until: number): Promise<undefined> {
    const { clock } = this.host;
    return new Promise((resolve) => {
      const looking: Disposable = clock.every(LOOK, () => {
        if (!isShown() && clock.passed() < until) return;
        looking.dispose();
        resolve(undefined);
      });
    });
  }

  /** What became of instructions that no answer tells of: what complete records don't show stays unknown. */
  checkOrderStatus(file: FileRecord, rows: readonly FileRow[]): Promise<RowResult[]> {
    return this.lookFor(file, rows, ['[doOrder]', 'checkOrderStatus', '报单文件']);
  }

  checkCancelStatus(file: FileRecord, rows: readonly CancelRow[]): Promise<RowResult[]> {
    return this.lookFor(file, rows, ['[doCancel]', 'checkCancelStatus', '撤单文件']);
  }

  private async lookFor(
    file: FileRecord,
    rows: readonly FileRow[],
    [tag, check, caption]: readonly [string, string, string],
  ): Promise<RowResult[]> {
    const { records, whenCurrent } = this.host;
    const name = `${file.start}_${file.name}`;
    processLog.info(tag, `[${check}.start]`, `[${caption}]`, name, '[resolve]', rows);
    const find = (row: FileRow) => shownOf(records, file, row);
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

const whyNot = ({ isUnsent }: LbmAnswer, reason: string) => `${isUnsent ? UNSENT : ''}${reason}`;
