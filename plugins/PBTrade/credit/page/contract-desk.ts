/*
 * Holds the choice of account, kind and security, and gives the list page that belongs to it.
 * contractPage reads the choice, makes an id from it and hands over a load function that asks the
 * account's counter. The actions on the list repay for the chosen account and then reload, so the
 * list shows the debts that remain.
 */
import { firmToday } from '@ob/renderer';
import {
  contractCellClass,
  contractColumns,
  contractOrders,
  contractType,
  contractValues,
  PBDicts as F,
  type ListDescription,
  type ListPage,
  numberOf,
  principalOf,
  queriedSource,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ShowMessageBox } from '@ob/ui';
import { makeAutoObservable, observableRef } from 'mobx';
import { type CreditAccount, creditCounterOf } from '../../data/common/credit-counters';
import { seenAccounts } from '../../data/page/seen-accounts';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { repayCash, returnSecurities } from './counter-repayment';
import { extendAction } from './extend-contracts';
import { repayAction } from './repay-action';

// Contracts of credit accounts whose counters have to be asked for them. Each choice has a list of its own: going back to
// an account shows its contracts at once while they are asked for anew, and never those of another one.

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
   * A projectid as text; empty until the user chooses.
   */
  private chosen = '';
  kind: ContractKind = '';
  stock: ChosenStock | undefined = undefined;

  constructor() {
    // The stock is observed by reference: replace it whole, since a change inside the object goes
    // unnoticed.
    makeAutoObservable(this, { stock: observableRef });
  }

  get accounts(): CreditAccount[] {
    return seenAccounts().filter((asset) => creditCounterOf(asset) && !asset.isUnavailable());
  }

  get account(): CreditAccount | undefined {
    // Falls back to the first account when the chosen one isn't among them. The choice itself is
    // kept, so that account is shown again once it is back. Undefined when there are no accounts.
    return this.accounts.find(({ projectid }) => textOf(projectid) === this.chosen) ?? this.accounts[0];
  }

  choose(change: { account?: string; kind?: ContractKind; stock?: ChosenStock | undefined }): void {
    if (change.account !== undefined) this.chosen = change.account;
    if (change.kind !== undefined) this.kind = change.kind;
    // Tests for the key and not the value: stock given as undefined clears the filter, while a
    // change without the key leaves it alone.
    if ('stock' in change) this.stock = change.stock;
  }
}

export const contractDesk = new ContractDesk();

/** Asks about the account that is chosen. What is left of its debts is on show afterwards. */
const ofAccount = (repay: (account: CreditAccount) => Promise<void>) => async () => {
  // Read when the action runs, not when the list is described, so it is the account chosen at that
  // moment.
  const { account } = contractDesk;
  if (!account) return void ShowMessageBox('提示', '没有可用的信用账户');
  await repay(account);
  contractPage().reload();
};

/** The list of what is chosen now. */
export function contractPage(): ListPage {
  // Taken once for this page, so a later choice can't turn its load towards another account.
  const { account, kind, stock } = contractDesk;
  const stkcode = stock?.stkcode ?? '';
  const load = async (): Promise<readonly TradeRow[]> => {
    if (!account) return [];
    // The account comes from the getter that keeps only those with a counter, hence the assertion.
    // The day is asked for at each load, so a page left open overnight doesn't query with
    // yesterday's date.
    const rows = await creditCounterOf(account)!.contracts(ask, account, { type: kind, stkcode, today: firmToday() });
    return rows.map((row) => ({
      ...row,
      stkname: tradeCacheStore.stock(textOf(row['market']), textOf(row['stkcode']))?.name ?? row['stkname'],
    }));
  };
  // An empty kind or code still leaves its dash: project 1, all kinds and code 600010 give
  // CreditContractQry-1--600010.
  const id = ['CreditContractQry', textOf(account?.projectid), kind, stkcode].join('-');
  return tradePage(id, () => creditContracts(load));
}

/**
 * An unreadable principal counts as zero; as NaN it would spoil the whole sum and the sort order.
 */
const unpaidOf = (row: TradeRow) => numberOf(principalOf(row)) || 0;

function creditContracts(load: () => Promise<readonly TradeRow[]>): ListDescription<SearchFilterKey> {
  return {
    name: 'CreditContractQry',
    source: queriedSource(load, systemClock),
    columns: contractColumns,
    values: { ...contractValues(rowHost), [F.FN_UNREPAID_CONTRACT_AMT]: principalOf },
    orders: { ...contractOrders(rowHost), [F.FN_UNREPAID_CONTRACT_AMT]: unpaidOf },
    cellClass: contractCellClass,
    ...{ filters: [], sort: { sortKey: 'orderdate', asc: false }, empty: '该账户没有合约' },
    sums: { debt: unpaidOf },
    totals: [{ label: '未归还金额', sum: 'debt', decimals: 2 }],
    actions: [
      repayAction('reFund', '现金还款', ofAccount(repayCash)),
      repayAction('reStock', '现券还券', ofAccount(returnSecurities)),
      extendAction(() => contractPage().reload()),
    ],
    exportName: '信用合约',
  };
}
