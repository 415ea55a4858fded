import type { MenuPageProps } from '../../screens/page/menu-pages';
import { screens } from './fast-host';
import { UserDesk } from './fast-page';

/** The same for who buys and sells a holding within the day. */
export default function DayTradePage({ isShown }: MenuPageProps) {
  return <UserDesk screen={screens.dayTrade} isShown={isShown} />;
}
