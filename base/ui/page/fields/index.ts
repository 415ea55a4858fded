// Fields for dense forms. A page also loads fields.css.
export { NumberField, type NumberFieldProps, PriceField, QuantityField } from './number-field';
export { TextAreaField, type TextAreaFieldProps } from './text-area';
