/*
 * Builds the grid of pledged bonds, grouped by account and exchange. Each row takes its quantity
 * from the holding, its rate and grade from the host's lookups, and its remaining figures from the
 * account's counter. Standard bonds are computed per row and summed for the group, whereas money
 * and usage belong to the whole pool and appear only in the group's row. Displayed texts and sort
 * values are kept apart, because a formatted percentage or a dash wouldn't sort as a number.
 */
import {
  accountOrders,
  accountValues,
  BondLevel,
  codeOrder,
  Dict,
  PBDicts as F,
  formatPercent,
  isBlankValue,
  type ListAction,
  type ListDescription,
  type ListSource,
  mul,
  numberOf,
  type RowHost,
  standardBonds,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import type { StandardHoldInfo } from '../../rules/common/bond-pledge';
import { REPO_FACE } from '../../rules/common/order-money';

// The pledge pool: the bonds of each account that count as standard bonds at an exchange, and what that lets it borrow.

export interface PledgePoolHost extends RowHost {
  readonly source: ListSource;
  readonly actions: readonly ListAction[];
  /** At which a bond counts as standard bonds. */
  rateOf(market: string, stkcode: string): number;
  /** What an account's pledges at an exchange are good for, and what of that is taken. */
  standardOf(projectid: unknown, market: string): StandardHoldInfo | undefined;
  levelOf(market: string, stkcode: string): string;
  /** What the account's counter says of a pledged bond. */
  figuresOf(row: TradeRow): TradeRow | undefined;
}

type GridColumn = ListDescription['columns'][number];
const LEVEL = 'bond_level';
const STANDARD = F.FN_BOND_AVL_PLEDGE_QRY;
const column = (title: string, label: string, more: Partial<GridColumn> = {}): GridColumn => ({
  ...{ title, label, sortable: true, ...more },
});
/**
 * The quantity columns share this; the estimated standard bonds override the decimals with 2.
 */
const count = { dataType: 'number', dataTypeParam: 0, width: 94 } as const;
const money = { dataType: 'money', sortable: false, width: 116 } as const;

const columns: readonly GridColumn[] = [
  column(F.FN_FUNDNAME_PROJECTNAME, '产品/账户', { brief: true, group: true, isAllExpand: 1, width: 184 }),
  column(F.FN_STKCODE, '代码', { brief: true, width: 80 }),
  column(F.FN_STKNAME, '名称', { brief: true, width: 100 }),
  column(F.FN_EX_TRADE_MARKET, '交易市场', { sortMapping: F.FN_MARKET, width: 80 }),
  column(LEVEL, '债券评级', { sortable: false, width: 80 }),
  column(F.FN_IMPAWN_QTY, '质押数量', count),
  column(F.FN_IMPAWN_OUT_AVL, '可出库数量', count),
  column(F.FN_BOND_EXCHANGE_RATE, '折算率', { width: 80 }),
  column(STANDARD, '折合标准券', count),
  column(F.FN_BOND_AVL_FINANCING_AMT, '可融资金额', money),
  column(F.FN_BOND_AMT_PLEDGE_OUT, '可出库金额', money),
  column(F.FN_BOND_USEAGE_RATE, '使用率', { sortable: false, width: 80 }),
  column('pre_in_amount', '待入库', count),
  column('pre_out_amount', '待出库', count),
  column('pre_impawn_amount', '预折算标准券', { ...count, dataTypeParam: 2, width: 110 }),
  column('pre_impawn_rate', '预折算率', { width: 80 }),
  column('issue_main_grade', '主体评级', { sortable: false, width: 80 }),
  column('cred_bond_conc_ratio', '信用债集中度', { width: 100 }),
  column('single_conc_ratio', '单券集中度', { width: 90 }),
  column('main_conc_ratio', '主体集中度', { width: 90 }),
];

/** Told by counters: amounts, and fractions that are shown in percent. */
const amounts = ['pre_in_amount', 'pre_out_amount', 'pre_impawn_amount'];
/**
 * Counters tell these as fractions: 0.5 is shown as 50 percent with two decimals.
 */
const ratios = ['pre_impawn_rate', 'cred_bond_conc_ratio', 'single_conc_ratio', 'main_conc_ratio'];

/** Told of an account's whole pool. */
const ofPool = [F.FN_BOND_AVL_FINANCING_AMT, F.FN_BOND_AMT_PLEDGE_OUT, F.FN_BOND_USEAGE_RATE];
/**
 * Only cellClass uses this set, to style cells as numbers; a new numeric column has to be entered
 * here too.
 */
const numbers = new Set<string>([
  ...[F.FN_IMPAWN_QTY, F.FN_IMPAWN_OUT_AVL, F.FN_BOND_EXCHANGE_RATE, STANDARD],
  ...[...ofPool, ...amounts, ...ratios],
]);

/**
 * Market first, then code: the order in which rateOf and levelOf of the host take them when this
 * is spread.
 */
const securityOf = (row: TradeRow) => [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])] as const;

