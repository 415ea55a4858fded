import { type QuoteTick, StockTick } from '@ob/charts';
import { useEffect, useEffectEvent, useState } from 'react';
import { countNewer, lastMoment, takeOlder } from '../common/trades';

interface AllTrades {
  /** From the newest one at the begin on, as far back as anybody has looked. They stand still. */
  held: readonly QuoteTick[];
  newest?: QuoteTick | undefined;
  /** How many have come since. */
  fresh: number;
  /** There are no older ones. */
  isWhole: boolean;
  /** The list that was asked for has come. A single new trade may be there before it. */
  isBegun: boolean;
}

/** So many of those that count as new may have been in the list already: none must be missing between two pages. */
const SPARE = 5;
const nothing: AllTrades = { held: [], fresh: 0, isWhole: false, isBegun: false };

/** The day's trades, of which the first so many are wanted: 0 until that is known. Another `turn` begins with the newest. */
export function useAllTrades(market: string, code: string, wanted: number, turn: number) {
  const [trades, setTrades] = useState(nothing);
  const [failure, setFailure] = useState('');
  const { held, isWhole } = trades;
  const isSized = wanted > 0;

  const hear = useEffectEvent((heard: readonly QuoteTick[], asked: number) => {
    setFailure('');
    setTrades((before) => {
      const newest = heard[0] ?? before.newest;
      const isList = heard.length !== 1;
      if (!before.isBegun && (isList || !before.newest)) {
        return { held: heard, newest, fresh: 0, isWhole: isList && heard.length < asked, isBegun: isList };
      }
      return { ...before, newest, fresh: before.fresh + countNewer(heard, before.newest) };
    });
  });
  const begin = useEffectEvent((ticks: StockTick) => {
    const asked = wanted;
    ticks.onUpdate((heard) => hear(heard, asked));
    ticks.onFailure(setFailure);
    ticks.set(market, code, undefined, asked);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each turn begins anew
  useEffect(() => {
    if (!isSized) return;
    const ticks = new StockTick();
    begin(ticks);
    return () => {
      ticks.destroy();
      setTrades(nothing);
    };
  }, [market, code, isSized, turn]);

  const fetchOlder = useEffectEvent((ticks: StockTick) => {
    const again = lastMoment(held) + SPARE;
    const count = wanted - held.length + again;
    ticks.onUpdate((page) => setTrades((before) => ({ ...before, ...takeOlder(before, page, { count, again }) })));
    ticks.onFailure(setFailure);
    ticks.set(market, code, undefined, count, Math.max(0, held.length + trades.fresh - again), false);
  });
  const isShort = held.length > 0 && held.length < wanted && !isWhole;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what came may not have been enough
  useEffect(() => {
    if (!isShort || failure) return;
    const ticks = new StockTick();
    fetchOlder(ticks);
    return () => ticks.destroy();
  }, [isShort, held, failure]);

  return { ...trades, failure };
}
