import {
  type Disposable,
  DisposableStore,
  type ListSource,
  type SourceTarget,
  type TradeRow,
  toDisposable,
} from '@ob/trade';
import { GridData } from '@ob/ui';
import { reaction } from 'mobx';
import { useEffect, useState } from 'react';

/** Of keys that follow each other only the last one is reckoned with. */
const TYPING = 100;

/** Rows for a grid that follow whatever `read` reads of `form`. */
export function useFollowedRows<Form>(form: Form, read: (form: Form) => readonly TradeRow[]): GridData {
  const [data] = useState(() => new GridData());
  useEffect(
    () =>
      follow(
        () => read(form),
        (rows) => data.replace([...rows]),
      ),
    [data, form, read],
  );
  return data;
}

const follow = (read: () => readonly TradeRow[], take: (rows: readonly TradeRow[]) => void) =>
  reaction(read, take, { fireImmediately: true, delay: TYPING });

/** The same for a list. `watch` is what else has to be done while somebody sees it. */
export function followedSource(
  read: () => readonly TradeRow[],
  watch?: (target: SourceTarget) => Disposable,
): ListSource {
  return {
    open(target) {
      let watching: DisposableStore | undefined;
      const see = (isSeen: boolean) => {
        watching?.dispose();
        watching = isSeen ? new DisposableStore() : undefined;
        watching?.add(toDisposable(follow(read, (rows) => target.rows.replace([...rows], target.accepts))));
        if (watch) watching?.add(watch(target));
      };
      see(true);
      return { see, dispose: () => see(false) };
    },
  };
}
