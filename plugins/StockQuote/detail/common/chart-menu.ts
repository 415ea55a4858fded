import { LangUtil } from '@ob/trade';

const { Lang } = LangUtil;

export type TimeStyle = 1 | 2 | 3;
export const timeStyles: readonly TimeStyle[] = [1, 2, 3];

export interface ChartMenuEntry {
  title: string;
  /** What it does. A price only tells itself. */
  command?: 'own' | 'overlays' | 'draw' | TimeStyle;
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
  /** How the day is drawn. */
  timestyle?: TimeStyle | undefined;
}

/** What the menu of a chart offers, in groups. */
export function chartMenu({
  isOwn,
  canOverlay,
  canDraw,
  price,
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
    price ? [{ title: price, disabled: true }] : [],
    timestyle ? [{ title: Lang('TimeStyle'), children: styles }] : [],
  ];
  return groups.filter((group) => group.length);
}
