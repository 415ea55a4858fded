import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { Event } from '../../../core/common/lifecycle';
import { captionOf, Dict } from '../../../core/common/vocabulary/captions';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';
import { type FieldProps, ListField, type Option } from '../kit/list-field';
import { type Search, useSearch } from './use-search';

export interface Security {
  readonly stkcode: string;
  readonly market: string;
  readonly name: string;
  /** Of a fund that is listed once for each way of getting it. */
  readonly chaneltype?: string;
}

export interface StockFieldProps<T extends Security = Security> extends FieldProps {
  /** Undefined while another one is typed. */
  value: T | '' | undefined;
  onChange(stock: T | '' | undefined): void;
  /** The best match first. */
  search: Search<T>;
  /** Tells that the search may find more than before. */
  news?: Event<unknown>;
  hideName?: boolean;
}

/**
 * A security by its code, name or initials. From the first key on the old one is not chosen any more, so that nothing is
 * done to a security that stands there no longer. Enter takes the first match, also one that is still on its way; a code
 * that can mean only one is taken by itself.
 */
export function StockField<T extends Security>(props: StockFieldProps<T>) {
  const { value, onChange, search, news, hideName, placeholder = '代码/简称/拼音', ...field } = props;
  const [typed, setTyped] = useState<string>();
  /** What to do with the answer that is on its way. */
  const [wanted, setWanted] = useState<'first' | 'exact'>();
  const before = useRef<T | ''>(undefined);
  /** It was taken before Enter could take it: that Enter is still meant for it, and must not send a form. */
  const isTakenEarly = useRef(false);
  const found = useSearch(search, news);
  const held = value || undefined;
  const chosen = held?.stkcode ? optionOf(held) : undefined;

  // set from outside, or taken away
  useEffect(() => {
    if (value === undefined) return;
    setTyped(undefined);
    // a search that is still on its way was for the one before
    setWanted(undefined);
  }, [value]);

  const take = (stock: T | undefined) => {
    setWanted(undefined);
    if (!stock) return;
    setTyped(undefined);
    onChange(stock);
  };
  const takeExact = (items: readonly T[]) => {
    const code = typed?.trim().toUpperCase();
    const exact = items.filter(({ stkcode }) => stkcode.toUpperCase() === code);
    take(exact.length === 1 ? exact[0] : undefined);
  };
  useEffect(() => {
    if (!wanted || found.isSearching) return;
    if (wanted === 'first') take(found.items[0]);
    else takeExact(found.items);
  });

  const type = (text: string) => {
    if (typed === undefined) before.current = value;
    setTyped(text);
    setWanted(undefined);
    if (value !== undefined) onChange(undefined);
    const { items } = found.ask(text.trim());
    const [only] = items;
    if (items.length !== 1 || only!.stkcode !== text.trim()) return;
    take(only);
    isTakenEarly.current = true;
  };
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    field.onKeyDown?.(event);
    // it ends a word of a Chinese keyboard, and asks for nothing yet
    if (event.nativeEvent.isComposing) return;
    // where Enter leads from field to field it may go on
    const isMeant = isTakenEarly.current && event.currentTarget.form?.dataset['steps'] === undefined;
    isTakenEarly.current = false;
    const isAwaited = typed && found.isSearching;
    if (event.key !== 'Enter' || event.defaultPrevented || !(isMeant || isAwaited)) return;
    event.preventDefault();
    event.stopPropagation();
    if (isAwaited) setWanted('first');
  };

  const missing = found.isSearching ? '查找中…' : found.hasFailed ? '查找失败，请重新输入' : '没有匹配的证券';
  const suffix =
    chosen && typed === undefined && !hideName ? (
      <span className="name">{chosen.name}</span>
    ) : (
      !field.readOnly && <Icon name="search" />
    );
  return (
    <ListField<string>
      maxLength={20}
      {...field}
      className={classes('stock-input', field.className)}
      placeholder={placeholder}
      listClass="tm-stocks"
      text={typed ?? chosen?.label ?? ''}
      options={typed === undefined ? [] : found.items.map(optionOf)}
      chosen={chosen}
      empty={typed?.trim() ? missing : ''}
      takesFirst={Boolean(typed?.trim())}
      onText={type}
      onPick={(option) => take(found.items.find((stock) => keyOf(stock) === option.value))}
      onCancel={() => {
        if (typed === undefined) return;
        setTyped(undefined);
        onChange(before.current ?? '');
      }}
      onLeave={() => typed !== undefined && setWanted((now) => now ?? 'exact')}
      onKeyDown={press}
      suffix={suffix}
    />
  );
}

function keyOf({ market, stkcode, chaneltype = '' }: Security): string {
  return `${market}:${stkcode}:${chaneltype}`;
}

function optionOf(stock: Security): Option & { name: string } {
  const { stkcode, name, market } = stock;
  const detail = (
    <>
      <span className="name">{name}</span>
      {captionOf(Dict.MarketCn, market)?.text}
    </>
  );
  return { value: keyOf(stock), label: stkcode, name, detail };
}
