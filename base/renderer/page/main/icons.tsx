import { Icon, type IconName } from '../../../ui/page/kit/icons';

/** By the entry of the plugin bar. */
const entryIcons: Readonly<Record<string, IconName>> = {
  LEVEL2: 'quote',
  StockQuote: 'quote',
  FundResearch: 'fund',
  FundStore: 'fund',
  searchReport: 'paper',
  PBTrade: 'trade',
  T0Trade: 'fast',
  Strategy: 'strategy',
  QXQUANT: 'formula',
  Query: 'search',
  BONDMANAGE: 'lend',
  POSTINVEST: 'bars',
  Operation: 'bars',
  TRADINGBOX: 'box',
};

export function EntryIcon({ id }: { id: string }) {
  return <Icon name={entryIcons[id] ?? 'page'} />;
}
