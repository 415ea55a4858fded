import { type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import { classes } from './classes';
import { Icon } from './icons';
import { Popup } from './popup';
import { TextField, type TextFieldProps } from './text-field';

export interface Option<T = string> {
  value: T;
  label: string;
  /** At the end of the line, weaker than the label. */
  detail?: ReactNode;
  /** What else it is found by: a code, the first letters of its sounds. */
  keys?: string;
  disabled?: boolean;
}

type FieldProps = Omit<TextFieldProps, 'value' | 'onChange' | 'onSelect' | 'suffix'>;

export interface SelectProps<T> extends FieldProps {
  options: readonly Option<T>[];
  value: T | undefined;
  onChange(value: NoInfer<T>): void;
  /** Instead of the list, when there is nothing to choose. */
  empty?: string;
}

/** One of a list. Typing looks for it; arrows and Enter take it. */
export function Select<T extends string | number>(props: SelectProps<T>) {
  const { options, value, onChange, empty = '无可选项', ...field } = props;
  const [query, setQuery] = useState<string>();
  const chosen = options.find((option) => option.value === value);
  return (
    <ListField
      {...field}
      text={query ?? chosen?.label ?? ''}
      options={query ? options.filter((option) => isFoundBy(option, query)) : options}
      chosen={chosen}
      empty={query ? '没有匹配项' : empty}
      onText={setQuery}
      onPick={(option) => onChange(option.value)}
      onLeave={() => setQuery(undefined)}
    />
  );
}

export interface SuggestFieldProps extends FieldProps {
  value: string;
  onChange(text: string): void;
  suggestions: readonly Option[];
}

/** Any text, with some at hand. */
export function SuggestField({ value, onChange, suggestions, ...field }: SuggestFieldProps) {
  const [isTyping, setTyping] = useState(false);
  return (
    <ListField
      {...field}
      text={value}
      options={isTyping ? suggestions.filter((option) => isFoundBy(option, value)) : suggestions}
      chosen={suggestions.find((option) => option.value === value)}
      onText={(text) => {
        setTyping(true);
        onChange(text);
      }}
      onPick={(option) => onChange(option.value)}
      onLeave={() => setTyping(false)}
    />
  );
}

interface ListFieldProps<T> extends FieldProps {
  text: string;
  options: readonly Option<T>[];
  chosen: Option<T> | undefined;
  /** Without it an empty list isn't shown. */
  empty?: string;
  onText(text: string): void;
  onPick(option: Option<T>): void;
  /** The list closed, or the field lost the focus. */
  onLeave(): void;
}

function ListField<T extends string | number>(props: ListFieldProps<T>) {
  const { text, options, chosen, empty, onText, onPick, onLeave, className, disabled, onKeyDown, ...field } = props;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const [marked, setMarked] = useState<T>();
  const id = useId();
  const isShown = isOpen && !disabled && (options.length > 0 || Boolean(empty));
  const markedIndex = options.findIndex((option) => option.value === marked);

  const open = () => {
    setOpen(true);
    setMarked(chosen?.value);
  };
  const close = () => {
    setOpen(false);
    onLeave();
  };
  const pick = (option: Option<T> | undefined) => {
    if (!option || option.disabled) return;
    onPick(option);
    close();
  };
  const move = (step: number) => {
    const usable = options.filter((option) => !option.disabled);
    const from = usable.findIndex((option) => option.value === marked);
    const next = from < 0 ? (step > 0 ? 0 : -1) : (from + step) % usable.length;
    setMarked(usable.at(next)?.value);
  };

  function press(event: KeyboardEvent<HTMLInputElement>): void {
    onKeyDown?.(event);
    if (event.nativeEvent.isComposing || event.defaultPrevented) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      if (isShown) move(step);
      else open();
    } else if (isShown && event.key === 'Enter' && markedIndex >= 0) pick(options[markedIndex]);
    else if (isShown && event.key === 'Escape') close();
    else return;
    // the key was meant for the list, not for the dialog around it
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <span ref={setAnchor} className={classes('tm-select', className)}>
      <TextField
        {...field}
        role="combobox"
        aria-expanded={isShown}
        aria-controls={isShown ? id : undefined}
        aria-activedescendant={isShown && markedIndex >= 0 ? `${id}-${markedIndex}` : undefined}
        aria-autocomplete="list"
        disabled={disabled}
        value={text}
        onChange={(event) => {
          const typed = event.target.value;
          onText(typed);
          setOpen(true);
          // a select takes the first match, a free text stays what was typed
          setMarked(empty ? options.find((option) => isFoundBy(option, typed))?.value : undefined);
        }}
        onClick={() => (isShown ? close() : open())}
        onFocus={(event) => event.target.select()}
        onBlur={close}
        onKeyDown={press}
        suffix={<Icon name="down" />}
      />
      {isShown && (
        <Popup anchor={anchor} fill id={id} role="listbox" className="tm-list" onMouseDown={(e) => e.preventDefault()}>
          {options.map((option, index) => (
            <div
              key={option.value}
              id={`${id}-${index}`}
              role="option"
              ref={option.value === marked ? (line) => line?.scrollIntoView({ block: 'nearest' }) : undefined}
              aria-selected={option.value === chosen?.value}
              aria-disabled={option.disabled}
              className={classes(option.value === marked && 'marked')}
              onPointerMove={() => option.value !== marked && setMarked(option.value)}
              onClick={() => pick(option)}
            >
              <span className="label">{option.label}</span>
              {option.detail !== undefined && <span className="detail">{option.detail}</span>}
            </div>
          ))}
          {options.length === 0 && <div className="none">{empty}</div>}
        </Popup>
      )}
    </span>
  );
}

function isFoundBy({ label, keys = '' }: Option<unknown>, query: string): boolean {
  return `${label}\n${keys}`.toLowerCase().includes(query.trim().toLowerCase());
}
