// How the user has sorted the lists of this window. A list that is made anew begins so.

export type GridType = 'QuoteList' | 'MyStockList' | 'PlateList' | 'MyStockListPanel' | 'RecentStockList';
/** A place in `SORT_TYPE`, or a column's id. */
export type SortKey = number | string;

type Sorted = 'Quote' | 'Plate' | 'PlateStock' | 'MyStock';
type SortMemory = { [list in Sorted as `${list}_key`]?: SortKey } & { [list in Sorted as `${list}_asc`]: boolean } & {
  [list in Sorted as `${list}_isSorted`]: boolean;
};

export const sortMemory: SortMemory = {
  ...{ Quote_key: 1, Quote_asc: true, Quote_isSorted: false },
  ...{ Plate_key: 9, Plate_asc: false, Plate_isSorted: false },
  ...{ PlateStock_key: 9, PlateStock_asc: false, PlateStock_isSorted: false },
  ...{ MyStock_asc: false, MyStock_isSorted: false },
};

/** Under which name a list is remembered; nothing for those that aren't. */
function nameOf(gridType: GridType | undefined, market: string | undefined): Sorted | undefined {
  if (gridType === 'QuoteList') return market === 'sect' ? 'PlateStock' : 'Quote';
  return gridType === 'PlateList' ? 'Plate' : gridType === 'MyStockList' ? 'MyStock' : undefined;
}

/** Without a key it is in its own order again. */
export function rememberSort(
  gridType: GridType | undefined,
  market: string | undefined,
  key: SortKey | undefined,
  asc: boolean,
): void {
  const name = nameOf(gridType, market);
  if (name)
    Object.assign(sortMemory, { [`${name}_key`]: key, [`${name}_asc`]: asc, [`${name}_isSorted`]: key !== undefined });
}

export function rememberedSort(gridType: GridType | undefined, market: string | undefined) {
  const name = nameOf(gridType, market);
  const key = name && sortMemory[`${name}_isSorted`] ? sortMemory[`${name}_key`] : undefined;
  return key === undefined ? undefined : { key, asc: sortMemory[`${name!}_asc`] };
}
