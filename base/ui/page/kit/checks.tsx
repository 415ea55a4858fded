import type { ReactNode } from 'react';
import { useId } from 'react';

interface CheckProps {
  checked: boolean;
  onChange(checked: boolean): void;
  disabled?: boolean;
  /** Its name, where no text stands beside it. */
  label?: string;
  children?: ReactNode;
}

export function Checkbox({ checked, onChange, disabled, label, children }: CheckProps) {
  return (
    <label className="tm-check">
      <input
        type="checkbox"
        aria-label={label}
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      {children}
    </label>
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

export interface RadioGroupProps<T> {
  /** Says what is chosen here. */
  label: string;
  options: readonly { value: T; label: ReactNode; disabled?: boolean }[];
  value: T;
  onChange(value: NoInfer<T>): void;
  /** As joined buttons instead of circles. */
  joined?: boolean;
}

/** The arrow keys move the choice. */
export function RadioGroup<T extends string | number>(props: RadioGroupProps<T>) {
  const { label, options, value, onChange, joined } = props;
  const name = useId();
  return (
    <span className={joined ? 'tm-segments' : 'tm-radios'} role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label key={option.value} className={joined ? undefined : 'tm-check'}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={option.disabled}
            onChange={() => onChange(option.value)}
          />
          <span>{option.label}</span>
        </label>
      ))}
    </span>
  );
}
