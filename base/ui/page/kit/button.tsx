import type { ComponentProps } from 'react';
import { classes } from './classes';

export interface ButtonProps extends ComponentProps<'button'> {
  /** `main`: what Enter does too. `buy` and `sell` are for orders only. `link` stands in a text. */
  kind?: 'main' | 'quiet' | 'buy' | 'sell' | 'link';
  size?: 's' | 'm' | 'l';
  /** Works on it: can't be pressed again, and shows so. */
  busy?: boolean;
}

export function Button({ kind = 'quiet', size = 'm', busy, className, children, onClick, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      className={classes('tm-button', kind, size, className)}
      aria-busy={busy}
      // not disabled: that would take the focus from it, and the keyboard from whoever pressed it
      aria-disabled={busy}
      onClick={busy ? (event) => event.preventDefault() : onClick}
      {...rest}
    >
      {busy && <span className="tm-spinner" />}
      {children}
    </button>
  );
}
