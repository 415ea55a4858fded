import { answerTo, FoType, getDatasetValue, inTurn, outcomesIn, sleep, type TradeRow } from '@ob/trade';
import type { TradeRequestService } from '../../data/common/request-service';
import { type FileRecord, type InstrData, readingOf } from './file-orders';
import {
  type CancelRow,
  cancelParams,
  cancelRowOf,
  type FileMode,
  instrRequests,
  instrsMeant,
  instrsToCancel,
  type SentRecords,
  shownOf,
} from './file-requests';
import { PlacedRows } from './placed-rows';
import { codeOf, type ErrorName, type FileRow, failed, type RowResult, succeeded, unknown } from './row-results';
import { type Ask, RowSending, type RowSendingHost, type Tell, whyNot } from './row-sending';

export interface SendingHost extends RowSendingHost {
  readonly requests: Pick<TradeRequestService, 'instrOrderMulti' | 'batchCancelFoInstr' | 'instrOrderMultiMin'>;
  readonly records: SentRecords;
  readonly errorName: ErrorName;
  mode(): FileMode;
}

/** What was placed shows in the records within this time. */
const SHOWN = 5000;
/** Until what an earlier run has placed is taken back as far as it is known: the day's records may lack some for ever. */
const LOADED = 30_000;
const LOOK_FOR_NEW = 200;
/** An order may be written into its file after its cancel has come: so long a program that writes slowly is waited for. */
const UNWRITTEN = 15_000;

/**
 * Sends the rows of files, each once, some dozens side by side. An answer that doesn't come is no refusal: the firm's
 * records decide, or what comes after all.
 */
export class FileSending extends RowSending {
  private readonly placed = new PlacedRows();
  private orders = 0;
  /** The day's records have come once. */
  private loaded: Promise<void> | undefined;

  constructor(private readonly host: SendingHost) {
    super(host);
  }

  protected shown(file: FileRecord, row: FileRow): TradeRow | undefined {
    return shownOf(this.host.records, file, row);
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
      const data = file.data as InstrData;
      const requests = instrRequests(file, data, mode(), () => ++this.orders);
      const { refused = [] } = data;
      for (const rows of [refused, ...requests.map((one) => one.rows)]) this.placed.begin(readingOf(file), rows);
      this.placed.end(
        readingOf(file),
        refused.map((row) => failed(row, '')),
      );
      await inTurn(clock, requests, async ({ rows, params }) => {
        const results = await this.place(file, rows, params, ask);
        this.placed.end(readingOf(file), results);
        tell(results);
      });
    }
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
    const { instrs, missing } = await this.meantBy(row);
    if (!instrs.length) return failed(row, `未找到本地编号为${row.local_no}的最新指令，未撤单`);
    const send = () => cancelParams(file, row, instrs, mode());
    const answer = await ask(() => answerTo((callback) => requests.batchCancelFoInstr(send(), callback)));
    const known = await this.known(answer, () => shownOf(records, file, row) !== undefined);
    // records tell of those that have come
    if (!known) return missing ? unknown(row) : (await this.checkCancelStatus(file, [row]))[0]!;
    const outcomes = outcomesIn(instrs, known);
    const refused = outcomes.filter(({ state }) => state !== 'done');
    const [all, left] = [instrs.length + missing, refused.length + missing];
    if (!left) return succeeded(row);
    const count = left < all ? `${all}条中${left}条未撤单：` : '';
    const [first] = refused;
    if (!first) return failed(row, `${count}指令尚未到达`);
    return failed(row, count + whyNot(known, first.reason), codeOf(known, errorName));
  }

  /** Whatever is to be cancelled may still wait for its turn, or be on its way into the records. */
  private async meantBy(row: CancelRow): Promise<{ instrs: readonly TradeRow[]; missing: number }> {
    const { clock, records, whenCurrent } = this.host;
    this.loaded ??= Promise.race([whenCurrent(), sleep(clock, LOADED)]);
    if (!this.placed.has(row)) await this.loaded;
    for (let since = clock.passed(); ; await sleep(clock, LOOK_FOR_NEW)) {
      const known = instrsMeant(records.index, row);
      const shown = this.placed.isNewest(row, known) ? known : [];
      const missing = Math.max(0, this.placed.count(row) - shown.length);
      // after a refusal the next order of that number is another one
      const patience = known.length || this.placed.has(row) ? SHOWN : UNWRITTEN;
      if (this.placed.isAwaited(row)) since = clock.passed();
      else if ((shown.length && !missing) || clock.passed() - since >= patience)
        return { instrs: instrsToCancel(shown), missing };
    }
  }

  /** What became of instructions that no answer tells of: what complete records don't show stays unknown. */
  checkOrderStatus(file: FileRecord, rows: readonly FileRow[]): Promise<RowResult[]> {
    return this.lookFor(file, rows, ['[doOrder]', 'checkOrderStatus', '报单文件']);
  }

  checkCancelStatus(file: FileRecord, rows: readonly CancelRow[]): Promise<RowResult[]> {
    return this.lookFor(file, rows, ['[doCancel]', 'checkCancelStatus', '撤单文件']);
  }
}
