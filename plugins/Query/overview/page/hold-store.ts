/*
 * Creates the one `HoldDetailStore` that the overview's components share, and ties it to the fund
 * API, the system clock and the plugin's settings.
 */
import { fundOverviewApi, QueryType } from '@ob/overview';
import { host } from '@ob/renderer';
import { systemClock } from '@ob/trade';
import { HoldDetailStore } from '../common/hold-detail';

/**
 * Looked up at each use, so nothing is read from `host.configs` while the module loads.
 */
const settings = () => host.configs.getInstance('FundOverview_HoldDetail', true, 'Query');

export const holdDetail = new HoldDetailStore({
  clock: systemClock,
  holdings: (fundid) => fundOverviewApi.queryFundOverview(fundid, QueryType.holdings),
  units: (fundid) => fundOverviewApi.queryFundOverview(fundid, QueryType.units),
  settings: {
    get: (key) => settings().get(key),
    set: (key, value, isSaved) => settings().set(key, value, isSaved),
  },
});
