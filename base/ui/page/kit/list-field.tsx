import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import type { Findable } from '../../common/options';
import { classes } from './classes';
import { Floating } from './floating';
import { Icon } from './icons';
import { TextField, type TextFieldProps } from './text-field';

export interface Option<T = string> extends Findable {
  value: T;
  label: string;
  /** At the end of the line, weaker than the label. */
  detail?: ReactNode;
  disabled?: boolean;
}

export type FieldProps = Omit<TextFieldProps, 'value' | 'onChange' | 'onSelect' | 'suffix'>;

export interface ListFieldProps<T> extends FieldProps {
  text: string;
  options: readonly Option<T>[];
  chosen: Option<T> | undefined;
  /** Instead of the list. Without it an empty list isn't shown, and the text need not be one of the options. */
  empty?: string;
  /** Enter takes the first one when no other is marked. */
  takesFirst?: boolean;
  /** What the user has to know of what was typed. */
  fault?: string | undefined;
  onText(text: string): void;
  onPick(option: Option<T>): void;
  /** Escape was pressed: what was typed isn't meant. */
  onCancel(): void;
  /** The focus left the field. */
  onLeave(): void;
}

/** A field with a list below it, the common part of what chooses and what suggests. */
export function ListField<T extends string | number>(props: ListFieldProps<T>) {
  const { text, options, chosen, empty, takesFirst, fault, onText, onPick, onCancel, onLeave, ...field } = props;
  const { className, disabled, invalid, onKeyDown, onBlur, onFocus, ...input } = field;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const [marked, setMarked] = useState<T>();
  // what merely lies under the mouse isn't taken by leaving the field
  const isPointed = useRef(false);
  const id = useId();
  const isShown = isOpen && !disabled && (options.length > 0 || Boolean(empty));
  const isMarked = (option: Option<T>) =>
    marked === undefined && takesFirst ? !option.disabled : option.value === marked;
  const markedIndex = options.findIndex(isMarked);

  useLayoutEffect(() => {
    if (!isShown || markedIndex < 0 || isPointed.current) return;
    document.getElementById(`${id}-${markedIndex}`)?.scrollIntoView({ block: 'nearest' });
  }, [isShown, markedIndex, id]);

  const mark = (value: T | undefined, byMouse = false) => {
    isPointed.current = byMouse;
    setMarked(value);
  };
  const open = () => {
    setOpen(true);
    mark(chosen?.value);
  };
  const pick = (option: Option<T> | undefined) => {
    if (!option || option.disabled) return;
    onPick(option);
    setOpen(false);
  };
  const move = (step: number) => {
    const usable = options.filter((option) => !option.disabled);
    const from = usable.findIndex(isMarked);
    const next = from < 0 ? (step > 0 ? 0 : -1) : (from + step) % usable.length;
    mark(usable.at(next)?.value);
  };

  function press(event: KeyboardEvent<HTMLInputElement>): void {
    onKeyDown?.(event);
    if (event.nativeEvent.isComposing || event.defaultPrevented) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      if (isShown) move(step);
      else open();
    } else if (isShown && event.key === 'Enter' && markedIndex >= 0) {
      if (!event.repeat) pick(options[markedIndex]);
    } else if (isShown && event.key === 'Escape') {
      setOpen(false);
      onCancel();
    } else {
      // Tab takes it too, and goes on
      const isTaken = isShown && event.key === 'Tab' && empty && !isPointed.current;
      if (isTaken && options[markedIndex] !== chosen) pick(options[markedIndex]);
      return;
    }
    // the key was meant for the list, not for the dialog around it
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <span ref={setAnchor} className={classes('tm-select', className)}>
      <TextField
        {...input}
        role="combobox"
        aria-expanded={isShown}
        aria-controls={isShown ? id : undefined}
        aria-activedescendant={isShown && markedIndex >= 0 ? `${id}-${markedIndex}` : undefined}
        aria-autocomplete="list"
        disabled={disabled}
        invalid={invalid || Boolean(fault)}
        value={text}
        onChange={(event) => {
          const typed = event.target.value;
          onText(typed);
          setOpen(true);
          mark(undefined);
        }}
        onClick={() => (isShown ? setOpen(false) : open())}
        onFocus={(event) => {
          event.target.select();
          onFocus?.(event);
        }}
        onBlur={(event) => {
          // the whole window lost the focus, and the field gets it back with the window
          if (document.activeElement === event.target) return;
          setOpen(false);
          onLeave();
          onBlur?.(event);
        }}
        onKeyDown={press}
        suffix={<Icon name="down" />}
      />
      {isShown && (
        <Floating
          anchor={anchor}
          fill
          id={id}
          role="listbox"
          className="tm-list"
          onMouseDown={(event) => event.preventDefault()}
          // or a caption around the field would open it again
          onClick={(event) => event.preventDefault()}
        >
          {options.map((option, index) => (
            <div
              key={option.value}
              id={`${id}-${index}`}
              role="option"
              aria-selected={option.value === chosen?.value}
              aria-disabled={option.disabled}
              className={classes(index === markedIndex && 'marked')}
              onPointerMove={() => index !== markedIndex && mark(option.value, true)}
              onClick={() => pick(option)}
            >
              <span className="label">{option.label}</span>
              {option.detail !== undefined && <span className="detail">{option.detail}</span>}
            </div>
          ))}
          {options.length === 0 && <div className="none">{empty}</div>}
        </Floating>
      )}
      {fault && !isShown && (
        <Floating anchor={anchor} className="tm-tip fault" role="alert">
          {fault}
        </Floating>
      )}
    </span>
  );
}
