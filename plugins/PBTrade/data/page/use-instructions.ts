import { firmToday } from '@ob/renderer';
import { getInstrKeyID, storeEvent, type TradeRow, textOf } from '@ob/trade';
import { useEffect, useState } from 'react';
import { tradeCacheStore } from './trade-data';

/** As the firm's pushes have them now. */
export function instructionsOf(kids: readonly string[]): readonly TradeRow[] {
  return kids.map((kid) => tradeCacheStore.getInstr(kid)).filter((row) => row !== undefined);
}

/** A page that stays open overnight has those of yesterday, too. */
export function instructionsOfToday(): readonly TradeRow[] {
  const today = firmToday();
  return [...tradeCacheStore.getInstr().values()].filter(({ directdate }) => (textOf(directdate) || today) === today);
}

/** The same, drawn anew with every push. */
export function useInstructions(kids: readonly string[]): readonly TradeRow[] {
  const read = () => instructionsOf(kids);
  const [rows, setRows] = useState(read);
  useEffect(() => {
    const listening = tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => {
      if (kids.some((kid) => changed.has(kid))) setRows(read());
    });
    return () => listening.dispose();
  });
  return rows;
}

/** All that belongs to an instruction of several securities, those too that come later. */
export function useBasket(key: string): readonly TradeRow[] {
  const isOwn = (row: TradeRow) => getInstrKeyID(row) === key;
  const read = () => [...tradeCacheStore.getInstr().values()].filter(isOwn);
  const [rows, setRows] = useState(read);
  useEffect(() => {
    const listening = tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => {
      if ([...changed.values()].some(isOwn)) setRows(read());
    });
    return () => listening.dispose();
  });
  return rows;
}
