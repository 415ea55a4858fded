// What screens are made of. A page also loads tokens.css and kit.css.
export { Button, type ButtonProps } from './button';
export { Checkbox, RadioGroup, Switch } from './checks';
export { classes } from './classes';
export { type ConfirmOptions, confirm } from './confirm';
export { Dialog, type DialogProps } from './dialog';
export { ErrorBoundary, type ErrorBoundaryProps, withErrorBoundary } from './error-boundary';
export { FilterBar } from './filter-bar';
export { Floating } from './floating';
export { FormRow } from './form-row';
export { Icon, type IconName } from './icons';
export { type Option, Select, SuggestField } from './select';
export { Empty, Progress } from './states';
export { TabStrip } from './tab-strip';
export { TextField, type TextFieldProps } from './text-field';
export { type ToastOptions, toast } from './toast';
export { Tooltip } from './tooltip';
