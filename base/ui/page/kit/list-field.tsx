import { type KeyboardEvent, type MouseEvent, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import type { Findable } from '../../common/options';
import { classes } from './classes';
import { Floating } from './floating';
import { Icon } from './icons';
import { OptionRows } from './option-rows';
import { TextField, type TextFieldProps } from './text-field';

export interface Option<T = string> extends Findable {
  value: T;
  label: string;
  /** At the end of the line, weaker than the label. */
  detail?: ReactNode;
  disabled?: boolean;
  /** What the pointer tells of it. */
  title?: string;
  /** How deep it stands in a tree. */
  depth?: number;
}

export type FieldProps = Omit<TextFieldProps, 'value' | 'onChange' | 'onSelect'>;

export interface ListFieldProps<T> extends FieldProps {
  text: string;
  options: readonly Option<T>[];
  chosen: Option<T> | undefined;
  /** Several may be chosen: the list stays open, and each pick is a change of that one. */
  several?: { isChosen(option: Option<T>): boolean };
  /** Instead of the list. Without it an empty list isn't shown, and the text need not be one of the options. */
  empty?: string;
  /** Enter takes the first one when no other is marked. */
  takesFirst?: boolean;
  /** What the user has to know of what was typed. */
  fault?: string | undefined;
  /** In pixels, when the options need more than the field has. */
  listWidth?: number;
  listClass?: string;
  /** Above and below the list. */
  header?: ReactNode;
  footer?: ReactNode;
  /** The list is there as soon as the field has the focus. */
  opensOnFocus?: boolean;
  onOpenChange?(isOpen: boolean): void;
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
  const { several, listWidth, listClass, header, footer, opensOnFocus, onOpenChange, ...others } = field;
  const { className, disabled, readOnly, invalid, suffix, onKeyDown, onBlur, onFocus, ...input } = others;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [marked, setMarked] = useState<T>();
  // what merely lies under the mouse isn't taken by leaving the field
  const isPointed = useRef(false);
  const isPicked = useRef(false);
  const isTyped = useRef(false);
  const id = useId();
  const isFixed = disabled || readOnly;
  const isShown = isOpen && !isFixed && (options.length > 0 || Boolean(empty));
  const isMarked = (option: Option<T>) =>
    marked === undefined && takesFirst ? !option.disabled : option.value === marked;
  const markedIndex = options.findIndex(isMarked);

  const setOpen = (open: boolean) => {
    if (open !== isOpen) onOpenChange?.(open);
    setIsOpen(open);
  };
  const mark = (value: T | undefined, byMouse = false) => {
    isPointed.current = byMouse;
    setMarked(value);
  };
  const open = () => {
    isTyped.current = false;
    setOpen(true);
    mark(chosen?.value);
  };
  const pick = (option: Option<T> | undefined) => {
    if (!option || option.disabled) return;
    onPick(option);
    isPicked.current = true;
    if (!several) setOpen(false);
  };
  useLayoutEffect(() => {
    // what is typed next looks for another one
    const input = anchor?.querySelector('input');
    if (isPicked.current && input === document.activeElement) input?.select();
    isPicked.current = false;
  });
  const move = (step: number) => {
    const usable = options.filter((option) => !option.disabled);
    const from = usable.findIndex(isMarked);
    const last = usable.length - 1;
    const isPage = Math.abs(step) > 1;
    const next = from < 0 ? (step > 0 ? 0 : -1) : isPage ? Math.max(0, Math.min(from + step, last)) : from + step;
    mark(usable.at(next > last ? 0 : next)?.value);
  };

  function press(event: KeyboardEvent<HTMLInputElement>): void {
    onKeyDown?.(event);
    if (event.nativeEvent.isComposing || event.defaultPrevented) return;
    const step = isFixed ? 0 : { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10 }[event.key];
    if (step) {
      if (isShown) move(step);
      else open();
    } else if (isShown && event.key === 'Enter' && markedIndex >= 0) {
      if (!event.repeat) pick(options[markedIndex]);
    } else if (isShown && event.key === 'Enter' && isTyped.current && !options.length && several) {
      // whoever looks for something that isn't there doesn't mean what was chosen before; of one the form says so
    } else if (isShown && event.key === 'Escape') {
      setOpen(false);
      onCancel();
    } else {
      // Tab takes it too, and goes on
      const isTaken = isShown && event.key === 'Tab' && empty && !several && !isPointed.current;
      if (isTaken && options[markedIndex] !== chosen) pick(options[markedIndex]);
      return;
    }
    // the key was meant for the list, not for the dialog around it
    event.preventDefault();
    event.stopPropagation();
  }

  const isBeside = ({ target }: MouseEvent) =>
    !isFixed && (target as Element).closest('.suffix') && !(target as Element).closest('button');
  const keepFocus = (event: MouseEvent) => isBeside(event) && event.preventDefault();
  /** The arrow does what a click on the text does, also where no caption leads the click there. */
  const pressArrow = (event: MouseEvent) => {
    if (!isBeside(event) || event.defaultPrevented) return;
    event.preventDefault();
    anchor?.querySelector('input')?.focus();
    if (isShown) setOpen(false);
    else open();
  };

  return (
    <span ref={setAnchor} className={classes('tm-select', className)} onMouseDown={keepFocus} onClick={pressArrow}>
      <TextField
        {...input}
        role="combobox"
        aria-expanded={isShown}
        aria-controls={isShown ? id : undefined}
        aria-activedescendant={isShown && markedIndex >= 0 ? `${id}-${markedIndex}` : undefined}
        aria-autocomplete="list"
        {...{ disabled, readOnly }}
        invalid={invalid || Boolean(fault)}
        value={text}
        onChange={(event) => {
          const typed = event.target.value;
          onText(typed);
          isTyped.current = true;
          setOpen(true);
          mark(undefined);
        }}
        onMouseUp={(event) => {
          if (isShown || !empty || takesFirst) return;
          // as by Tab: what is typed next looks for another one, and isn't put into the name of the chosen one
          event.preventDefault();
          event.currentTarget.select();
        }}
        onClick={() => (isShown && !opensOnFocus ? setOpen(false) : open())}
        onFocus={(event) => {
          event.target.select();
          if (opensOnFocus) open();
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
        suffix={suffix ?? (!readOnly && <Icon name="down" />)}
      />
      {isShown && (
        <Floating
          anchor={anchor}
          fill
          className={classes('tm-list', listClass)}
          style={{ width: listWidth }}
          onMouseDown={(event) => event.preventDefault()}
          // or a caption around the field would open it again
          onClick={(event) => event.preventDefault()}
        >
          {header && <div className="head">{header}</div>}
          {options.length > 0 ? (
            <OptionRows
              id={id}
              options={options}
              isChosen={several?.isChosen ?? ((option) => option.value === chosen?.value)}
              marked={markedIndex}
              follow={!isPointed.current}
              onPoint={(index) => mark(options[index]?.value, true)}
              onPick={pick}
              several={Boolean(several)}
            >
              {(option) => (
                <>
                  {option.depth ? <i style={{ width: option.depth * 14 - 16 }} /> : null}
                  {several && <i className="box" />}
                  <span className="label">{option.label}</span>
                  {option.detail !== undefined && <span className="detail">{option.detail}</span>}
                </>
              )}
            </OptionRows>
          ) : (
            <div className="none">{empty}</div>
          )}
          {footer && <div className="foot">{footer}</div>}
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
