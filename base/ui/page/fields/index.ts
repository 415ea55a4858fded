// Fields for dense forms. A page also loads fields.css.
export { type AccountChoice, accountChoices } from '../../common/form/account-choices';
export { searchAll } from '../../common/form/choices';
export type { TreeOption } from '../../common/form/tree';
export { AccountSelectionField, type AccountSelectionFieldProps } from './account-selection-field';
export { AssetSelect, type AssetSelectProps } from './asset-select';
export { BondInfoTip, type BondInfoTipProps, BondStockField } from './bond-info-tip';
export {
  MultipleCombobox,
  type MultipleComboboxProps,
  SingleCombobox,
  type SingleComboboxProps,
} from './comboboxes';
export {
  DateField,
  type DateFieldProps,
  type DateRange,
  DateRangeField,
  type DateRangeFieldProps,
  isReversed,
  MonthField,
  type MonthFieldProps,
} from './date-field';
export { DateInput, type DateInputProps } from './date-input';
export { FileImportControl, type FileImportControlProps, type FileImportOptions } from './file-import';
export { Input, type InputHandle, type InputProps, TextArea, type TextAreaProps } from './inputs';
export {
  IntegerInput,
  type IntegerInputProps,
  NumberField,
  type NumberFieldProps,
  PriceField,
  QuantityField,
} from './number-field';
export { NumberInput, type NumberInputProps, RangeInput, type RangeInputProps } from './number-input';
export { OptionSelect, type OptionSelectProps } from './option-select';
export { ProjectAccountSelect, type ProjectAccountSelectProps } from './project-account-select';
export { readSheets } from './read-sheets';
export { SearchField, type SearchFieldHandle, type SearchFieldProps } from './search-field';
export {
  type PasswordHandle,
  PasswordInput,
  type PasswordInputProps,
  PopoverBox,
  type PopoverBoxProps,
  RollCheckBox,
  type RollCheckBoxProps,
} from './small-controls';
export { type Security, StockField, type StockFieldProps } from './stock-field';
export { InputComponent, type InputComponentProps, StockInput, type StockInputProps } from './stock-input';
export { TextAreaField, type TextAreaFieldProps } from './text-area';
export {
  TimeField,
  type TimeFieldProps,
  TimeInput,
  type TimeInputProps,
  type TimeRange,
  TimeRangeField,
  type TimeRangeFieldProps,
} from './time-input';
export { TreeField, type TreeFieldProps } from './tree-field';
