import {
  Children,
  type CSSProperties,
  cloneElement,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useId,
  useState,
} from 'react';
import { classes } from './classes';

interface CheckProps {
  checked: boolean;
  onChange(checked: boolean): void;
  disabled?: boolean;
  /** Its name, where no text stands beside it. */
  label?: string;
  children?: ReactNode;
}

export interface CheckboxProps extends CheckProps {
  /** Some of what it stands for is ticked. */
  indeterminate?: boolean;
  className?: string | undefined;
  id?: string;
  name?: string;
  style?: CSSProperties;
}

export function Checkbox({ checked, onChange, label, indeterminate = false, children, ...rest }: CheckboxProps) {
  const { className, style, ...input } = rest;
  return (
    <label className={classes('tm-check', className)} style={style}>
      <input
        type="checkbox"
        ref={(box) => {
          if (box) box.indeterminate = indeterminate;
        }}
        aria-label={label}
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
        {...input}
      />
      {children}
    </label>
  );
}

export interface CheckBoxProps extends Partial<Omit<CheckboxProps, 'label'>> {
  /** Stands before the children. */
  text?: ReactNode;
  defaultChecked?: boolean;
  /** False: the caption stays weak while the box is ticked. */
  highlightLabel?: boolean;
}

/** A check box that keeps its value itself where the caller gives none. */
export function CheckBox(props: CheckBoxProps) {
  const {
    text,
    checked,
    defaultChecked = false,
    highlightLabel = true,
    onChange,
    children,
    className,
    ...rest
  } = props;
  const [own, setOwn] = useState(defaultChecked);
  return (
    <Checkbox
      checked={checked ?? own}
      onChange={(isChecked) => {
        setOwn(isChecked);
        onChange?.(isChecked);
      }}
      className={classes(highlightLabel && 'highlight', className)}
      {...rest}
    >
      {text}
      {children}
    </Checkbox>
  );
}

/** For what takes effect as a state of its own, not as a member of a choice. */
export function Switch({ checked, onChange, disabled, label, children }: CheckProps) {
  return (
    <label className="tm-switch">
      <input
        type="checkbox"
        role="switch"
        aria-label={label}
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      {children}
    </label>
  );
}

/** What a chosen circle is coloured by. */
type Colour = 'warn' | 'danger' | 'success' | 'transfer';

export interface RadioProps<T> extends Partial<Record<Colour, boolean>> {
  /** Its place among the others unless given. */
  value?: T;
  checked?: boolean;
  disabled?: boolean | undefined;
  name?: string;
  onChange?(value: T): void;
  className?: string;
  children?: ReactNode;
}

export function Radio<T extends string | number>(props: RadioProps<T>) {
  const { value, checked = false, disabled, name, onChange, className, children } = props;
  const { warn, danger, success, transfer } = props;
  const colour = classes(warn && 'warn', danger && 'danger', success && 'success', transfer && 'transfer');
  return (
    <label className={classes('tm-check', colour, className)}>
      <input
        type="radio"
        name={name}
        checked={checked}
        disabled={disabled}
        onChange={() => value !== undefined && onChange?.(value)}
      />
      <span>{children}</span>
    </label>
  );
}

export interface RadioGroupProps<T> {
  /** Says what is chosen here. */
  label?: string;
  /** What can be chosen; or a `Radio` for each, as children. */
  options?: readonly { value: T; label: ReactNode; disabled?: boolean }[];
  value: T;
  onChange(value: NoInfer<T>): void;
  disabled?: boolean;
  /** As joined buttons instead of circles. */
  joined?: boolean;
  children?: ReactNode;
}

/** The arrow keys move the choice. */
export function RadioGroup<T extends string | number>(props: RadioGroupProps<T>) {
  const { label, options = [], value, onChange, disabled, joined, children } = props;
  const name = useId();
  const given = Children.toArray(children).filter((child) => isValidElement<RadioProps<T>>(child));
  return (
    <span className={joined ? 'tm-segments' : 'tm-radios'} role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label key={option.value} className={joined ? undefined : 'tm-check'}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={disabled || option.disabled}
            onChange={() => onChange(option.value)}
          />
          <span>{option.label}</span>
        </label>
      ))}
      {given.map((radio: ReactElement<RadioProps<T>>, index) => {
        const own = radio.props.value ?? (index as T);
        const isOff = disabled || radio.props.disabled;
        return cloneElement(radio, { name, value: own, checked: own === value, disabled: isOff, onChange });
      })}
    </span>
  );
}
