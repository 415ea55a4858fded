import { type DayListsHost, followDayLists, publishedDay } from '../../core/common/day-lists';
import { type Disposable, DisposableStore, type Event } from '../../core/common/lifecycle';

export interface DaysWithoutTradeHost extends Omit<DayListsHost, 'tellOld'> {
  /** With the id of each plugin that is there now. */
  readonly onPluginLoaded: Event<string>;
  isLoggedIn(): boolean;
}

/**
 * The trading plugin reads anew each morning what holds for a day, from the day after it was loaded. The back office hasn't got
 * it, and others may have opened nothing that needs it since the day before: whoever writes a rule finds the shares that are
 * listed today all the same, and whoever goes on to trade finds today's limits.
 */
export function followDaysWithoutTrade({
  onPluginLoaded,
  isLoggedIn,
  lists,
  ...host
}: DaysWithoutTradeHost): Disposable {
  const owned = new DisposableStore();
  let tradeSince = '';
  owned.add(
    onPluginLoaded((id) => {
      if (id === 'PBTrade') tradeSince ||= publishedDay(host.now());
    }),
  );
  const isTrades = () => tradeSince !== '' && tradeSince < publishedDay(host.now());
  // they are looked at when a day begins. Who logs in later than that gets them by his login, and would load all of it twice
  const own = { [Symbol.iterator]: () => (isTrades() || !isLoggedIn() ? [] : lists)[Symbol.iterator]() };
  owned.add(followDayLists({ ...host, lists: own }));
  return owned;
}