export function pledgePool(host: PledgePoolHost): ListDescription<SearchFilterKey> {
  // A quantity that can't be read as a number counts as 0, which keeps NaN out of the sums and
  // keeps the row out of the list.
  const pledged = (row: TradeRow) => numberOf(row[F.FN_IMPAWN_QTY]) || 0;
  // Rounded down for each bond before anything is summed: 105 pledged at a rate of 0.95 give 99.75
  // and count as 99. A group's sum can therefore be lower than its quantities times their rates.
  const standard = (row: TradeRow) => Math.floor(mul(pledged(row), host.rateOf(...securityOf(row))));
  const marketOf = (row: TradeRow) =>
    (Dict.MarketCn as Readonly<Record<string, string>>)[textOf(row[F.FN_MARKET])] ?? '';
  // Kept in a constant because the group's row needs the same account name as the rows below it.
  const names = accountValues(host);
  /** What nobody has told is no 0. */
  const figure = (field: string) => (row: TradeRow) => {
    const told = host.figuresOf(row)?.[field];
    // Undefined has to stay apart from 0: it is shown as '--' and sorted as -1, below a real 0.
    return isBlankValue(told) ? undefined : numberOf(told);
  };
  // Makes the display function of one counter field; the text function is called only with a
  // number that was told.
  const shown = (field: string, text: (value: number) => string | number) => (row: TradeRow) => {
    const value = figure(field)(row);
    return value === undefined ? '--' : text(value);
  };
  // Rows pass only with a pledged quantity above 0, without a scheme id and if the code isn't
  // itself a standard bond. The pool's three money and usage fields show '-' in every single row,
  // since their amounts can't be split among bonds.
  return {
    ...{ name: 'bond.pledgeRepo', source: host.source, actions: host.actions, columns },
    // the whole of a holding, not the parts that schemes have of it
    accepts: (row) =>
      pledged(row) > 0 && !numberOf(row[F.FN_SCHEMEID]) && !standardBonds.has(textOf(row[F.FN_STKCODE])),
    values: {
      ...names,
      [F.FN_EX_TRADE_MARKET]: marketOf,
      [LEVEL]: (row) => host.levelOf(...securityOf(row)) || '-',
      [F.FN_BOND_EXCHANGE_RATE]: (row) => formatPercent(host.rateOf(...securityOf(row)), 2),
      [STANDARD]: standard,
      ...Object.fromEntries([
        ...ofPool.map((field) => [field, () => '-']),
        ...amounts.map((field) => [field, shown(field, (value) => value)]),
        ...ratios.map((field) => [field, shown(field, (value) => formatPercent(value, 2))]),
      ]),
      issue_main_grade: (row) => levelText(host.figuresOf(row)?.['issue_main_grade']) || '-',
    },
    orders: {
      ...Object.fromEntries(
        [...amounts, ...ratios].map((field) => [field, (row: TradeRow) => figure(field)(row) ?? -1]),
      ),
      ...accountOrders(host),
      ...{ [F.FN_STKCODE]: codeOrder(F.FN_STKCODE), [F.FN_MARKET]: codeOrder(F.FN_MARKET), [STANDARD]: standard },
      // Sorts by the bare rate, as the value above is already a text with a percent sign.
      [F.FN_BOND_EXCHANGE_RATE]: (row) => host.rateOf(...securityOf(row)),
    },
    // The name and the pledged quantity stand out in yellow and are tested first, since the
    // quantity is also in the set of numbers.
    cellClass(field) {
      if (field === F.FN_STKNAME) return 'yellow1 text-left';
      if (field === F.FN_IMPAWN_QTY) return 'yellow1 data';
      return numbers.has(field) ? 'white data' : 'white text-left';
    },
    filters: ['stFunds', 'stock'],
    sort: { sortKey: F.FN_PROJECTID, leafSortKey: F.FN_STKCODE, asc: false },
    // Project 12 at market 1 gives '12_1'. An account with pledges at two exchanges gets two
    // groups, matching standardOf, which answers for one account at one exchange.
    group: (row) => ({ group: true, id: `${textOf(row[F.FN_PROJECTID])}_${textOf(row[F.FN_MARKET])}` }),
    sums: { pledged, standard },
    // All rows of a group share account and market, so the first one stands for them; the default
    // covers a group without rows. If the host knows nothing of the pool, the name is blank and
    // the three pool fields are left out instead of being shown as 0. Otherwise the available
    // amounts are multiplied by REPO_FACE to get money.
    groupValues([first = {}], sums) {
      const info = host.standardOf(first[F.FN_PROJECTID], textOf(first[F.FN_MARKET]));
      return {
        ...{ [F.FN_PROJECTID]: first[F.FN_PROJECTID], [F.FN_MARKET]: first[F.FN_MARKET] },
        [F.FN_FUNDNAME_PROJECTNAME]: names[F.FN_FUNDNAME_PROJECTNAME]!(first),
        ...{ [F.FN_EX_TRADE_MARKET]: marketOf(first), [F.FN_STKNAME]: info?.name ?? '' },
        ...{ [F.FN_IMPAWN_QTY]: sums['pledged'] ?? 0, [STANDARD]: sums['standard'] ?? 0 },
        ...(info && {
          [F.FN_BOND_AVL_FINANCING_AMT]: mul(info.availFinancing, REPO_FACE),
          [F.FN_BOND_AMT_PLEDGE_OUT]: mul(info.availPledgeout, REPO_FACE),
          [F.FN_BOND_USEAGE_RATE]: formatPercent(info.financingRate, 2),
        }),
      };
    },
    totals: [
      { label: '质押数量', sum: 'pledged', decimals: 0 },
      { label: '折合标准券', sum: 'standard', decimals: 0 },
    ],
    empty: '没有质押在库的债券',
    exportName: '质押库',
    areGroupsExported: true,
  };
}

/**
 * Gives an empty string for an unknown code, so that callers can choose their own dash.
 */
export const levelText = (code: unknown): string => BondLevel[textOf(code)] ?? '';
