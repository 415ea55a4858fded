import { type Disposable, Emitter } from '@ob/trade';
import type { DataProvider, OpenRows, RowPage } from './data-provider';
import { getKey, type QuoteRow } from './quote-rows';
import { DiffType, placesBetween, type RowDiff, type RowStep, type Shown, valuesBetween } from './row-steps';
import type { SortKey } from './sort-memory';

const isNothing = (steps: readonly RowStep[]) => steps.every(({ type }) => type === DiffType.NOOP);
/** Its row is on the way. */
const awaited = (place: number): QuoteRow => ({ _idx: `?${place}` });

/** The rows that a list shows, out of many more: tells what changes of them as steps. */
export class Dataset implements Disposable {
  private frame = { offset: 0, limit: 0 };
  private order: { sortKey: SortKey | undefined; asc: boolean } = { sortKey: undefined, asc: false };
  private page: RowPage | undefined;
  private fault = '';
  private shown: Shown = { offset: 0, rows: [] };
  /** The user holds this row over a place. */
  private held: { row: QuoteRow; from: number; to: number } | undefined;
  private readonly source: OpenRows;
  private readonly diffs = new Emitter<RowDiff>();
  private readonly lengths = new Emitter<number>();
  private readonly faults = new Emitter<string>();
  readonly onDiff = this.diffs.event;
  /** How many rows there are. */
  readonly onLength = this.lengths.event;
  /** Why what is shown is old, or ''. */
  readonly onFault = this.faults.event;

  constructor(provider: DataProvider) {
    this.source = provider.open({
      tell: (page) => this.take(page),
      fail: (reason) => this.fail(reason),
    });
  }

  get total(): number {
    return this.page?.total ?? 0;
  }

  /** Without rows nobody sees the list, and it rests. */
  setFrame(offset: number, limit: number): void {
    if (offset === this.frame.offset && limit === this.frame.limit) return;
    const isResting = !limit && !this.frame.limit;
    this.frame = { offset, limit };
    if (!isResting) this.source.ask({ ...this.frame, ...this.order });
    if (limit) this.publish();
  }

  config(order: { sortKey: SortKey | undefined; asc: boolean }): void {
    this.order = order;
    this.ask();
  }

  /** Nothing for a row that isn't known. */
  getKeyByIdx(place: number): string | undefined {
    const row = this.page?.rows[place - this.page.offset];
    return row && getKey(row);
  }

  /** -1 for one that isn't known. */
  getIndex(key: string): number {
    const at = this.page?.rows.findIndex((row) => getKey(row) === key) ?? -1;
    return at < 0 ? -1 : at + this.page!.offset;
  }

  get(key: string): QuoteRow | undefined {
    return this.page?.rows.find((row) => getKey(row) === key);
  }

  /** While the user drags a row it stands where he holds it. */
  reorder(row: QuoteRow, from: number, to: number): void {
    this.held = { row, from: this.held?.from ?? from, to };
    this.publish();
  }

  commitReorder(row: QuoteRow, from: number, to: number): void {
    this.held = undefined;
    if (from !== to) this.source.move?.(row, to);
    this.publish();
  }

  /** Who shows it begins anew. */
  redraw(): void {
    this.shown = { offset: 0, rows: [] };
    this.publish();
  }

  destroy(): void {
    this.dispose();
  }

  dispose(): void {
    this.source.dispose();
    for (const events of [this.diffs, this.lengths, this.faults]) events.dispose();
  }

  private fail(reason: string): void {
    // each quote tells that quotes come
    if (reason === this.fault) return;
    this.fault = reason;
    this.faults.fire(reason);
  }

  private ask(): void {
    if (this.frame.limit) this.source.ask({ ...this.frame, ...this.order });
  }

  private take(page: RowPage): void {
    const hasOtherLength = page.total !== this.page?.total;
    this.page = page;
    if (hasOtherLength) this.lengths.fire(page.total);
    this.publish();
  }

  private publish(): void {
    const { page, frame, held } = this;
    if (!page || !frame.limit) return;
    const rowAt = (place: number): QuoteRow => {
      if (held?.to === place) return held.row;
      // what stands between both places makes room
      const back = held && place >= held.from && place < held.to ? 1 : 0;
      const on = held && place <= held.from && place > held.to ? 1 : 0;
      return page.rows[place + back - on - page.offset] ?? awaited(place);
    };
    const count = Math.max(0, Math.min(frame.limit, page.total - frame.offset));
    const after = { offset: frame.offset, rows: Array.from({ length: count }, (_, at) => rowAt(frame.offset + at)) };
    const before = this.shown;
    this.shown = after;
    for (const ops of [placesBetween(before, after), valuesBetween(before, after)]) {
      if (!isNothing(ops)) this.diffs.fire({ offset: after.offset, ops, total: page.total });
    }
  }
}
