import { LangUtil } from '@ob/trade';
import type { QuickEntry } from '../../quick-orders/common/quick-entries';

const { Lang } = LangUtil;

export type TimeStyle = 1 | 2 | 3;
export const timeStyles: readonly TimeStyle[] = [1, 2, 3];

export interface ChartMenuEntry {
  title: string;
  /** What it does. A price only tells itself. */
  command?: 'own' | 'overlays' | 'draw' | TimeStyle;
  /** Orders at that price. */
  order?: QuickEntry;
  disabled?: boolean;
  checked?: boolean;
  children?: readonly ChartMenuEntry[];
}

export interface ChartMenuOffer {
  /** Whether the user has the security on his own list; nothing where there is no list. */
  isOwn: boolean | undefined;
  /** Others can be laid over it. */
  canOverlay: boolean;
  /** It has room for the drawing tools. */
  canDraw?: boolean;
  /** Under the pointer, of what can be traded. */
  price?: string | undefined;
  /** What can be ordered at it. */
  orders?: readonly QuickEntry[];
  /** How the day is drawn. */
  timestyle?: TimeStyle | undefined;
}

/** What the menu of a chart offers, in groups. */
export function chartMenu({
  isOwn,
  canOverlay,
  canDraw,
  price,
  orders = [],
  timestyle,
}: ChartMenuOffer): (readonly ChartMenuEntry[])[] {
  const first: ChartMenuEntry[] = [];
  if (isOwn !== undefined) first.push({ title: Lang(isOwn ? 'Delete' : 'Add'), command: 'own' });
  if (canOverlay) first.push({ title: Lang('StockOverlay'), command: 'overlays' });
  if (canDraw) first.push({ title: Lang('DrawLineTool'), command: 'draw' });
  const styles = timeStyles.map((command): ChartMenuEntry => {
    return { title: Lang(`TimeStyle-${command}`), command, checked: command === timestyle };
  });
  const groups = [
    first,
    price ? priceMenu(price, orders) : [],
    timestyle ? [{ title: Lang('TimeStyle'), children: styles }] : [],
  ];
  return groups.filter((group) => group.length);
}

/** What can be ordered at a price. */
export const priceMenu = (price: string, orders: readonly QuickEntry[]): ChartMenuEntry[] => [
  { title: price, disabled: true },
  ...orders.map((order) => ({ title: order.title, order })),
];
