import { type ChoiceStore, FilterCatalog, type ListFilter } from '@ob/trade';
import { accountFilters } from './accounts';
import { contractFilters } from './contracts';
import type { FilterHost } from './host';
import { instructionFilters, orderFilters } from './instructions';
import { otherFilters, securityFilters, textFilters } from './others';

export type { FilterAccount, FilterHost } from './host';

/** Every filter that the trading lists know, by its key. A list names those that it wants. */
function filtersOf(host: FilterHost, { tradeType = '', tabIndex = '' }: CatalogPlace) {
  return {
    ...accountFilters(host, String(tabIndex)),
    ...securityFilters,
    ...textFilters,
    ...instructionFilters(host),
    ...orderFilters(host),
    ...contractFilters(host),
    ...otherFilters(host, tradeType),
  } satisfies Record<string, ListFilter>;
}

export type SearchFilterKey = keyof ReturnType<typeof filtersOf>;

/** The page and the tab in it whose lists share their choices. */
export interface CatalogPlace {
  tradeType?: string;
  tabIndex?: string | number;
}

/** The name under which the choices of a place are stored, '' for a place without a name. */
export function storeNameOf({ tradeType = '', tabIndex }: CatalogPlace): string {
  if (!tradeType && tabIndex === undefined) return '';
  return `${tradeType}${tabIndex === undefined ? '' : `_${tabIndex}`}_NewSearch`;
}

export class SearchFilterCatalog extends FilterCatalog<SearchFilterKey> {
  constructor(host: FilterHost, place: CatalogPlace, store?: ChoiceStore) {
    super(filtersOf(host, place), store);
  }
}
