// The package `@ob/overview`, as plugins import it: what products are worth and how they went, in one set of figures for the
// window.

export { shown, sumOf } from '../common/asset-classes';
export { FundOverviewInfo, type Product } from '../common/fund-info';
export { QueryType } from '../common/overview-api';
export { AccountRefreshButton } from './account-refresh-button';
export { AssetFlow } from './asset-flow';
export { AssetPanel } from './asset-panel';
export { AssetBenchmarkSelector, AssetTendency } from './asset-tendency';
export { MyProducts } from './products';
export { assetDirection, fundOverviewApi, fundOverviewInfo } from './stores';
