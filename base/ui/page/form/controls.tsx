import type { ComponentType } from 'react';
import { NumberField, PriceField, QuantityField } from '../fields/number-field';
import { StockField } from '../fields/stock-field';
import { TextAreaField } from '../fields/text-area';
import { Checkbox, RadioGroup, type RadioGroupProps } from '../kit/checks';
import { Select } from '../kit/select';
import { TextField, type TextFieldProps } from '../kit/text-field';

/** What a form tells each of its controls. The field's own `props` come on top. */
export interface ControlProps<T = unknown> {
  id: string;
  name: string;
  'aria-label': string;
  value: T;
  onChange(value: T): void;
  invalid: boolean;
  disabled: boolean;
  readOnly: boolean;
}

/** The controls by the `kind` of a field. A screen that needs another one gives it to its `FormView`. */
export type FormControls = Readonly<Record<string, ComponentType<never>>>;

export const formControls = {
  text: ({ onChange, ...props }: ControlProps<string> & Omit<TextFieldProps, 'onChange'>) => (
    <TextField {...props} onChange={(event) => onChange(event.target.value)} />
  ),
  textarea: TextAreaField,
  number: NumberField,
  price: PriceField,
  quantity: QuantityField,
  select: Select<string>,
  stock: StockField,
  radio: ({ 'aria-label': label, ...props }: ControlProps<string> & RadioGroupProps<string>) => (
    <RadioGroup {...props} label={label} />
  ),
  check: ({ value, onChange, ...props }: ControlProps<boolean> & { text?: string }) => (
    <Checkbox
      checked={value}
      onChange={onChange}
      disabled={props.disabled || props.readOnly}
      label={props['aria-label']}
    >
      {props.text}
    </Checkbox>
  ),
} satisfies FormControls;
