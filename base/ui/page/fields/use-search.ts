import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Event } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';

/** At once from what is at hand, or later from elsewhere. */
export type Search<T> = (text: string) => readonly T[] | Promise<readonly T[]>;

export interface Found<T> {
  /** What they were found by. */
  text: string;
  items: readonly T[];
  isSearching: boolean;
  hasFailed: boolean;
}

const nothing = { text: '', items: [], isSearching: false, hasFailed: false };

/**
 * Looks for what is typed. Only the answer to the latest question counts, whenever it comes. After `news` it looks again:
 * a view gets from its window what it did not know at first.
 */
export function useSearch<T>(search: Search<T>, news?: Event<unknown>): Found<T> & { ask(text: string): Found<T> } {
  const [found, setFound] = useState<Found<T>>(nothing);
  const turn = useRef(0);
  const ask = (text: string): Found<T> => {
    const mine = ++turn.current;
    const tell = (now: Found<T>) => {
      if (mine === turn.current) setFound(now);
      return now;
    };
    const fail = (error: unknown) => {
      processLog.error('[search] no answer for what was typed', error);
      return tell({ ...nothing, text, hasFailed: true });
    };
    if (!text) return tell(nothing);
    try {
      const answer = search(text);
      if (!(answer instanceof Promise)) return tell({ ...nothing, text, items: answer });
      answer.then((items) => tell({ ...nothing, text, items }), fail);
      return tell({ ...nothing, text, isSearching: true });
    } catch (error) {
      return fail(error);
    }
  };
  const askAgain = useEffectEvent(() => found.text && !found.isSearching && ask(found.text));
  useEffect(() => {
    const listening = news?.(() => askAgain());
    return () => listening?.dispose();
  }, [news]);
  return { ...found, ask };
}
