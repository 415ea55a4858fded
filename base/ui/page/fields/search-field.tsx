import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { type FieldProps, ListField, type Option } from '../kit/list-field';
import { useMissed } from '../kit/use-missed';
import { type Search, useSearch } from './use-search';

export interface SearchFieldHandle {
  focusInput(): void;
  /** Nothing is looked for any more. */
  leave(): void;
}

export interface SearchFieldProps<T extends Option> extends Omit<FieldProps, 'ref' | 'suffix'> {
  /** What is chosen. */
  value?: T;
  onSelect?(option: T): void;
  /** The field was emptied and left: nothing is chosen any more. Without it what was chosen stays. */
  onClear?(): void;
  /** What is offered for the typed keyword. */
  filterByValue: Search<T>;
  /** Offered as long as nothing is typed, with what stands above it. */
  suggested?: readonly T[];
  suggestedHead?: ReactNode;
  /** What is told when nothing is found. */
  missing?: string;
  /** At the end of the field. As a function it hears what is typed; `clear` begins anew. */
  suffix?: ReactNode | ((typed: string, clear: () => void) => ReactNode);
  listClass?: string;
  listWidth?: number;
  ref?: Ref<SearchFieldHandle>;
}

/**
 * One of what the caller finds for a keyword. The latest keyword counts: Enter before its answer is there takes the first
 * of that, and nothing that was found before.
 */
export function SearchField<T extends Option>(props: SearchFieldProps<T>) {
  const {
    value,
    onSelect,
    onClear,
    filterByValue,
    suggested = [],
    suggestedHead,
    missing = '没有匹配项',
    ...more
  } = props;
  const { suffix, ref, onKeyDown, ...field } = more;
  const [text, setText] = useState<string>();
  const [isWanted, setWanted] = useState(false);
  const { fault, setMissed } = useMissed(value);
  const found = useSearch(filterByValue);
  const box = useRef<HTMLSpanElement>(null);
  const input = () => box.current?.querySelector('input');
  useImperativeHandle(ref, () => ({ focusInput: () => input()?.focus(), leave: () => input()?.blur() }));
  const forget = () => {
    setText(undefined);
    setWanted(false);
  };
  const take = (option: Option) => {
    forget();
    onSelect?.(option as T);
  };
  const type = (typed: string) => {
    setText(typed);
    setMissed('');
    setWanted(false);
    found.ask(typed.trim());
  };
  useEffect(() => {
    if (!isWanted || found.isSearching) return;
    setWanted(false);
    const [first] = found.items;
    if (first) take(first);
  });
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event);
    if (event.key !== 'Enter' || !found.isSearching || event.defaultPrevented || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    setWanted(true);
  };
  const isTyped = Boolean(text?.trim());
  const told = found.isSearching ? '查找中…' : found.hasFailed ? '查找失败，请重新输入' : missing;
  const offersOwn = !isTyped && suggested.length > 0;
  return (
    <span ref={box} className="tm-combobox">
      <ListField
        {...field}
        text={text ?? value?.label ?? ''}
        options={offersOwn ? suggested : text === undefined || found.isSearching ? [] : found.items}
        chosen={value}
        takesFirst={isTyped}
        empty={isTyped ? told : ''}
        header={offersOwn && suggestedHead}
        opensOnFocus={offersOwn}
        fault={fault}
        onText={type}
        onPick={take}
        onCancel={forget}
        onLeave={() => {
          const typed = text?.trim();
          if (text === '' && value) onClear?.();
          else if (value && typed && typed !== value.label) setMissed(typed);
          forget();
        }}
        onKeyDown={press}
        suffix={typeof suffix === 'function' ? suffix(text ?? '', () => type('')) : suffix}
      />
    </span>
  );
}
