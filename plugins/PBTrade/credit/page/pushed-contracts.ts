/*
 * Describes the list of credit contracts in the trade cache, valued at live prices. `contracts`
 * reads the cache and follows its change event, `worths` values those same records, and the list's
 * source joins the two. `debtOf` feeds both the cells and the total, and `profitOf` both the cells
 * and the sorting, so what is shown, summed and sorted agrees. The actions pass ticked rows on to
 * the repayment and extension popups.
 */
import {
  contractCellClass,
  contractColumns,
  contractOrders,
  contractProfit,
  contractValues,
  PBDicts as F,
  HoldingValues,
  type ListDescription,
  liabilityOf,
  numberOf,
  storeEvent,
  type TradeRow,
  textOf,
  valuedSource,
} from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import { cacheRecords, rowHost } from '../../lists/page/list-host';
import { valueSources } from '../../query-panels/page/holding-lists';
import { isPushed } from '../common/pushed-debts';
import { extendAction } from './extend-contracts';
import { repayPushedLoans, returnPushedSecurities } from './pushed-repayment';
import { repayAction } from './repay-action';

const contracts = cacheRecords(() => tradeCacheStore.getCreditContract(), storeEvent.CalcCreditContractChange);
const worths = new HoldingValues({ ...valueSources, records: contracts });

/** At the live price, where there is one. */
const debtOf = (row: TradeRow) => liabilityOf(row, worths.of(row).last || numberOf(row[F.FN_LASTPRICE]) || 0);

/**
 * Unlike `debtOf`, this doesn't fall back on the price in the row: `contractProfit` gets the live
 * price as it is, even if there is none.
 */
const profitOf = (row: TradeRow) => contractProfit(row, worths.of(row).last);

/** Contracts of credit accounts as the firm pushes them, by product. */
export function pushedContracts(): ListDescription<SearchFilterKey> {
  return {
    name: 'InstrContractQry',
    source: valuedSource(worths, contracts),
    accepts: (row) => isPushed({ account: (projectid) => tradeCacheStore.asset(projectid) }, row),
    columns: contractColumns,
    values: {
      ...contractValues(rowHost),
      ...{ [F.FN_TOTAL_UNREPAID_CONTRACT_AMT]: debtOf, [F.FN_FLOATPROFIT]: profitOf },
    },
    orders: { ...contractOrders(rowHost), [F.FN_FLOATPROFIT]: profitOf },
    cellClass: contractCellClass,
    filters: ['constractStatus', 'constractType', 'stock'],
    // nobody tells at what time of the day they were opened
    sort: [F.FN_ORDERDATE, F.FN_CONTRACT_SNO].map((sortKey) => ({ sortKey, asc: false })),
    group: (row) => ({ group: true, id: textOf(row[F.FN_FUNDID]) }),
    // All rows of a group share the product id, so the first one's account can name it. The
    // optional steps allow for a group without rows or an account that isn't found.
    groupValues: ([first]) => ({ [F.FN_FUNDNAME]: textOf(rowHost.account(first?.[F.FN_PROJECTID])?.fundname) }),
    sums: { debt: debtOf },
    totals: [{ label: '合约负债', sum: 'debt', decimals: 2 }],
    actions: [
      repayAction('reFund', '现金还款', repayPushedLoans),
      repayAction('reStock', '现券还券', returnPushedSecurities),
      extendAction(),
    ],
    empty: '没有融资融券合约',
    exportName: '两融合约',
  };
}
