import { type ComponentProps, type MouseEvent, type ReactNode, useState } from 'react';
import { classes } from './classes';

export interface TextFieldProps extends ComponentProps<'input'> {
  invalid?: boolean;
  /** A unit or a small button at the end. */
  suffix?: ReactNode;
}

export function TextField({ invalid, suffix, className, ...input }: TextFieldProps) {
  // a dialog isn't open yet when what is in it would take the focus: the dialog gives it
  return (
    <span className={classes('tm-field', invalid && 'invalid', className)} onMouseDown={pressField}>
      <input
        {...{ type: 'text', autoComplete: 'off', spellCheck: false, 'aria-invalid': invalid }}
        data-first={input.autoFocus || undefined}
        {...input}
      />
      {suffix && <span className="suffix">{suffix}</span>}
    </span>
  );
}

/** Its unit is a part of it: whoever presses there types into this field, not into whichever takes figures by itself. */
export function pressField(event: MouseEvent<HTMLElement>): void {
  const input = event.currentTarget.querySelector('input');
  // a list opens by itself
  if (event.button || input?.role === 'combobox' || (event.target as Element).closest('input, button, a')) return;
  event.preventDefault();
  if (input !== document.activeElement) enterField(input);
}

/** As by Tab: what is typed next replaces what stands there. Behind a threshold of 30 a 25 would make 3025 of it. */
export function enterField(field: HTMLElement | null | undefined): void {
  field?.focus();
  if (field instanceof HTMLInputElement) field.select();
}

/** A text field that keeps its value itself, and tells each change. */
export function StatefulInput({
  onChange,
  ...rest
}: Omit<TextFieldProps, 'value' | 'onChange'> & { onChange?(text: string): void }) {
  const [value, setValue] = useState('');
  return (
    <TextField
      {...rest}
      value={value}
      onChange={(event) => {
        setValue(event.target.value);
        onChange?.(event.target.value);
      }}
    />
  );
}
