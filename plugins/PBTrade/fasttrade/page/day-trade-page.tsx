import type { MenuPageProps } from '@ob/renderer';
import { FastDeskView } from './fast-desk-view';
import { screens } from './fast-host';

/** The same for who buys and sells a holding within the day. */
export default function DayTradePage({ isShown }: MenuPageProps) {
  return <FastDeskView screen={screens.dayTrade} isShown={isShown} />;
}
