/*
 * Builds the grid of repo contracts from a source of rows. Agreed repos and those of the market
 * tell rate and money differently, so both are first brought to one measure, and the display as
 * well as the sorting start from there. Loans of bonds are kept out when rows are accepted.
 */
import {
  accountOrders,
  accountValues,
  Dict,
  div,
  PBDicts as F,
  formatIntToTime,
  formatMoneyDefault,
  formatPercent,
  getBsflagColor,
  isRepurchaseAgreement,
  isSZBondLendingAgreement,
  type ListDescription,
  type ListSource,
  mul,
  numberOf,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { BOND_FACE } from '../../rules/common/bond-face';

// The repos of all kinds that accounts have on either side, as the firm tells them.

type GridColumn = ListDescription['columns'][number];
const column = (title: string, label: string, width: number, more: Partial<GridColumn> = {}): GridColumn => ({
  ...{ title, label, width, sortable: true, ...more },
});
const columns: readonly GridColumn[] = [
  column(F.FN_TRDDATE, '成交日期', 90, { dataType: 'date' }),
  column(F.FN_MATCHTIME, '成交时间', 84),
  column(F.FN_FUNDNAME_PROJECTNAME, '产品/账户', 200),
  column(F.FN_STKCODE, '证券代码', 80),
  column(F.FN_STKNAME, '证券名称', 110),
  column(F.FN_BSFLAG_S, '交易方向', 110, { sortMapping: F.FN_BSFLAG }),
  column(F.FN_MATCHQTY, '成交数量', 100, { dataType: 'number' }),
  column(F.FN_MATCHAMT_S, '成交金额', 124, { sortMapping: F.FN_MATCHAMT }),
  column(F.FN_MATCHPRICE, '回购利率', 84),
  column(F.FN_BB_INTR, '回购利息', 100),
  column(F.FN_BB_MATCHDATE, '到期日期', 90, { dataType: 'date' }),
  column(F.FN_BB_STATUS, '状态', 72),
];
/**
 * Only for styling: these cells get the class for numbers.
 */
const numbers = new Set<string>([F.FN_MATCHQTY, F.FN_MATCHAMT_S, F.FN_MATCHPRICE, F.FN_BB_INTR]);

/** As a fraction: so agreed repos have it. Repos of the exchanges' own markets have it as it was traded, in percent. */
export function rateOf({ bsflag, matchprice }: TradeRow): number {
  // A missing or unreadable rate becomes 0, so that sorting never meets NaN.
  const rate = numberOf(matchprice) || 0;
  // An agreed repo at 0.025 stays as it is and a market repo at 2.5 is divided by 100, so both end
  // as 0.025 and sort as equals.
  return isRepurchaseAgreement(textOf(bsflag)) ? rate : div(rate, 100);
}

/** The money: of agreed repos it isn't the face value of what is pledged. What isn't told is pushed as 0. */
export function amountOf({ matchamt, matchqty }: TradeRow): number {
  // The amount told comes first; 0, blank or unreadable falls back to the quantity times the face
  // value, which is 0 if the quantity is missing too.
  return numberOf(matchamt) || mul(numberOf(matchqty) || 0, BOND_FACE);
}

/** As it is stored or as it is shown. */
const isDue = (row: TradeRow) => ['1', '已到期'].includes(textOf(row[F.FN_BB_STATUS]));

/**
 * Needs the market besides the flag, as the loans it leaves out are recognised by both.
 */
export const isRepoContract = ({ bsflag, market }: TradeRow): boolean =>
  !isSZBondLendingAgreement(textOf(bsflag), textOf(market));

export function repoContracts(host: RowHost & { readonly source: ListSource }): ListDescription<SearchFilterKey> {
  // Sorting uses numbers, since the shown values are texts and 9,000.00 would come after
  // 10,000.00. The amount's order is kept under FN_MATCHAMT because its column maps sorting to
  // that field.
  return {
    ...{ name: 'bond.BuyBackContract', source: host.source, columns, accepts: isRepoContract },
    values: {
      ...accountValues(host),
      // A flag that the dictionary doesn't have leaves the cell blank.
      [F.FN_BSFLAG_S]: (row) => Dict.TradeBSFlag[textOf(row[F.FN_BSFLAG])]?.text ?? '',
      [F.FN_MATCHTIME]: (row) => formatIntToTime(textOf(row[F.FN_MATCHTIME])),
      [F.FN_MATCHAMT_S]: (row) => formatMoneyDefault(amountOf(row)),
      // Takes the fraction from rateOf, never the raw price, or market repos would be shown a
      // hundred times too high.
      [F.FN_MATCHPRICE]: (row) => formatPercent(rateOf(row), 3),
      [F.FN_BB_INTR]: (row) => formatMoneyDefault(row[F.FN_BB_INTR]),
      [F.FN_BB_STATUS]: (row) =>
        (Dict.buybackContractStatusCn as Readonly<Record<string, string>>)[textOf(row[F.FN_BB_STATUS])] ?? '',
    },
    orders: { ...accountOrders(host), [F.FN_MATCHPRICE]: rateOf, [F.FN_MATCHAMT]: amountOf },
    // The colour of the direction comes from the row's flag; a contract that is due is green, and
    // any other status is red, an unknown one included.
    cellClass(field, row) {
      if (numbers.has(field)) return 'white data';
      if (field === F.FN_STKNAME) return 'yellow text-left';
      if (field === F.FN_BSFLAG_S) return `${getBsflagColor(row, 'match')} text-left`;
      if (field === F.FN_BB_STATUS) return `${isDue(row) ? 'green' : 'red'} text-left`;
      return 'white text-left';
    },
    filters: ['stFunds', 'stock'],
    sort: [
      { sortKey: F.FN_TRDDATE, asc: false },
      { sortKey: F.FN_MATCHTIME, asc: false },
    ],
    ...{ empty: '没有回购合约', exportName: '回购合约' },
  };
}
