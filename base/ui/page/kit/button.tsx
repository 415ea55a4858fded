import { type ComponentProps, type MouseEvent, type ReactNode, useRef } from 'react';
import { classes } from './classes';

type HtmlType = 'button' | 'submit' | 'reset';
type Colour = 'warn' | 'danger' | 'success' | 'transfer';

export interface ButtonProps extends Omit<ComponentProps<'button'>, 'type'>, Partial<Record<Colour, boolean>> {
  /** `main`: what Enter does too. `buy` and `sell` are for orders only. `link` stands in a text. */
  kind?: 'main' | 'quiet' | 'buy' | 'sell' | 'link' | Colour;
  size?: 's' | 'm' | 'l';
  /** "primary" is the `main` kind and "ghost" the quiet one. */
  type?: 'primary' | 'ghost' | HtmlType;
  htmlType?: HtmlType;
  icon?: ReactNode;
  /** Makes it a link that looks like a button. */
  href?: string;
  /** Works on it: can't be pressed again, and shows so. */
  busy?: boolean;
  /** The key that does the same, behind the caption. */
  hotkey?: string | false | undefined;
  /** A click that follows another within this time, in ms, is the same click. */
  throttle?: number | false;
}

let first: { readonly button: Element; readonly text: string | null } | undefined;

/**
 * The second click of a double click means what the first one has pressed, and not what stands there since: another
 * button, or this one with another caption, as a stop that has become a start.
 */
export function isStrayClick({ detail, currentTarget: button }: MouseEvent): boolean {
  const { textContent: text } = button;
  if (detail > 1) return first?.button !== button || first.text !== text;
  first = { button, text };
  return false;
}

export function Button(props: ButtonProps) {
  const { kind: given, size = 'm', type, htmlType, icon, href, busy, hotkey, throttle = 50, ...others } = props;
  const { warn, danger, success, transfer, className, children, onClick, onKeyDown, disabled, ...rest } = others;
  const last = useRef(Number.NEGATIVE_INFINITY);
  const colour = (warn && 'warn') || (danger && 'danger') || (success && 'success') || (transfer && 'transfer');
  const kind = given ?? (colour || (type === 'primary' ? 'main' : 'quiet'));
  const look = classes('tm-button', kind, size, Boolean(icon) && !children && 'icon-only', className);

  function click(event: MouseEvent<HTMLButtonElement>): void {
    const isSame = throttle && event.timeStamp - last.current < throttle;
    if (busy || isSame || isStrayClick(event)) return event.preventDefault();
    last.current = event.timeStamp;
    onClick?.(event);
  }
  const content = (
    <>
      {busy && <span className="tm-spinner" />}
      {icon}
      {children}
      {hotkey && <kbd data-key={hotkey} aria-hidden="true" />}
    </>
  );
  if (href !== undefined && !disabled) {
    return (
      <a className={look} href={href} target="_blank" rel="noreferrer">
        {content}
      </a>
    );
  }
  return (
    <button
      {...rest}
      type={htmlType ?? (type === 'submit' || type === 'reset' ? type : 'button')}
      className={look}
      disabled={disabled}
      aria-busy={busy}
      // not disabled: that would take the focus from it, and the keyboard from whoever pressed it
      aria-disabled={busy}
      onClick={click}
      onKeyDown={(event) => {
        // held down, Enter would click again and again
        if (event.key === 'Enter' && event.repeat) event.preventDefault();
        onKeyDown?.(event);
      }}
    >
      {content}
    </button>
  );
}
