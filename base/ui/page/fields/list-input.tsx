/*
 * Joins a text field to a popup of options. The caller owns the text and the items and answers
 * `onText` by supplying new ones; the open state, the marked row and an Enter that waits for a
 * search are kept here. Opening and closing go through `toggle`, picks by key or mouse through
 * `pick`. Focus stays in the text field throughout, because losing it closes the list.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';
import { Popup } from '../kit/popup';
import { TextField, type TextFieldProps } from '../kit/text-field';
import { OptionRows } from './option-rows';

export type ListFieldProps = Omit<TextFieldProps, 'value' | 'onChange' | 'onSelect' | 'defaultValue' | 'width'>;

export interface ListInputProps<T> extends ListFieldProps {
  text: string;
  onText(text: string): void;
  items: readonly T[];
  onPick(item: T): void;
  isChosen(item: T): boolean;
  isDisabled?(item: T): boolean;
  draw(item: T): ReactNode;
  /** Instead of the list, when there is nothing in it. */
  empty?: ReactNode;
  /** The items are still looked for. Enter then takes the first one that comes. */
  isSearching?: boolean;
  /** The list stays open for the next pick. */
  several?: boolean;
  listWidth?: number;
  onOpenChange?(isOpen: boolean): void;
}

/**
 * A field with a list below it, which looks for what is typed. The arrow keys go through the list, Enter takes, Escape
 * closes; a key that was meant for the list reaches neither the form nor the dialog around it.
 */
export function ListInput<T>(props: ListInputProps<T>) {
  const {
    text,
    onText,
    items,
    onPick,
    isChosen,
    isDisabled = () => false,
    draw,
    empty,
    isSearching,
    ...others
  } = props;
  const { several, listWidth, onOpenChange, className, suffix, ...field } = others;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const input = useRef<HTMLInputElement>(null);
  const [isOpen, setOpen] = useState(false);
  const [marked, setMarked] = useState(0);
  const [takesNext, setTakesNext] = useState(false);
  const id = useId();
  const isFixed = Boolean(field.disabled || field.readOnly);
  // Being open isn't enough: with no items and no `empty` nothing is drawn, and Enter and Escape
  // then pass on to the form.
  const isShown = isOpen && !isFixed && (items.length > 0 || Boolean(empty));
  // Items can shrink below the marked row, so it is clamped: row 7 of 3 items becomes 2. Without
  // items it is -1, which marks and picks nothing.
  const at = Math.min(marked, items.length - 1);

  const toggle = (open: boolean) => {
    // Returning early when nothing changes keeps `onOpenChange` to real changes, although typing
    // and clicking both call this again and again.
    if (open === isOpen || (open && isFixed)) return;
    setOpen(open);
    setTakesNext(false);
    // The mark starts on the chosen item; `findIndex` gives -1 when there is none, hence the first
    // row.
    if (open) setMarked(Math.max(0, items.findIndex(isChosen)));
    onOpenChange?.(open);
  };
  const pick = (item: T | undefined) => {
    if (item === undefined || isDisabled(item)) return;
    onPick(item);
    if (!several) toggle(false);
  };
  // Without a dependency list this runs after every render, so it sees the items that came with
  // the end of the search. The wish is dropped before the pick, so it is used once, even if the
  // list came back empty or its first item is disabled.
  useEffect(() => {
    if (!takesNext || isSearching) return;
    setTakesNext(false);
    pick(items[0]);
  });

  const move = (to: number, step: number) => {
    // Clamps first, then passes over disabled rows in the direction of `step`. PageDown from row 3
    // of 8 aims at 13 and lands on 7; if no enabled row is found that way, the mark stays.
    let next = Math.max(0, Math.min(to, items.length - 1));
    while (items[next] !== undefined && isDisabled(items[next]!)) next += step;
    if (items[next] !== undefined) setMarked(next);
  };
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    // The caller's handler goes first and can keep a key from the list with `preventDefault`. Keys
    // pressed while an input method composes belong to that method.
    field.onKeyDown?.(event);
    if (event.nativeEvent.isComposing || event.defaultPrevented || isFixed) return;
    const steps: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10 };
    const step = steps[event.key];
    if (step) {
      // The first arrow key just opens the list. After that single steps wrap round, from row 0 of
      // 5 up to row 4, while page steps stop at the ends.
      if (!isShown) toggle(true);
      else if (Math.abs(step) > 1) move(at + step, Math.sign(step));
      else move((at + step + items.length) % items.length, step);
    } else if (isShown && event.key === 'Enter') {
      // Items on show during a search may belong to the text before, so Enter waits. A held Enter
      // picks nothing, or it would go on picking in a list that stays open.
      if (isSearching) setTakesNext(true);
      else if (!event.repeat) pick(items[at]);
    } else if (isShown && event.key === 'Escape') {
      onText('');
      toggle(false);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <span
      ref={setAnchor}
      className={classes('tm-list-input', className)}
      onMouseDown={(event) => {
        // beside the text: the arrow
        if (event.target === input.current || !event.currentTarget.contains(event.target as Node) || isFixed) return;
        // Buttons and popovers inside the wrapper handle their own clicks.
        if ((event.target as Element).closest('button, [popover]')) return;
        // Otherwise the browser would move the focus on mouse down, and the blur would close the
        // list.
        event.preventDefault();
        input.current?.focus();
        onText('');
        toggle(!isOpen);
      }}
    >
      <TextField
        {...field}
        ref={input}
        role="combobox"
        aria-expanded={isShown}
        aria-controls={isShown ? id : undefined}
        aria-activedescendant={isShown && at >= 0 ? `${id}-${at}` : undefined}
        aria-autocomplete="list"
        value={text}
        onChange={(event) => {
          // Must come before `setMarked`: opening marks the chosen item, but a new text should
          // start at its first match. Typing also revokes an Enter that still waits.
          toggle(true);
          setMarked(0);
          setTakesNext(false);
          onText(event.target.value);
        }}
        onClick={(event) => {
          toggle(true);
          field.onClick?.(event);
        }}
        onFocus={(event) => {
          // With the whole text selected, the first key typed replaces it.
          event.target.select();
          field.onFocus?.(event);
        }}
        onBlur={(event) => {
          toggle(false);
          field.onBlur?.(event);
        }}
        onKeyDown={press}
        suffix={suffix ?? (!field.readOnly && <Icon name="down" />)}
      />
      {isShown && (
        <Popup
          anchor={anchor}
          fill
          className="tm-options"
          style={listWidth ? { width: listWidth } : undefined}
          onMouseDown={(event) => event.preventDefault()}
        >
          {items.length > 0 ? (
            <OptionRows
              {...{ id, items, isChosen, isDisabled, draw, several }}
              marked={at}
              onMark={setMarked}
              onPick={pick}
            />
          ) : (
            <div className="none">{isSearching ? '查找中…' : empty}</div>
          )}
        </Popup>
      )}
    </span>
  );
}
