import { combType, type TradeRow, textOf } from '@ob/trade';
import type { Indicator, Parameter } from './factors';

// What the firm tells of its factors and classes, as texts: codes come as numbers or texts.

const texts = <Name extends string>(row: TradeRow, names: readonly Name[]) =>
  Object.fromEntries(names.map((name) => [name, textOf(row[name])])) as Record<Name, string>;

const own = ['risk_form', 'toolbar_type', 'detail_type', 'risk_type'] as const;

export const readIndicator = (row: TradeRow): Indicator =>
  texts(row, [...own, 'detail_name', 'support_range', 'remark', 'factor_type']);

export const readParameter = (row: TradeRow): Parameter =>
  texts(row, [...own, 'param_id', 'paramname', 'dictitem', 'defaultvalue', 'dispsno', 'status', 'datatype']);

/** Of which classes one is made. */
export const composedOf = (rows: readonly TradeRow[]): string => {
  const on = (type: string) =>
    rows.filter((row) => textOf(row['comb_type']) === type).map((row) => textOf(row['class_name']));
  const [union, except, inter] = [combType.union, combType.except, combType.inter].map(on) as [...string[][]];
  const sum = (names: readonly string[] = [], sign = ' + ') =>
    names.length > 1 ? `( ${names.join(sign)} )` : (names[0] ?? '');
  return [sum(union), inter?.length && `∩ ${sum(inter)}`, except?.length && `- ${sum(except)}`]
    .filter(Boolean)
    .join(' ');
};
