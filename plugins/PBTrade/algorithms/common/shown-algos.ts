import { recordsIn, type TradeRow, textOf } from '@ob/trade';

/** Under which the user's choice is stored, together with what he filled in for algorithms. */
export const SHOWN = 'algoShowSetting';

/** Whether the user wants an algorithm in the lists of his forms. */
export interface AlgoShown extends TradeRow {
  readonly algoName: string;
  readonly algoId: string;
  readonly isHide: boolean;
}

export function shownAlgos(ids: readonly string[], stored: unknown, nameOf: (id: string) => string): AlgoShown[] {
  const known = recordsIn(stored);
  return ids.map((algoId) => {
    const isHide = known.some((one) => textOf(one['algoId']) === algoId && Boolean(one['isHide']));
    return { algoName: nameOf(algoId), algoId, isHide };
  });
}

export function hiddenAlgos(stored: unknown): ReadonlySet<string> {
  const hidden = recordsIn(stored).filter(({ isHide }) => isHide);
  return new Set(hidden.map(({ algoId }) => textOf(algoId)));
}
