import { User } from '../../backend/page/backend';
import { host } from '../../host/page/host';
import { isLightMode } from '../../renderer/page/light-mode';
import { CacheStore } from '../../renderer/page/market';
import { type CatalogPlace, type ChoiceStore, FilterCatalog, storeNameOf } from '../common/filter-catalog';
import type { ListDescription } from '../common/list';
import { ListPage, ListPages } from '../common/list-page';
import { type SharedFilterKey, sharedFilters } from '../common/shared-filters';

/** Every list of the window, by its name. */
export const listPages = new ListPages(() => User.PB_USERINFO.uid);

/** As fast as the user wants the window to be. */
export const newList = (list: ListDescription, catalog: FilterCatalog): ListPage =>
  new ListPage(list, catalog, { isLightMode: isLightMode() });

/** What a place's user has chosen there before. */
export function storedChoices(place: CatalogPlace): ChoiceStore | undefined {
  const name = storeNameOf(place);
  return name ? host.configs.getInstance(name, true) : undefined;
}

const sharedCatalog = (place: CatalogPlace) =>
  new FilterCatalog(
    sharedFilters(() => CacheStore.getAllAsset()),
    storedChoices(place),
  );

/** A list of the window with what its user has chosen there. One that belongs to something else is no list of the window. */
export function pageOf(id: string, describe: () => ListDescription<SharedFilterKey>): ListPage;
/** The same for filters that others don't have. */
export function pageOf<Key extends string>(
  id: string,
  describe: () => ListDescription<Key>,
  catalog: (place: CatalogPlace) => FilterCatalog<Key>,
): ListPage;
export function pageOf(
  id: string,
  describe: () => ListDescription,
  catalog: (place: CatalogPlace) => FilterCatalog = sharedCatalog,
): ListPage {
  return listPages.get(id, () => newList(describe(), catalog({ tabIndex: id })));
}
