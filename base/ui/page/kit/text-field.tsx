import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';

export interface TextFieldProps extends ComponentProps<'input'> {
  invalid?: boolean;
  /** A unit or a small button at the end. */
  suffix?: ReactNode;
}

export function TextField({ invalid, suffix, className, ...input }: TextFieldProps) {
  return (
    <span className={classes('tm-field', invalid && 'invalid', className)}>
      <input type="text" autoComplete="off" spellCheck={false} aria-invalid={invalid} {...input} />
      {suffix && <span className="suffix">{suffix}</span>}
    </span>
  );
}
