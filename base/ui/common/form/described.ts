import { runInAction } from 'mobx';
import type { FieldSpec } from './field';
import type { Form } from './form';

// Forms that the firm describes while the terminal runs. Who gets a description reads from it which fields it has, in the
// words below; what each kind of field is filled in with, and what it can hold, stands in one table for all of them.

/** What else a description says of a field goes to the form as it is: whether it may stay empty, what it begins with, its limits. */
export interface DescribedField
  extends Pick<FieldSpec<unknown, Form>, 'value' | 'output' | 'required' | 'disabled' | 'hidden'> {
  readonly name: string;
  readonly label: string;
  readonly kind: DescribedKind;
  readonly placeholder?: string;
  /** Of which something is chosen. */
  readonly options?: readonly { readonly value: string; readonly label: string }[];
  /** For its control. */
  readonly props?: object;
}

export type DescribedKind = keyof typeof kinds;

interface Kind {
  props?(field: DescribedField): object;
  /** Why a value that was filled in can't stand in the field, or ''. */
  faultOf?(value: unknown, field: DescribedField): string;
}

const kinds = {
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
  choices: {
    props: ({ options = [], placeholder }) => ({ options, placeholder: placeholder || '请选择' }),
    faultOf: (value, { options = [], label }) =>
      [value].flat().every((one) => options.some((option) => option.value === one)) ? '' : `请选择${label}`,
  },
  number: { faultOf: (value, { label }) => (Number.isFinite(Number(value)) ? '' : `请输入正确的${label}`) },
  text: {},
  textarea: {},
  date: {},
  check: {},
  security: {},
} satisfies Readonly<Record<string, Kind>>;

const kindOf = ({ kind }: Pick<DescribedField, 'kind'>): Kind => kinds[kind];

/** What the control of a field is told, by what the description says of it now. */
export const describedProps = (field: DescribedField): object => ({
  ...(field.placeholder && { placeholder: field.placeholder }),
  ...kindOf(field).props?.(field),
  ...field.props,
});

/** What a description lists is to be filled in, unless it says otherwise. */
function specOf(field: DescribedField): FieldSpec<unknown, Form> {
  const { label, kind, placeholder: _, options, props: __, required = true, ...said } = field;
  return {
    ...{ ...said, label, kind, required: required === true && options ? `请选择${label}` : required },
    props: describedProps(field),
    validators: [(value) => describedFault(value, field)],
  };
}

/** Why such a field can't hold what was filled in, or ''. */
export const describedFault = (value: unknown, field: DescribedField): string =>
  value === '' || value === undefined ? '' : (kindOf(field).faultOf?.(value, field) ?? '');

/**
 * Gives a form the fields of a description in place of those of the one before. What was filled in stays where it still
 * says the same, and goes everywhere else: a choice that is called otherwise now is another one.
 */
export function describeForm(
  form: Form,
  next: readonly DescribedField[],
  before: readonly DescribedField[] = [],
): void {
  const values = before.map((field) => [field, form.$(field.name).value] as const);
  runInAction(() => {
    form.remove(...before.map(({ name }) => name));
    form.add(...next.map(specOf));
    for (const [old, value] of values) {
      const field = next.find(({ name, kind, label }) => name === old.name && kind === old.kind && label === old.label);
      const isSame = field && shownValue(field, value) === shownValue(old, value) && !describedFault(value, field);
      if (isSame) form.$(field.name).value = value;
    }
  });
}

/** What a field holds, in the words that its user chose it by. */
export function shownValue({ options = [] }: DescribedField, value: unknown): string {
  const labelOf = (one: unknown) => options.find((option) => option.value === one)?.label ?? String(one ?? '');
  return [value].flat().map(labelOf).join('、');
}
