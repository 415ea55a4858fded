import { type TradeRow, textOf } from '@ob/trade';
import type { Indicator, Parameter } from './factors';

// What the firm tells of its factors and classes, as texts: codes come as numbers or texts.

const texts = <Name extends string>(row: TradeRow, names: readonly Name[]) =>
  Object.fromEntries(names.map((name) => [name, textOf(row[name])])) as Record<Name, string>;

const own = ['risk_form', 'toolbar_type', 'detail_type', 'risk_type'] as const;

export const readIndicator = (row: TradeRow): Indicator =>
  texts(row, [...own, 'detail_name', 'support_range', 'remark', 'factor_type']);

export const readParameter = (row: TradeRow): Parameter =>
  texts(row, [...own, 'param_id', 'paramname', 'dictitem', 'defaultvalue', 'dispsno', 'status', 'datatype']);
