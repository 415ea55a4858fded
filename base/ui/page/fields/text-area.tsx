/*
 * Draws a text box of several lines whose value the caller keeps, and hands a change back as plain
 * text together with its event.
 */
import type { ChangeEvent, ComponentProps } from 'react';
import { classes } from '../kit/classes';

export interface TextAreaFieldProps extends Omit<ComponentProps<'textarea'>, 'value' | 'onChange'> {
  value: string;
  onChange(value: string, event: ChangeEvent<HTMLTextAreaElement>): void;
  invalid?: boolean;
  /** Tells how many characters there are, and how many there may be. */
  showCount?: boolean;
}

/**
 * `rows`, `spellCheck` and `aria-invalid` stand before the caller's attributes, which may replace
 * them. The count is in UTF-16 units, as `maxLength` is, so a character outside the basic plane
 * makes 2.
 */
export function TextAreaField({ value, onChange, invalid, showCount, className, ...area }: TextAreaFieldProps) {
  return (
    <span className={classes('tm-field tm-area', invalid && 'invalid', className)}>
      <textarea
        rows={3}
        spellCheck={false}
        aria-invalid={invalid}
        {...area}
        value={value}
        onChange={(event) => onChange(event.target.value, event)}
      />
      {showCount && (
        <span className="count">
          {value.length}
          {area.maxLength !== undefined && `/${area.maxLength}`}
        </span>
      )}
    </span>
  );
}
