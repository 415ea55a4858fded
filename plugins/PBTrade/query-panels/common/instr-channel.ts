import { Emitter, type TradeRow } from '@ob/trade';

/** What cells ask of the list that they stand in. */
export type TableAction =
  | { readonly action: 'cancelInstr'; readonly rows: TradeRow[] }
  /** `isGroup`: the row of a basket. */
  | { readonly action: 'reviewClick'; readonly row: TradeRow };

/** One for the window. Lists listen while they are there. */
export const actionFromTable = new Emitter<TableAction>();
