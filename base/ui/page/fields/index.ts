// Fields for dense forms. A page also loads fields.css.

export { searchAll } from '../../common/form/choices';
export { AssetSelect, type AssetSelectProps } from './asset-select';
export {
  MultipleCombobox,
  type MultipleComboboxProps,
  SingleCombobox,
  type SingleComboboxProps,
} from './comboboxes';
export { NumberField, type NumberFieldProps, PriceField, QuantityField } from './number-field';
export { type Security, StockField, type StockFieldProps } from './stock-field';
export { InputComponent, type InputComponentProps, StockInput, type StockInputProps } from './stock-input';
export { TextAreaField, type TextAreaFieldProps } from './text-area';
