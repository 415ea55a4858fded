import { isObservableArray, observe } from 'mobx';
import type { Clock } from '../../../core/common/clock';
import { type Disposable, DisposableStore, toDisposable } from '../../../core/common/lifecycle';
import type { GridProps } from './grid-config';
import type { RowIndex } from './row-index';
import { type Change, GridData } from './row-store';
import { defaultPrimaryID, type GridRow } from './types';

type Data = GridProps['data'];

/** Feeds an index from what a grid was given: a row store, an observable list, or plain rows. */
export class DataSource {
  private readonly owned = new DisposableStore();
  private data: Data;

  constructor(
    private readonly index: RowIndex,
    private readonly clock: Clock,
  ) {}

  /** The rows whose changes come by themselves. */
  get store(): GridData | undefined {
    return this.data instanceof GridData ? this.data : undefined;
  }

  /** Plain rows are read again each time: their owner may have changed them in place. */
  use(data: Data, { mode, debounce = 50 }: Pick<GridProps, 'mode' | 'debounce'>): void {
    const isSame = data === this.data;
    if (isSame && (data === undefined || data instanceof GridData || isObservableArray(data))) return;
    const loading = { reset: mode !== 'increment', merge: true };
    this.owned.clear();
    this.data = data;
    if (data instanceof GridData) {
      this.owned.add(data.onUpdate(({ changes, reset }) => this.index.load(changes, { reset })));
      this.index.load(data.everything, { reset: true });
      return;
    }
    this.index.load(changesOf(data), loading);
    if (!isObservableArray(data)) return;
    let reload: Disposable | undefined;
    const changed = () => {
      reload ??= this.clock.after(debounce, () => {
        reload = undefined;
        this.index.load(changesOf(data as readonly GridRow[]), loading);
      });
    };
    this.owned.add(toDisposable(observe(data, changed)));
    this.owned.add({ dispose: () => reload?.dispose() });
  }

  /** Lets go of the data; `use` takes them up again. */
  clear(): void {
    this.owned.clear();
    this.data = undefined;
  }
}

/** Plain rows, by the usual key. */
function changesOf(data: Exclude<Data, GridData>): Change[] {
  const rows = Array.isArray(data) ? (data as readonly GridRow[]) : Object.values(data ?? {});
  return rows.map((row, position) => {
    const key = row[defaultPrimaryID];
    const id = key === undefined || key === null || key === '' ? String(position) : String(key);
    return { action: 'add', id, data: row, reverse: false };
  });
}
