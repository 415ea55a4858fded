import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { type FieldProps, ListField, type Option } from '../kit/list-field';
import { type Search, useSearch } from './use-search';

export interface SearchFieldHandle {
  focusInput(): void;
}

export interface SearchFieldProps<T extends Option> extends Omit<FieldProps, 'ref'> {
  /** What is chosen. */
  value?: T;
  onSelect?(option: T): void;
  /** What is offered for the typed keyword. */
  filterByValue: Search<T>;
  ref?: Ref<SearchFieldHandle>;
}

/** One of what the caller finds for a keyword. The latest keyword counts. */
export function SearchField<T extends Option>({ value, onSelect, filterByValue, ref, ...field }: SearchFieldProps<T>) {
  const [text, setText] = useState<string>();
  const found = useSearch(filterByValue);
  const box = useRef<HTMLSpanElement>(null);
  useImperativeHandle(ref, () => ({ focusInput: () => box.current?.querySelector('input')?.focus() }));
  const forget = () => setText(undefined);
  const missing = found.isSearching ? '查找中…' : found.hasFailed ? '查找失败，请重新输入' : '没有匹配项';
  return (
    <span ref={box} className="tm-combobox">
      <ListField
        {...field}
        text={text ?? value?.label ?? ''}
        options={text === undefined || found.isSearching ? [] : found.items}
        chosen={value}
        takesFirst={Boolean(text?.trim())}
        empty={text?.trim() ? missing : ''}
        onText={(typed) => {
          setText(typed);
          found.ask(typed.trim());
        }}
        onPick={(option) => {
          forget();
          onSelect?.(option as T);
        }}
        onCancel={forget}
        onLeave={forget}
      />
    </span>
  );
}
