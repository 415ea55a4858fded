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
  // the back office
  '12000000-A': 'people',
  '20000000-B': 'box',
  '68030000-J': 'register',
  '99001001-F': 'database',
  '13020000-G': 'sliders',
  '18000000-H': 'activity',
  '13000000-I': 'screen',
  Risk: 'shield',
  InforManagement: 'paper',
  TradeMonitor: 'eye',
  MULTI_T0: 'upDown',
};

export function EntryIcon({ id }: { id: string }) {
  return <Icon name={entryIcons[id] ?? 'page'} />;
}
