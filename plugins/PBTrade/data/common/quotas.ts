import { MainFlag, marketType, numberOf, PBDicts, type TradeRow, textOf } from '@ob/trade';

// How much of new issues an account may ask for. Its shareholder card at each exchange tells it (`newstkqty`), in Shanghai
// for the STAR market too (`newstiqty`); of several cards the main one. What the firm hasn't told is unknown, and not 0.

export interface Quotas {
  sh?: number;
  sz?: number;
  sti?: number;
}

/** By project. */
export function quotasOf(cards: readonly TradeRow[]): ReadonlyMap<string, Quotas> {
  const all = new Map<string, Quotas>();
  const isMain = (card: TradeRow) => textOf(card[PBDicts.FN_EX_MAINFLAG]) === MainFlag.main;
  for (const card of [...cards.filter((one) => !isMain(one)), ...cards.filter(isMain)]) {
    const market = textOf(card[PBDicts.FN_MARKET]);
    // cards of other markets have the same columns, with nothing in them or 0
    if (market !== marketType.sh && market !== marketType.sz) continue;
    const project = textOf(card[PBDicts.FN_PROJECTID]);
    const quotas = all.get(project) ?? {};
    all.set(project, quotas);
    const own = toldOf(card['newstkqty']);
    if (own !== undefined) quotas[market === marketType.sz ? 'sz' : 'sh'] = own;
    const sti = market === marketType.sh ? toldOf(card['newstiqty']) : undefined;
    if (sti !== undefined) quotas.sti = sti;
  }
  return all;
}

function toldOf(value: unknown): number | undefined {
  const quota = textOf(value).trim() === '' ? Number.NaN : numberOf(value);
  return Number.isNaN(quota) ? undefined : quota;
}
