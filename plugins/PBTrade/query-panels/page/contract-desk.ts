/*
 * Lists the financing and securities contracts of one credit account and offers to repay them.
 * `ContractDesk` holds the chosen account, kind and stock; its `load` is the source of the list,
 * asks the account's counter and keeps each answer by what was asked. The repay actions take their
 * account from the same desk, so they apply to the account whose contracts are chosen, not to
 * ticked rows.
 */
import {
  contractType,
  type ListAction,
  type ListDescription,
  numberOf,
  queriedSource,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ShowMessageBox } from '@ob/ui';
import { makeAutoObservable, observableRef } from 'mobx';
import { type CreditAccount, creditCounterOf } from '../../data/common/credit-counters';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { contractCellClass, contractColumns, contractOrders, contractValues } from '../common/credit-contracts';
import type { SearchFilterKey } from '../common/filters';
import { rowHost } from './list-host';
import { repayCash, returnSecurities } from './repay-popups';

// Contracts of credit accounts whose counters have to be asked for them. What was asked is kept for as long as the window
// lives, so that going back to an account shows its contracts at once.

export const contractKinds = [
  { value: '', label: '全部合约' },
  { value: contractType.financing, label: '融资合约' },
  { value: contractType.securities, label: '融券合约' },
] as const;

export type ContractKind = (typeof contractKinds)[number]['value'];

export interface ChosenStock {
  market: string;
  stkcode: string;
  name: string;
}

class ContractDesk {
  /**
   * A project id as text; '' until one is chosen, which lets `account` fall back to the first.
   */
  private chosen = '';
  kind: ContractKind = '';
  stock: ChosenStock | undefined = undefined;
  /** Asks the counter although the answer is known. */
  isFresh = false;
  private readonly answers = new Map<string, readonly TradeRow[]>();

  constructor() {
    // `isFresh` stays a plain field, so setting or clearing it sets off no reaction. `stock` is
    // watched by reference: replacing it counts, changing its insides doesn't.
    makeAutoObservable<this, 'answers'>(this, { answers: false, isFresh: false, stock: observableRef, load: false });
  }

  /**
   * Only accounts with a counter get in here, which is what lets `load` use
   * `creditCounterOf(account)!`.
   */
  get accounts(): CreditAccount[] {
    return tradeCacheStore.getAsset().filter((asset) => creditCounterOf(asset) && !asset.isUnavailable());
  }

  /**
   * If the chosen account drops out of the list, the first one takes its place; with no accounts
   * there is none.
   */
  get account(): CreditAccount | undefined {
    return this.accounts.find(({ projectid }) => textOf(projectid) === this.chosen) ?? this.accounts[0];
  }

  choose(change: { account?: string; kind?: ContractKind; stock?: ChosenStock | undefined }): void {
    if (change.account !== undefined) this.chosen = change.account;
    if (change.kind !== undefined) this.kind = change.kind;
    // `in` tells a stock that is cleared, `{ stock: undefined }`, from a change that doesn't
    // mention the stock.
    if ('stock' in change) this.stock = change.stock;
  }

  load = async (): Promise<readonly TradeRow[]> => {
    // All choices are read before the wait, so an answer is filed under what was asked even if the
    // user has moved on meanwhile.
    const { account, kind, stock, isFresh } = this;
    if (!account) return [];
    const stkcode = stock?.stkcode ?? '';
    // Account 1001 with every kind and stock 600100 gives '1001--600100'.
    const key = [textOf(account.projectid), kind, stkcode].join('-');
    const known = this.answers.get(key);
    // Good for one load: cleared before the counter is asked, so later loads use kept answers
    // again.
    this.isFresh = false;
    if (known && !isFresh) return known;
    const rows = await creditCounterOf(account)!.contracts(ask, account, { type: kind, stkcode });
    // The cache's name for a stock goes first; the counter's own is used where the cache has none.
    const named = rows.map((row) => ({
      ...row,
      stkname: tradeCacheStore.stock(textOf(row['market']), textOf(row['stkcode']))?.name ?? row['stkname'],
    }));
    // Reached only when the counter has answered, so a failure isn't kept and the next load asks
    // again.
    this.answers.set(key, named);
    return named;
  };
}

export const contractDesk = new ContractDesk();

/**
 * Makes a list action that looks up the account when it is run, not when the list is described, so
 * it follows later choices.
 */
const act = (id: string, caption: string, run: (account: CreditAccount) => Promise<unknown>): ListAction => ({
  ...{ id, caption, action: id, log: [`[CreditContractRepay.${id}]`, `[合约-${caption}]`] },
  async run() {
    const { account } = contractDesk;
    if (account) await run(account);
    else ShowMessageBox('提示', '没有可用的信用账户');
    return [];
  },
});

/**
 * Newest contracts come first. In the sum `|| 0` keeps a row whose debt isn't a number from
 * spoiling the total.
 */
export function creditContracts(): ListDescription<SearchFilterKey> {
  return {
    name: 'CreditContractQry',
    source: queriedSource(contractDesk.load, systemClock),
    columns: contractColumns,
    values: contractValues(rowHost),
    orders: contractOrders(rowHost),
    cellClass: contractCellClass,
    ...{ filters: [], sort: { sortKey: 'orderdate', asc: false }, empty: '该账户没有合约' },
    sums: { debt: (row) => numberOf(row['total_unrepaid_contract_amt']) || 0 },
    totals: [{ label: '未归还金额', sum: 'debt', decimals: 2 }],
    actions: [act('reFund', '现金还款', repayCash), act('reStock', '现券还券', returnSecurities)],
    exportName: '信用合约',
  };
}
