import { type CSSProperties, useEffect, useMemo, useState } from 'react';
import { Finder } from '../../../backend/common/base-info/finder';
import type { StockOption } from '../../../backend/common/base-info/records';
import { systemClock } from '../../../core/common/clock';
import { DisposableStore, type Event, toDisposable } from '../../../core/common/lifecycle';
import type { FuturesContractInfo } from '../../../core/common/trade/futures';
import { marketType } from '../../../core/common/vocabulary/codes';
import { CacheStore } from '../../../renderer/page/market';
import { BondStockField } from './bond-info-tip';
import { type Security, StockField, type StockFieldProps } from './stock-field';
import type { Search } from './use-search';

/** Nothing chosen, as callers keep it. */
const none: Security = { stkcode: '', market: '', name: '' };
const listed = 50;

type FieldProps = Omit<StockFieldProps, 'value' | 'defaultValue' | 'onChange' | 'search' | 'hideName' | 'style'>;

export interface InputComponentProps extends FieldProps {
  /** With it the caller says what is chosen, and an empty one clears the field. */
  value?: Security | '' | null;
  /** A security or a code to begin with. Made empty later, it clears the field. */
  defaultValue?: Partial<Security> | string | null;
  /** The matches, the best one first. */
  getStockSet: Search<Security>;
  /** Gets a security without a code while nothing is chosen. */
  onInputStock?(stock: Security): void;
  /** The same, when the field is left. */
  persistOnBlur?(stock: Security): void;
  hiddenStockName?: boolean;
  /** Tells beside the field what is to be known of a bond. */
  isShowBondRiskInfo?: boolean;
  width?: number | string;
  style?: CSSProperties;
}

/** A security's code, with whatever list the caller looks it up in. */
export function InputComponent(props: InputComponentProps) {
  const { value, defaultValue, getStockSet, onInputStock, persistOnBlur, hiddenStockName, ...others } = props;
  const { width, style, placeholder = '证券查找', isShowBondRiskInfo, onBlur, ...field } = others;
  const [own, setOwn] = useState<Security | '' | undefined>('');
  const isEmpty = !defaultValue || (typeof defaultValue === 'object' && !defaultValue.stkcode);
  const given = value || undefined;
  // while another one is typed, none is chosen, whoever keeps the value
  const shown = value === undefined ? own : given?.stkcode ? given : own && '';

  // biome-ignore lint/correctness/useExhaustiveDependencies: only what it begins with, and that it was taken away
  useEffect(() => {
    if (isEmpty) return setOwn('');
    if (typeof defaultValue === 'object') return setOwn({ ...none, ...defaultValue });
    const owned = new DisposableStore();
    let isDone = false;
    const look = async () => {
      const [first] = await getStockSet(defaultValue as string);
      if (isDone || !first) return;
      owned.dispose();
      // unless the user was faster
      setOwn((now) => (now === '' ? first : now));
    };
    owned.add(toDisposable(() => (isDone = true)));
    if (field.news) owned.add(field.news(() => void look()));
    void look();
    return () => owned.dispose();
  }, [isEmpty]);

  const Field = isShowBondRiskInfo ? BondStockField : StockField;
  return (
    <span className="tm-combobox" style={{ width, ...style }}>
      <Field
        {...field}
        placeholder={placeholder}
        value={shown}
        search={getStockSet}
        hideName={hiddenStockName}
        onChange={(stock: Security | '' | undefined) => {
          setOwn(stock);
          onInputStock?.(stock || none);
        }}
        onBlur={(event) => {
          persistOnBlur?.(shown || none);
          onBlur?.(event);
        }}
      />
    </span>
  );
}

export interface StockInputProps extends Omit<InputComponentProps, 'getStockSet'> {
  /** Securities unless given; "otc" funds over the counter, "ft" futures, "all" everything. */
  stockSetType?: 'otc' | 'ft' | 'all';
  /** Only these kinds. */
  stockType?: readonly string[];
  /** Only these entries, instead of all that the firm knows. */
  optionArr?: readonly Security[];
  optionsFilter?(stock: Security): boolean;
}

/** A security of those that the firm knows. */
export function StockInput({ stockSetType, stockType, optionArr, optionsFilter, ...field }: StockInputProps) {
  const getStockSet = useMemo(
    () => stockSearchOf({ stockSetType, stockType, optionArr, optionsFilter }),
    [stockSetType, stockType, optionArr, optionsFilter],
  );
  return <InputComponent {...field} getStockSet={getStockSet} news={securityNews} />;
}

/** Some options come when their page is opened. */
export const securityNews: Event<unknown> = (listener) => {
  const listening = new DisposableStore();
  for (const { onChange } of [CacheStore.stockInfo, CacheStore.stockOption]) listening.add(onChange(listener));
  return listening;
};

let futures: Finder<FuturesContractInfo> | undefined;
let options: Finder<StockOption> | undefined;

export function stockSearchOf(
  wishes: Pick<StockInputProps, 'stockSetType' | 'stockType' | 'optionArr' | 'optionsFilter'>,
) {
  const { stockSetType, stockType, optionArr, optionsFilter = () => true } = wishes;
  const isWanted = (stock: Security & { stktype: string }) =>
    (stockType?.includes(stock.stktype) ?? true) && optionsFilter(stock);
  return (text: string): readonly Security[] => {
    if (optionArr) {
      const wanted = text.toUpperCase();
      const isFound = ({ stkcode, name }: Security) =>
        [stkcode, name].some((part) => part.toUpperCase().includes(wanted));
      return optionArr.filter((stock) => isFound(stock) && optionsFilter(stock));
    }
    const found: Security[] = [];
    if (stockSetType !== 'ft') {
      // futures are among them, too: views know no others
      const isInSet = ({ market, stkcode }: Security) =>
        stockSetType === 'all'
          ? !CacheStore.futuresInfo.has(market, stkcode)
          : (market === marketType.CW) === (stockSetType === 'otc');
      const filter = (stock: Security & { stktype: string }) => isInSet(stock) && isWanted(stock);
      found.push(...CacheStore.searchStocks(text, { limit: listed, filter }));
    }
    if (stockSetType === 'ft' || stockSetType === 'all') {
      futures ??= new Finder(CacheStore.futuresInfo, systemClock);
      // their codes begin with letters, as initials do
      const contracts = new Set(
        [false, true].flatMap((isAutoPinyin) => futures!.find(text, { limit: listed, filter: isWanted, isAutoPinyin })),
      );
      found.push(
        ...[...contracts].map((data) => ({ stkcode: data.stkcode, market: data.market, name: data.name, data })),
      );
    }
    if (stockSetType === 'all') {
      options ??= new Finder(CacheStore.stockOption, systemClock);
      found.push(...options.find(text, { limit: listed, filter: isWanted }));
    }
    return found;
  };
}
