import { type Clock, DisposableStore, type LiveRecords } from '@ob/trade';

const LOOK = 60_000;

/** Records that belong here or there by the day: with a new one all are looked at anew. Terminals stay on overnight. */
export const byDay = (
  records: LiveRecords,
  { clock, today }: { readonly clock: Pick<Clock, 'every'>; today(): string },
): LiveRecords => ({
  ...records,
  onNote(listener) {
    const owned = new DisposableStore();
    if (records.onNote) owned.add(records.onNote(listener));
    let day = today();
    owned.add(
      clock.every(LOOK, () => {
        if (day === today()) return;
        day = today();
        listener(true);
      }),
    );
    return owned;
  },
});
