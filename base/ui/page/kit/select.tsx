import { useState } from 'react';
import { findOptions, meantOption } from '../../common/options';
import { type FieldProps, ListField, type Option } from './list-field';
import { useMissed } from './use-missed';

export type { Option };

export interface SelectProps<T> extends FieldProps {
  options: readonly Option<T>[];
  value: T | undefined;
  onChange(value: NoInfer<T>): void;
  /** Instead of the list, when there is nothing to choose. */
  empty?: string;
  /** Nothing need be chosen: what it is then, when the text is deleted. Without it the choice stays. */
  emptiedAs?: NoInfer<T>;
}

/** One of a list. Typing looks for it; arrows and Enter take it, and so does Tab. */
export function Select<T extends string | number>(props: SelectProps<T>) {
  const { options, value, onChange, empty = '无可选项', emptiedAs, ...field } = props;
  const [query, setQuery] = useState<string>();
  const chosen = options.find((option) => option.value === value);
  const { fault, setMissed } = useMissed(chosen);

  /** What was typed and not taken counts when it can mean one option only; else the user is told that it doesn't. */
  function leave(): void {
    setQuery(undefined);
    const typed = query?.trim() ?? '';
    if (query === '' && chosen && emptiedAs !== undefined) return onChange(emptiedAs);
    if (!typed || typed === chosen?.label) return;
    const meant = meantOption(options, typed);
    if (!meant || meant.disabled) setMissed(typed);
    else if (meant !== chosen) onChange(meant.value);
  }

  return (
    <ListField
      {...field}
      text={query ?? chosen?.label ?? ''}
      options={query ? findOptions(options, query) : options}
      chosen={chosen}
      empty={query ? '没有匹配项' : empty}
      takesFirst={Boolean(query?.trim())}
      fault={fault}
      onText={(text) => {
        setMissed('');
        setQuery(text);
      }}
      onPick={(option) => {
        setMissed('');
        setQuery(undefined);
        onChange(option.value);
      }}
      onCancel={() => setQuery(undefined)}
      onLeave={leave}
    />
  );
}

export interface SuggestFieldProps extends FieldProps {
  value: string;
  onChange(text: string): void;
  suggestions: readonly Option[];
  /** In pixels, when they need more than the field has. */
  listWidth?: number;
}

/** Any text, with some at hand. */
export function SuggestField({ value, onChange, suggestions, ...field }: SuggestFieldProps) {
  const [isTyping, setTyping] = useState(false);
  const endTyping = () => setTyping(false);
  return (
    <ListField
      {...field}
      text={value}
      options={isTyping ? findOptions(suggestions, value) : suggestions}
      chosen={suggestions.find((option) => option.value === value)}
      onText={(text) => {
        setTyping(true);
        onChange(text);
      }}
      onPick={(option) => {
        endTyping();
        onChange(option.value);
      }}
      onCancel={endTyping}
      onLeave={endTyping}
    />
  );
}
