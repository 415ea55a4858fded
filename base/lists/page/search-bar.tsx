import { type ReactNode, type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react';
import { MsgManager } from '../../backend/page/backend';
import { isRecord, textOf } from '../../core/common/trade/row';
import { savedLooks } from '../../ui/common/layout/saved-looks';
import { MultipleCombobox, SingleCombobox } from '../../ui/page/fields/comboboxes';
import type { Security } from '../../ui/page/fields/stock-field';
import { StockInput } from '../../ui/page/fields/stock-input';
import { Button } from '../../ui/page/kit/button';
import { classes } from '../../ui/page/kit/classes';
import { TextField } from '../../ui/page/kit/text-field';
import { toast } from '../../ui/page/kit/toast';
import { ToolTip } from '../../ui/page/kit/tooltip';
import { ALL, type Condition } from '../common/list-filter';
import { type SearchItem, type SearchValues, searchCondition } from '../common/search-conditions';
import { ShowList } from './show-list';

export interface SearchBarHandle {
  getSearchParamsStr(): Condition;
  getStoageSearchValue(): SearchValues | undefined;
}

export interface SearchBarProps {
  searchList: readonly SearchItem[];
  /** The choices are kept under this name. */
  configStoreKey?: string;
  useFilterMenu?: boolean;
  /** The item whose value changed, or "filterMenu". */
  onChange(condition: Condition, info: { toggleKey: string }): void;
  className?: string | undefined;
  /** An item whose value is wrong. */
  wrongKey?: string | undefined;
  children?: ReactNode;
  ref?: Ref<SearchBarHandle>;
}

interface Choices {
  shown: Readonly<Record<string, boolean>>;
  values: SearchValues;
}

/** Conditions side by side, and what they ask of a table. */
export function SearchBar(props: SearchBarProps) {
  const { searchList, configStoreKey, useFilterMenu, onChange, className, wrongKey, children, ref } = props;
  const place = configStoreKey && `SearchBar:${configStoreKey}`;
  const kept = () => {
    const stored = place ? savedLooks.get(place) : undefined;
    return isRecord(stored) ? (stored as unknown as Choices) : undefined;
  };
  const [choices, setChoices] = useState<Choices>(() => startOf(searchList, kept()));
  const shown = searchList.filter(({ key }) => choices.shown[key]);
  const conditionOf = ({ shown, values }: Choices) =>
    searchCondition(
      searchList.filter(({ key }) => shown[key]),
      values,
    );

  // what is offered may be the user's accounts: one that was taken from him would keep all rows away, and be shown nowhere
  const offerAnew = useEffectEvent(() => {
    const isKept = (item: SearchItem, value: unknown) => JSON.stringify(offered(item, value)) === JSON.stringify(value);
    const gone = searchList.filter((item) => !isKept(item, choices.values[item.key]));
    const left = gone.map((item) => [item.key, offered(item, choices.values[item.key])]);
    const next = { ...choices, values: { ...choices.values, ...Object.fromEntries(left) } };
    if (gone.length) change(next, '');
    else setChoices(next);
  });
  useEffect(() => {
    const following = MsgManager.on(MsgManager.event.cacheAssetsUpdate, () => offerAnew());
    return () => following.dispose();
  }, []);
  const tellFirst = useEffectEvent(() => onChange(conditionOf(choices), { toggleKey: '' }));
  useEffect(() => tellFirst(), []);
  useImperativeHandle(ref, () => ({
    getSearchParamsStr: () => conditionOf(choices),
    getStoageSearchValue: () => kept()?.values,
  }));

  function change(next: Choices, toggleKey: string): void {
    setChoices(next);
    if (place) savedLooks.set(place, next);
    onChange(conditionOf(next), { toggleKey });
  }
  return (
    <div role="search" className={classes('list-filters', className)}>
      {useFilterMenu && (
        <ShowList
          items={searchList.map(({ key, label }) => ({ key, label, isShown: Boolean(choices.shown[key]) }))}
          onChange={(key, isShown) => {
            // a filter that comes back begins without a value
            const { [key]: _gone, ...values } = choices.values;
            change({ shown: { ...choices.shown, [key]: isShown }, values }, 'filterMenu');
          }}
        />
      )}
      {shown.map((item) => (
        <SearchControl
          key={item.key}
          item={item}
          isWrong={item.key === wrongKey}
          value={choices.values[item.key]}
          onChange={(value) => change({ ...choices, values: { ...choices.values, [item.key]: value } }, item.key)}
        />
      ))}
      {children}
    </div>
  );
}

function startOf(items: readonly SearchItem[], kept: Choices | undefined): Choices {
  const shown = items.map(({ key, defaultShow = true }) => [key, kept?.shown[key] ?? defaultShow]);
  const values = items.map((item) => [item.key, offered(item, kept?.values[item.key]) ?? item.config?.defaultValue]);
  return { shown: Object.fromEntries(shown), values: Object.fromEntries(values) };
}

/** What can't be chosen any more isn't shown as chosen, and must not keep rows away either. */
function offered({ type, config = {} }: SearchItem, kept: unknown): unknown {
  if (type !== 'select' || kept === undefined) return kept;
  const codes = new Set(optionsOf(config).map(({ value }) => textOf(value)));
  const left = [kept].flat().filter((value) => codes.has(textOf(value)));
  return Array.isArray(kept) ? left : left[0];
}

const optionsOf = ({ options, option = [] }: NonNullable<SearchItem['config']>) => options ?? option;

interface ControlProps {
  item: SearchItem;
  isWrong: boolean;
  value: unknown;
  onChange(value: unknown): void;
}

function SearchControl({ item: { label, type, config = {} }, isWrong, value, onChange }: ControlProps) {
  const { placeholder = label, isMulti, mulTitle = '全部' } = config;
  const options = optionsOf(config);
  const field = {
    placeholder,
    'aria-label': label,
    invalid: isWrong,
    className: classes(config.className, isWrong && 'error'),
  };
  if (type === 'stockInput') {
    return (
      <StockInput
        {...field}
        value={isRecord(value) ? (value as unknown as Security) : ''}
        onInputStock={({ stkcode, market, name }) => onChange(stkcode ? { stkcode, market, name } : undefined)}
      />
    );
  }
  if (type !== 'select') {
    return <TextField {...field} value={textOf(value)} onChange={({ target }) => onChange(target.value.trim())} />;
  }
  if (!isMulti) {
    const chosen = value as string | number | undefined;
    return <SingleCombobox {...field} options={options} value={chosen} onSelect={onChange} />;
  }
  const codes = new Set(Array.isArray(value) ? value.map(textOf) : []);
  return (
    <MultipleCombobox
      {...{ ...field, options, all: { value: ALL, label: mulTitle } }}
      value={options.filter((option) => codes.has(textOf(option.value)))}
      onSelect={(picked) => onChange(picked.map((option) => option.value))}
    />
  );
}

export interface QueryBarProps extends Omit<SearchBarProps, 'useFilterMenu' | 'wrongKey' | 'ref'> {
  label?: string;
  onBtnClick(): void;
  /** What is wrong with what was typed: the query isn't run until it is mended. */
  result?: { error?: boolean; msg?: string; field?: string };
  alertType?: 'hint' | 'toast';
}

/** A search bar with a button that runs the query. */
export function QueryBar(props: QueryBarProps) {
  const { label = '查询', onBtnClick, result = {}, alertType = 'hint', onChange, className, children, ...bar } = props;
  const [wrongKey, setWrongKey] = useState<string>();
  const [isHinted, setHinted] = useState(false);
  const button = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    if (!isHinted) return;
    const press = ({ target }: Event) => !button.current?.contains(target as Node) && setHinted(false);
    window.addEventListener('pointerdown', press, { capture: true });
    return () => window.removeEventListener('pointerdown', press, { capture: true });
  }, [isHinted]);
  function click(): void {
    if (!result.error) return onBtnClick();
    setWrongKey(result.field);
    if (alertType === 'hint') setHinted(true);
    else toast({ type: 'error', content: result.msg ?? '', duration: 2000 });
  }
  return (
    <SearchBar
      {...bar}
      useFilterMenu
      className={classes('OBFilterBar', className)}
      wrongKey={wrongKey}
      onChange={(condition, info) => {
        if (info.toggleKey === wrongKey || info.toggleKey === 'filterMenu') setWrongKey(undefined);
        setHinted(false);
        onChange(condition, info);
      }}
    >
      <ToolTip title={result.msg ?? ''} open={isHinted} trigger="event" placement="bottom" type="error">
        <span ref={button}>
          <Button size="s" kind="main" className="OBValidBtn" throttle={false} onClick={click}>
            {label}
          </Button>
        </span>
      </ToolTip>
      {children}
    </SearchBar>
  );
}
