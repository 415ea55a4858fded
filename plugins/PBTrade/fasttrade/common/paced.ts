import { type Clock, type Disposable, type LiveRecords, type TradeRow, toDisposable } from '@ob/trade';

/** The same records for a list that takes in what changes only so often, in milliseconds. */
export function paced(records: LiveRecords, every: () => number, clock: Clock): LiveRecords {
  return {
    ...records,
    onChange(listener) {
      let changed: TradeRow[] = [];
      let waiting: Disposable | undefined;
      const tell = () => {
        const rows = changed;
        [changed, waiting] = [[], undefined];
        listener(rows);
      };
      const listening = records.onChange((rows) => {
        for (const row of rows) changed.push(row);
        waiting ??= clock.after(every(), tell);
      });
      return toDisposable(() => {
        listening.dispose();
        waiting?.dispose();
      });
    },
  };
}
