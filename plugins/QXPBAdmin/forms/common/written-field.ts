import { type TradeRow, textOf } from '@ob/trade';
import type { LbminField, SelectOption } from './definitions';

/** A field of a form that the terminal writes itself. One with a dictionary lets its user choose. */
export const fieldOf = (paramname: string, caption: string, more: TradeRow = {}): LbminField => ({
  ...{ paramname, caption, ctrltype: textOf(more['dictitem']) ? '3' : '0', paramtype: 'S', datalen: 60 },
  ...more,
});

/** Nothing chosen has a name of its own: "全部". */
export const orNothing = (label: string) => ({
  getSelectOptions: (options: readonly SelectOption[]): readonly SelectOption[] => [{ value: '', label }, ...options],
});
