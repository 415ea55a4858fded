/*
 * Joins the filters of all groups into one record and hands it to the shared FilterCatalog, which
 * does the choosing and keeping. The host supplies accounts, dictionaries and the clock; the tab
 * tells the account filters which business they are for.
 */
import { type CatalogPlace, type ChoiceStore, FilterCatalog, type ListFilter } from '@ob/trade';
import { tradeAccountFilters } from './accounts';
import { contractFilters } from './contracts';
import type { FilterHost } from './host';
import { instructionFilters, orderFilters } from './instructions';
import { intentionFilters } from './intentions';
import { otherFilters, textFilters, tradeSecurityFilters } from './others';

export type { FilterHost, TradeAccount } from './host';

/** Every filter that the trading lists know, by its key. A list names those that it wants. */
function filtersOf(host: FilterHost, { tradeType = '', tabIndex = '' }: CatalogPlace) {
  // On equal keys the later spread wins without an error, so keys must differ between the groups.
  return {
    ...tradeAccountFilters(host, String(tabIndex)),
    ...tradeSecurityFilters,
    ...textFilters,
    ...instructionFilters(host),
    ...orderFilters(host),
    ...intentionFilters(host),
    ...contractFilters(host),
    ...otherFilters(host, tradeType),
  } satisfies Record<string, ListFilter>;
}

/**
 * Derived from the record, so a filter added to a group is a valid key at once.
 */
export type SearchFilterKey = keyof ReturnType<typeof filtersOf>;

export class SearchFilterCatalog extends FilterCatalog<SearchFilterKey> {
  constructor(host: FilterHost, place: CatalogPlace, store?: ChoiceStore) {
    super(filtersOf(host, place), store);
  }
}
