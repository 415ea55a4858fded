import { type TradeRow, textOf } from '@ob/trade';

/** An option that stands before the others. */
export interface TopItem {
  readonly value: string;
  readonly label: string;
}

/** How a field's control behaves, by names in small letters: as the firm says it, or a page (`fe_…`). */
export interface CtrlStyles {
  readonly [name: string]: unknown;
  readonly nullable?: boolean;
  readonly enabled?: boolean;
  readonly visible?: boolean;
  readonly topitem?: TopItem;
}

/** "true" and "false" in any case. */
const booleans: Readonly<Record<string, boolean>> = { true: true, false: false };
const sameLimits = [
  ['max', 'maxvalue'],
  ['min', 'minvalue'],
] as const;

const limitsIn = (styles: CtrlStyles): CtrlStyles =>
  Object.fromEntries(
    sameLimits.flatMap(([short, long]) => {
      const limit = styles[short] ?? styles[long];
      return limit === undefined ? [] : [short, long].map((name) => [name, limit]);
    }),
  );

/** What a choice elsewhere changes in a control, under each name that it goes by. */
export const sameStyles = (styles: CtrlStyles): CtrlStyles => ({
  ...(typeof styles['readonly'] === 'boolean' && { enabled: !styles['readonly'] }),
  ...styles,
  ...limitsIn(styles),
});

/** Reads "max=100;nullable=false;topitemtext=*|全部". */
export function formatCtrlStyles(text: unknown): CtrlStyles {
  const styles: Record<string, unknown> = {};
  for (const part of textOf(text).split(';')) {
    const [name = '', ...rest] = part.split('=').map((one) => one.trim());
    if (!name) continue;
    const value = rest.join('=');
    styles[name.toLowerCase()] = booleans[value.toLowerCase()] ?? value;
  }
  const [value = '', label = ''] = textOf(styles['topitemtext']).split('|');
  if (label) styles['topitem'] = { value, label: `${value} - ${label}` };
  Object.assign(styles, limitsIn(styles));
  if (styles['datlen'] !== undefined) styles['maxlength'] ??= styles['datlen'];
  return styles;
}

/**
 * All that is said of a field's control, also kept with the field. It is required when its style says so, or when the field may
 * not be empty, however that is written.
 */
export function formatLbminCtrlStyles(field: TradeRow & { ctrlstyles?: CtrlStyles }, isReused = true): CtrlStyles {
  const given = (isReused && field.ctrlstyles) || formatCtrlStyles(field['ctrlstyle']);
  const { datalen, allownull, paramtype, status } = field;
  const mayBeEmpty = allownull === undefined || allownull === '' || Number(allownull) !== 0;
  const isOff = given.enabled === false || given['readonly'] === true;
  const styles = {
    ...given,
    ...(Number(datalen) > 0 && given['maxlength'] === undefined && { maxlength: datalen }),
    nullable: given.nullable ?? mayBeEmpty,
    enabled: !(isOff || paramtype === 'U' || Number(status) > 1),
  };
  field.ctrlstyles = styles;
  return styles;
}
