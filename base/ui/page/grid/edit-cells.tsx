import { type ReactNode, useState } from 'react';
import { classes } from '../kit/classes';

interface EditCellProps {
  defaultValue?: string;
  className?: string;
}

/** Around a control that stands in a cell: a click in it is none on the row. */
export function GridEditCell({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <span
      className={classes('edit', className)}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
    >
      {children}
    </span>
  );
}

export interface GridEditTextInputProps extends EditCellProps {
  onChange?(text: string): void;
  autoFocus?: boolean;
}

/** A text typed into a cell. It holds its own value: the row may be drawn again at any time. */
export function GridEditTextInput({ defaultValue = '', onChange, autoFocus, className }: GridEditTextInputProps) {
  const [text, setText] = useState(defaultValue);
  return (
    <div className={classes('GridEditTextInput', className)}>
      <input
        className="GridEditTextInputText"
        value={text}
        autoFocus={autoFocus}
        onChange={(event) => {
          setText(event.target.value);
          onChange?.(event.target.value);
        }}
      />
    </div>
  );
}

export interface GridEditDownSelectProps extends EditCellProps {
  option: readonly { value?: string | number; label: string }[];
  onChange?(value: string): void;
}

/** An option without a value stands for its position. */
export function GridEditDownSelect({ option, defaultValue, onChange, className }: GridEditDownSelectProps) {
  return (
    <div className={classes('GridEditDownSelect', className)}>
      <select
        className="GridEditSelect"
        defaultValue={defaultValue}
        onChange={(event) => onChange?.(event.target.value)}
      >
        {option.map(({ value, label }, position) => (
          <option key={value || position} value={value || position}>
            {label}
          </option>
        ))}
      </select>
    </div>
  );
}
