// What screens are made of. A page also loads tokens.css and kit.css.
export { Button, type ButtonProps } from './button';
export { Checkbox, RadioGroup, Switch } from './checks';
export { classes } from './classes';
export { type ConfirmOptions, confirm } from './confirm';
export { ErrorBoundary, type ErrorBoundaryProps, withErrorBoundary } from './error-boundary';
export { FilterBar } from './filter-bar';
export { FormRow } from './form-row';
export { Icon, type IconName } from './icons';
export { Modal, type ModalProps } from './modal';
export { Popup } from './popup';
export { type Option, Select, SuggestField } from './select';
export { Empty, Progress } from './states';
export { Tabs } from './tabs';
export { TextField, type TextFieldProps } from './text-field';
export { type ToastOptions, toast } from './toast';
export { Tooltip } from './tooltip';
