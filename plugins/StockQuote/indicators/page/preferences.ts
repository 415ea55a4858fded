/*
 * Keeps three lists in the host's private storage, each under its own key. Reading goes through
 * checks that fall back to built-in values, so callers get a usable list even when nothing is
 * stored. Nothing is cached: each read asks the storage again, and so sees the last write.
 */
import { type IndicatorConf, type IndicatorKey, IndicatorType, indicatorConf } from '@ob/charts';
import { host } from '@ob/renderer';
import { type IndexEntry, savedOr, shownOr } from '../common/saved';

// What the user has chosen of the indicators: how each is worked out and drawn, and which are offered.

const CONF = 'StockQuote:indexConf';
const LIST = 'StockQuote:index';
const SHOWN = 'StockQuote:shownIndex';

const builtInConf: readonly IndicatorConf[] = indicatorConf.map(({ type, label, param, line }) => ({
  ...{ type, label, param, line },
}));
export const defaultIndex: readonly IndexEntry[] = indicatorConf.map(({ type, label, name }) => ({
  ...{ type, label, name, hide: false },
}));

/**
 * The check looks at the length and at the first entry only: with 20 indicators built in, a stored
 * list of 19 is dropped as a whole.
 */
export const getIndexConf = () => savedOr(host.privateStorage.getItem(CONF), builtInConf, ['type', 'label']);
export const getIndex = () => savedOr(host.privateStorage.getItem(LIST), defaultIndex, ['type']);
export const setIndex = (list: readonly IndexEntry[]) => host.privateStorage.setItem(LIST, list);

export function builtIn(type: number, label: string): IndicatorConf | undefined {
  return builtInConf.find((one) => one.type === type && one.label === label);
}

/**
 * Stores the whole list with one entry exchanged, so the first save writes the defaults of the
 * others too. A conf that matches no type and label changes nothing.
 */
export function saveConf(conf: IndicatorConf): void {
  const isIt = ({ type, label }: IndicatorConf) => type === conf.type && label === conf.label;
  host.privateStorage.setItem(
    CONF,
    getIndexConf().map((one) => (isIt(one) ? conf : one)),
  );
}

/**
 * Used only while no list is stored. Once a user has switched everything off, the empty list
 * stands.
 */
const begun: readonly IndicatorKey[] = [
  { label: 'MA', type: IndicatorType.main },
  { label: 'VOL', type: IndicatorType.sub },
  { label: 'MACD', type: IndicatorType.sub },
];

/** Those that are switched on, in all charts of bars. */
export const getShown = () => shownOr(host.privateStorage.getItem(SHOWN), defaultIndex, begun);
export const saveShown = (indexes: readonly IndicatorKey[]) => host.privateStorage.setItem(SHOWN, indexes);
