/*
 * Builds field specs for operation forms and keeps the two ways of typing a term in step. Numbers
 * have a minimum of 0 and a fixed count of decimals; the start value is blank unless the caller
 * gives one.
 */
import type { Case, OperationField } from './operation';

// Fields that operations share.

export const YUAN = '元';

export const count = (name: string, label: string, unit: string, value = ''): OperationField => ({
  ...{ name, label, kind: 'number', value, props: { decimals: 0, unit, min: 0 } },
});
export const money = (name: string, label: string, value = ''): OperationField => ({
  ...{ name, label, kind: 'number', value, props: { decimals: 2, unit: YUAN, min: 0 } },
});
/**
 * The name is fixed to `price`, so one form has room for one such field.
 */
export const rate = (label: string, decimals: number, value = ''): OperationField => ({
  ...{ name: 'price', label, kind: 'number', value, props: { decimals, unit: '%', min: 0 } },
});
/**
 * Options follow `Object.entries`: codes that look like whole numbers come first, in ascending
 * order, however `texts` was written.
 */
export const choice = (name: string, label: string, texts: Readonly<Record<string, string>>, value: string) => ({
  ...{ name, label, kind: 'radio', value },
  props: { joined: true, options: Object.entries(texts).map(([code, text]) => ({ value: code, label: text })) },
});
export const remark: OperationField = { name: 'buybackRemark', label: '申报备注', props: { maxLength: 100 } };

/** A term is typed as days, or as the day on which it ends. */
export const term = (label: string, endLabel: string): readonly OperationField[] => [
  { name: 'buybackDays', label, kind: 'number', props: { decimals: 0, unit: '天', min: 0 } },
  { name: 'buybackMatchdate', label: endLabel, kind: 'date' },
];
/**
 * Keys must match the field names of `term`, as `OperationForm` looks handlers up by name. Each
 * returns only the other field, counted from `today`.
 */
export const followTerm = {
  buybackDays: (days: unknown, { calc, today }: Case) => ({
    buybackMatchdate: calc.getBuybackMatchdate({ from: today, days }),
  }),
  buybackMatchdate: (to: unknown, { calc, today }: Case) => ({
    buybackDays: calc.getBuybackDays({ from: today, to }),
  }),
};
