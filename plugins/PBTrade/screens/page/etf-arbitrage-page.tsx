import { type MenuPageProps, MenuView } from '@ob/renderer';

/** ETF arbitrage has a page and a process of its own, so that its prices don't slow the trading window down. */
export default function EtfArbitragePage({ menuid, isShown }: MenuPageProps) {
  return isShown && <MenuView menuId={menuid} page="ETFArbitrage" />;
}
