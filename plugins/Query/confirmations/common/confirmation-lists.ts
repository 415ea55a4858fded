/*
 * Describes three lists of confirmations: fund orders, fund matches and deliveries on exchanges.
 * Each joins a form from askedQuery, whose question turns the form's values into pages of rows,
 * with the look of an existing list, and puts a column for the operation on a row in front. The
 * caller hands in that operation and the batch actions, so nothing here knows how a file is
 * fetched. The order of the spreads matters, since a later property replaces an earlier one of the
 * same name.
 */
import {
  accountsOf,
  type ListAction,
  type ListDescription,
  PB_LBM,
  type SharedFilterKey,
  type TradeRow,
} from '@ob/trade';
import { accountRules, dateRules } from '../../common/query-checks';
import { askedQuery } from '../../common/query-form';
import { recordedPages } from '../../common/query-pages';
import { deliveries } from '../../flows/common/deliveries';
import { withAccounts } from '../../flows/common/flow-list';
import type { FlowHost } from '../../flows/common/flow-pages';
import {
  daysOf,
  type FundTradeHost,
  fundMatchLook,
  fundMatchPages,
  fundOrderLook,
  fundOrderPages,
  newKeys,
} from '../../trades/common/fund-trades';

// Orders and matches of funds over the counter that the firm has confirmed: each can be had as a file.

export type ConfirmationHost = FlowHost & FundTradeHost;

/** What a list does with its rows. */
export interface ConfirmationTools {
  readonly actions: readonly ListAction[];
  readonly operation: (row: TradeRow) => object;
}

/**
 * Ties the column to its drawing: the column's title and the key in drawings must be the same
 * string.
 */
const OPERATION = 'operation';
const operationColumn = {
  label: '操作',
  title: OPERATION,
  width: 70,
  isDrawn: true,
  brief: true,
  sortable: false,
} as const;

const rules = [...dateRules, ...accountRules];

export function fundOrderConfirmations(
  host: ConfirmationHost,
  { actions, operation }: ConfirmationTools,
): ListDescription<SharedFilterKey> {
  const look = fundOrderLook(host);
  return {
    name: 'TradeConfirmation_OrderFundGrid_name',
    ...askedQuery<number>(host, {
      fields: ['intraday', 'has_dividend_way', 'dates', 'funds', 'input_stock'],
      rules,
      // instrtype goes out as a number, the character code of '3', which is 51.
      question: (values) =>
        fundOrderPages(host, values, { instrsource: 65, instrtype: '3'.charCodeAt(0), querytype: 1 }),
    }),
    ...{ ...look, columns: [operationColumn, ...look.columns], drawings: { [OPERATION]: operation }, actions },
    filters: [],
    ...{ empty: '没有委托确认单', title: '委托确认单', exportName: '委托确认单场外基金' },
  };
}

export function fundMatchConfirmations(
  host: ConfirmationHost,
  { actions, operation }: ConfirmationTools,
): ListDescription<SharedFilterKey> {
  const look = fundMatchLook(host);
  return {
    name: 'TradeConfirmation_MatchFundGrid_name',
    ...askedQuery<never>(host, {
      fields: ['intraday', 'omitdividend', 'dates', 'funds', 'input_stock'],
      rules,
      question: (values) => fundMatchPages(host, values, { funcid: 0, is_trade_statement: 1 }),
    }),
    ...{ ...look, columns: [operationColumn, ...look.columns], drawings: { [OPERATION]: operation }, actions },
    filters: [],
    ...{ empty: '没有成交确认单', title: '成交确认单', exportName: '成交确认单场外基金' },
  };
}

/** On exchanges: deliveries, each of which is confirmed. */
export function stockMatchConfirmations(
  host: ConfirmationHost,
  { actions, operation }: ConfirmationTools,
): ListDescription<SharedFilterKey> {
  // Taken for its columns and the rest of its look; the form, drawings, sort and names given below
  // replace its own.
  const list = deliveries(host, actions);
  const title = '成交确认单场内证券';
  return {
    ...list,
    ...askedQuery<TradeRow>(host, {
      ...{ fields: ['intraday', 'dates', 'funds'], rules },
      question: (values) => {
        const accounts = accountsOf(values.funds, 'fundacct', host.assets()).join();
        const params = { accounts, ...daysOf(values), is_trade_statement: 1 };
        const ask = withAccounts(host, recordedPages(host, PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJG, params));
        // Made once for a question and not for a page, so that one mapper handles the rows of all
        // pages this question leads to.
        const keyed = newKeys();
        return async (record) => {
          const page = await ask(record);
          // Only the rows are replaced; whatever else came with the page, such as where to go on,
          // is kept.
          return { ...page, rows: page.rows.map(keyed) };
        };
      },
    }),
    columns: [operationColumn, ...list.columns.map((column) => ({ ...column, sortable: false }))],
    drawings: { [OPERATION]: operation },
    sort: [{ sortKey: 'init_date', asc: false }],
    ...{ name: 'TradeConfirmation_MatchInStockGrid_name', title, exportName: title, empty: '没有成交确认单' },
  };
}
