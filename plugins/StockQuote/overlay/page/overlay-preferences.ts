import { host } from '@ob/renderer';
import { isRecord, type QuotedStock } from '@ob/trade';
import { type TimeStyle, timeStyles } from '../../detail/common/chart-menu';
import { overlaysOf, withOverlays } from '../common/overlays';

// What the user has chosen for charts: what lies over them, and how those of one day are drawn.

const OVERLAYS = 'StockQuote:overlays';
const TIME = 'StockQuote:time';

type Key = Pick<QuotedStock, 'market' | 'code'>;

export const getOverlays = (stock: Key) => overlaysOf(host.privateStorage.getItem(OVERLAYS), stock);
export const saveOverlays = (stock: Key, list: readonly QuotedStock[]) =>
  host.privateStorage.setItem(OVERLAYS, withOverlays(host.privateStorage.getItem(OVERLAYS), stock, list));

export function getTimeStyle(): TimeStyle {
  const saved = host.privateStorage.getItem(TIME);
  return timeStyles.find((one) => isRecord(saved) && saved['timestyle'] === one) ?? 1;
}
export const saveTimeStyle = (timestyle: TimeStyle) => host.privateStorage.setItem(TIME, { timestyle });
