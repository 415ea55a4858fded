/*
 * Wraps the kit's single-line and multi-line text fields so that each works with or without a
 * `value` from its caller. Both take their text from `useValue`, and on every edit first store the
 * new text there and then tell the caller. The single-line one also builds what stands at its end:
 * a clear button, an icon and the caller's suffix.
 */
import { type ComponentProps, type CSSProperties, type ReactNode, type Ref, useImperativeHandle, useRef } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';
import { TextField } from '../kit/text-field';
import { TextAreaField } from './text-area';
import { useValue } from './use-value';

// Inputs as screens and plugins know them by name. Each shows the value that it is given, or keeps its own without one.

type InputEvent = React.ChangeEvent<HTMLInputElement>;
type KeyEvent = React.KeyboardEvent<HTMLInputElement>;

export interface InputHandle {
  focus(): void;
  blur(): void;
}

export interface InputProps extends Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'ref'> {
  value?: string;
  defaultValue?: string;
  /** Without an event when it was cleared. */
  onChange?(text: string, event?: InputEvent): void;
  onPressEnter?(event: KeyEvent): void;
  suffix?: ReactNode;
  /** "search-block" shows the search icon, any other class an element that bears it. */
  IconClass?: string;
  clearable?: boolean;
  ref?: Ref<InputHandle>;
}

export function Input(props: InputProps) {
  const {
    value,
    defaultValue = '',
    onChange,
    onPressEnter,
    onKeyDown,
    suffix,
    IconClass,
    clearable,
    ...others
  } = props;
  // `maxLength` falls back to 1024; `className` and `style` are taken out here because they go to
  // the outer span, not to the field.
  const { ref, className, style, maxLength = 1024, ...input } = others;
  const [text, setText] = useValue(value, defaultValue);
  const element = useRef<HTMLInputElement>(null);
  // The caller's ref gets just these two functions, not the DOM element. They look the element up
  // when called, so they do nothing while it isn't mounted.
  useImperativeHandle(ref, () => ({ focus: () => element.current?.focus(), blur: () => element.current?.blur() }));
  const canClear = clearable && text !== '' && !input.disabled && !input.readOnly;
  // The icon gives way to the clear button, so the two never stand side by side.
  const icon =
    IconClass && !canClear && (IconClass === 'search-block' ? <Icon name="search" /> : <i className={IconClass} />);
  const clear = () => {
    setText('');
    onChange?.('');
    // The click removes the button by emptying the text, so the caret goes back to the field for
    // the next entry.
    element.current?.focus();
  };
  // A suffix of 0 still counts, which a plain truth test would drop.
  const hasSuffix = canClear || icon || (suffix !== undefined && suffix !== null);
  return (
    <span className={classes('tm-input', className)} style={style}>
      <TextField
        {...{ maxLength, ...input }}
        ref={element}
        value={text}
        onChange={(event) => {
          setText(event.target.value);
          onChange?.(event.target.value, event);
        }}
        onKeyDown={(event) => {
          // Enter reaches both handlers, `onPressEnter` first.
          if (event.key === 'Enter') onPressEnter?.(event);
          onKeyDown?.(event);
        }}
        suffix={
          hasSuffix && (
            <>
              {canClear && (
                <button type="button" className="clear" tabIndex={-1} aria-label="清空" onClick={clear}>
                  ×
                </button>
              )}
              {icon}
              {suffix}
            </>
          )
        }
      />
    </span>
  );
}

export interface TextAreaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'defaultValue'> {
  value?: string;
  defaultValue?: string;
  resize?: CSSProperties['resize'];
  showCount?: boolean;
  error?: boolean;
  wrapperClassName?: string;
  wrapperStyle?: CSSProperties;
  onValueChange?(text: string): void;
}

export function TextArea(props: TextAreaProps) {
  const { value, defaultValue = '', resize = 'none', error, wrapperClassName, wrapperStyle, ...others } = props;
  // `style` goes to the text area and is spread after `resize`, so a `resize` inside it wins; the
  // wrapper has its own two props.
  const { onValueChange, onChange, style, ...area } = others;
  const [text, setText] = useValue(value, defaultValue);
  return (
    <span className={classes('tm-input', wrapperClassName)} style={wrapperStyle}>
      <TextAreaField
        {...area}
        invalid={error}
        style={{ resize, ...style }}
        value={text}
        onChange={(typed, event) => {
          setText(typed);
          onValueChange?.(typed);
          onChange?.(event);
        }}
      />
    </span>
  );
}
