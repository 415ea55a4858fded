/*
 * Draws the bar that narrows the rows of a repayment question by product, account and, for
 * securities, code; the buttons that fill quantities come in as children. Choices stay in local
 * state until the filter button or Enter calls `filter`, which then sets `confirmation.filter` for
 * the whole popup. The products and accounts on offer are gathered from the question's own lines,
 * and all of them are chosen at first.
 */
import { type TradeRow, textOf } from '@ob/trade';
import { Button, MultipleCombobox, StockInput } from '@ob/ui';
import { runInAction } from 'mobx';
import { type KeyboardEvent, type ReactNode, useMemo, useState } from 'react';
import type { Confirmation } from '../../confirm-popups/common/confirmation';
import { accountNames } from '../../confirm-popups/common/row-values';
import { tradeCacheStore } from '../../data/page/trade-data';

interface ReturnFilterBarProps {
  confirmation: Confirmation;
  /** The rows are securities, so one of them can be looked for. */
  hasCodes: boolean;
  /** What fills all quantities at once. */
  children: ReactNode;
}

type Options = readonly { readonly value: string; readonly label: string }[];
/**
 * Stands for the entry that chooses everything. `Choices` swaps it for the full list of options,
 * so it never reaches the state or the filter. It must differ from every real id.
 */
const ALL = '-1';

/** Shows the rows of some products, accounts or one security. Those that it hides go out as well. */
export function ReturnFilterBar({ confirmation, hasCodes, children }: ReturnFilterBarProps) {
  const options = useMemo(() => optionsOf(confirmation), [confirmation]);
  const [products, setProducts] = useState<Options>(options.products);
  const [accounts, setAccounts] = useState<Options>(options.accounts);
  const [code, setCode] = useState('');
  const filter = () => {
    // The ids are compared as text, in the form in which `optionsOf` stored them. With nothing
    // chosen a set is empty and no row passes.
    const [funds, projects] = [products, accounts].map((chosen) => new Set(chosen.map(({ value }) => value)));
    // Comparing lengths is enough, since the chosen entries are taken from the options. With 3
    // products and 5 accounts all chosen and no code, the filter is removed; with 2 of the 3
    // products, `passes` is set.
    const isAll = !code && products.length === options.products.length && accounts.length === options.accounts.length;
    const passes = ({ fundid, projectid, stkcode }: TradeRow) =>
      funds!.has(textOf(fundid)) && projects!.has(textOf(projectid)) && (!code || stkcode === code);
    runInAction(() => {
      confirmation.filter = isAll ? undefined : passes;
    });
  };
  /** Who looks for rows doesn't mean to send them yet. */
  const press = (event: KeyboardEvent) => {
    // Acts only on Enter in an input that hasn't used the key itself, for example to pick an
    // entry. Enter on a button still presses that button.
    if (event.key !== 'Enter' || event.defaultPrevented || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    filter();
  };
  return (
    <div className="repay-bar" onKeyDown={press}>
      <span>产品：</span>
      <Choices label="产品" all="全部产品" options={options.products} value={products} onSelect={setProducts} />
      <span>资产单元：</span>
      <Choices label="资产单元" all="全部资产单元" options={options.accounts} value={accounts} onSelect={setAccounts} />
      {hasCodes && (
        <>
          <span>代码：</span>
          <StockInput
            aria-label="证券代码查找"
            placeholder="证券代码查找"
            width={130}
            optionArr={options.securities}
            onInputStock={({ stkcode }) => setCode(stkcode)}
          />
        </>
      )}
      <Button onClick={filter}>筛选</Button>
      {children}
    </div>
  );
}

interface ChoicesProps {
  label: string;
  all: string;
  options: Options;
  value: Options;
  onSelect(chosen: Options): void;
}

function Choices({ label, all, options, value, onSelect }: ChoicesProps) {
  return (
    <MultipleCombobox
      {...{ options, value, 'aria-label': label, placeholder: '未选择' }}
      all={{ value: ALL, label: all }}
      virtual
      onSelect={(chosen) => onSelect(chosen.some((one) => one.value === ALL) ? options : chosen)}
    />
  );
}

/**
 * Maps keep one entry per id, in the order of first appearance, however many lines share it.
 */
function optionsOf({ lines }: Confirmation) {
  const [products, accounts] = [new Map<string, string>(), new Map<string, string>()];
  const securities = new Map<string, { market: string; stkcode: string; name: string }>();
  for (const { row } of lines) {
    const { fundname, projectname } = accountNames(tradeCacheStore, row['projectid']);
    products.set(textOf(row['fundid']), fundname);
    accounts.set(textOf(row['projectid']), projectname);
    const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
    // Keyed by code alone, just as the filter compares only the code.
    securities.set(stkcode, { market, stkcode, name: tradeCacheStore.stock(market, stkcode)?.name ?? '' });
  }
  const listed = (names: ReadonlyMap<string, string>): Options =>
    [...names].map(([value, label]) => ({ value, label }));
  return { products: listed(products), accounts: listed(accounts), securities: [...securities.values()] };
}
