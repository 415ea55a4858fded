/*
 * Maps the kind of a form field to the control that draws it. `FormView` lays a screen's own
 * controls over these, looks up the field's `kind` and hands the control what `ControlProps`
 * describes. Controls that already take a value and report a new one stand here as they are;
 * wrappers adapt the others, or fill in what the form doesn't give.
 */
import type { ComponentType } from 'react';
import type { AccountChoice } from '../../common/form/account-choices';
import { AccountSelectionField } from '../fields/account-selection-field';
import { type AssetCommonProps, AssetSelect } from '../fields/asset-select';
import { DateField, DateRangeField, MonthField } from '../fields/date-field';
import { NumberField, PriceField, QuantityField } from '../fields/number-field';
import { SplitDatesField } from '../fields/split-dates-field';
import { StockField, type StockFieldProps } from '../fields/stock-field';
import { securityNews, stockSearchOf } from '../fields/stock-input';
import { TextAreaField } from '../fields/text-area';
import { TimeField, TimeRangeField } from '../fields/time-input';
import { TreeField, type TreeFieldProps } from '../fields/tree-field';
import { Checkbox, RadioGroup, type RadioGroupProps } from '../kit/checks';
import { Select } from '../kit/select';
import { TextField, type TextFieldProps } from '../kit/text-field';

/** What a form tells each of its controls. The field's own `props` come on top. */
export interface ControlProps<T = unknown> {
  /**
   * The caption's `htmlFor` names the id of the first field shown on its line, so a control that
   * drops it leaves the caption without a target.
   */
  id: string;
  name: string;
  'aria-label': string;
  value: T;
  /**
   * Takes the new value itself, not an event: it goes straight to the field's `edit`.
   */
  onChange(value: T): void;
  invalid: boolean;
  disabled: boolean;
  readOnly: boolean;
}

/** The controls by the `kind` of a field. A screen that needs another one gives it to its `FormView`. */
export type FormControls = Readonly<Record<string, ComponentType<never>>>;

/**
 * Reads the market cache only when it is called, so this module can be loaded before the cache is
 * filled.
 */
const anySecurity = stockSearchOf({ stockSetType: 'all' });

/**
 * The keys are the kinds that forms write, so renaming one breaks its fields: a kind without a
 * control throws when its cell is drawn. A screen's control under the same key replaces the one
 * here.
 */
export const formControls = {
  text: ({ onChange, ...props }: ControlProps<string> & Omit<TextFieldProps, 'onChange'>) => (
    <TextField {...props} onChange={(event) => onChange(event.target.value)} />
  ),
  textarea: TextAreaField,
  number: NumberField,
  price: PriceField,
  quantity: QuantityField,
  select: Select<string>,
  /** Several of a list or tree. */
  choices: (props: Omit<Extract<TreeFieldProps<string>, { several: true }>, 'several'>) => (
    <TreeField several {...props} />
  ),
  tree: TreeField<string>,
  stock: StockField,
  /** Any that the firm knows. */
  security: (props: Omit<StockFieldProps, 'search' | 'news'>) => (
    <StockField {...props} search={anySecurity} news={securityNews} />
  ),
  account: ({
    onChange,
    ...props
  }: AssetCommonProps & { value: string | number; onChange(id: string | number): void }) => (
    <AssetSelect {...props} onSelect={onChange} />
  ),
  // A field with nothing chosen may hold an empty text, which becomes an empty list here.
  accounts: ({ onChange, value, ...props }: AssetCommonProps & ControlProps<readonly AccountChoice[] | ''>) => (
    <AssetSelect {...props} isMulti value={value || []} onSelect={onChange} />
  ),
  selection: AccountSelectionField,
  date: DateField,
  dates: DateRangeField,
  /** Those that one day divides. */
  splitDates: SplitDatesField,
  month: MonthField,
  time: TimeField,
  times: TimeRangeField,
  // HTML knows no read-only radio buttons or checkboxes, so read-only is passed on as disabled,
  // here and in `check`.
  radio: ({ 'aria-label': label, ...props }: ControlProps<string> & RadioGroupProps<string>) => (
    <RadioGroup {...props} label={label} disabled={props.disabled || props.readOnly} />
  ),
  // An undefined value counts as not checked. The caption goes in as `label`, while `text` is what
  // stands inside the control.
  check: ({ value, onChange, ...props }: ControlProps<boolean> & { text?: string }) => (
    <Checkbox
      checked={Boolean(value)}
      onChange={onChange}
      id={props.id}
      disabled={props.disabled || props.readOnly}
      label={props['aria-label']}
    >
      {props.text}
    </Checkbox>
  ),
} satisfies FormControls;
