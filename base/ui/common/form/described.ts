import { runInAction } from 'mobx';
import type { FieldSpec } from './field';
import type { Form } from './form';

// Forms that the firm describes while the terminal runs. Who gets a description reads from it which fields it has, in the
// words below; what each kind of field is filled in with, and what it can hold, stands in one table for all of them.

export interface DescribedField {
  readonly name: string;
  readonly label: string;
  readonly kind: DescribedKind;
  readonly placeholder?: string;
  /** Of a select. */
  readonly options?: readonly { readonly value: string; readonly label: string }[];
}

export type DescribedKind = 'price' | 'quantity' | 'select';

interface Kind {
  props?(field: DescribedField): object;
  /** Why a value that was filled in can't stand in the field, or ''. */
  faultOf(value: string, field: DescribedField): string;
}

const kinds: Readonly<Record<DescribedKind, Kind>> = {
  price: { faultOf: (value, { label }) => (Number(value) >= 0 ? '' : `请输入正确的${label}`) },
  quantity: {
    props: () => ({ decimals: 0, unit: '' }),
    faultOf: (value, { label }) => (Number(value) > 0 && Number.isInteger(Number(value)) ? '' : `请输入正确的${label}`),
  },
  select: {
    props: ({ options = [], placeholder }) => ({ options, placeholder: placeholder || '请选择' }),
    faultOf: (value, { options = [], label }) =>
      options.some((option) => option.value === value) ? '' : `请选择${label}`,
  },
};

/** A description knows no field that may stay empty: what it lists is to be filled in. */
function specOf(field: DescribedField): FieldSpec<unknown, Form> {
  const { name, label, kind, placeholder } = field;
  const { props, faultOf } = kinds[kind];
  return {
    ...{ name, label, kind, required: kind === 'select' ? `请选择${label}` : true },
    props: { ...(placeholder && { placeholder }), ...props?.(field) },
    validators: [(value) => faultOf(String(value), field)],
  };
}

/**
 * Gives a form the fields of a description in place of those of the one before. What was filled in stays where the same
 * field can still hold it, and goes everywhere else.
 */
export function describeForm(
  form: Form,
  next: readonly DescribedField[],
  before: readonly DescribedField[] = [],
): void {
  const kept = next.filter(({ name, kind }) => before.some((field) => field.name === name && field.kind === kind));
  runInAction(() => {
    const values = kept.map((field) => [field, String(form.$(field.name).value)] as const);
    form.remove(...before.map(({ name }) => name));
    form.add(...next.map(specOf));
    for (const [field, value] of values) {
      if (value && !kinds[field.kind].faultOf(value, field)) form.$(field.name).value = value;
    }
  });
}

/** What a field holds, in the words that its user chose it by. */
export function shownValue({ options }: DescribedField, value: unknown): string {
  return options?.find((option) => option.value === value)?.label ?? String(value ?? '');
}
