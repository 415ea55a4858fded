/*
 * Describes the query list of margin accounts: its filter, question, columns, values and order.
 * One table of figures, grouped by subject, feeds all of it, so the list, the details and the
 * sorting agree on fields and labels. marginAccounts offers the accounts on credit, asks the firm
 * for those chosen and adds the projectid to each answered row. marginFacts lays out the whole
 * table for one row, while the list shows a part of it.
 */
import {
  type Account,
  accountsOf,
  accountValues,
  cellClassOf,
  columnTable,
  PBDicts as F,
  formatMoneyDefault,
  formatPercent,
  type ListDescription,
  noAccounts,
  numberOf,
  PB_LBM,
  type RowHost,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountRules } from '../../common/query-checks';
import { askedQuery, type QueryFormHost } from '../../common/query-form';
import { type PagesHost, pageIn } from '../../common/query-pages';

// What accounts on credit have, owe, and may still borrow.

export interface MarginHost extends RowHost, Omit<QueryFormHost, 'assets'>, PagesHost {
  /**
   * Each asset must be both an Account, for methods such as isCreditAsset, and a row whose fields
   * can be read by name. The looser assets of QueryFormHost is left out so that this one can take
   * its place.
   */
  assets(): readonly (Account & TradeRow)[];
}

/**
 * Without a kind the figure is an amount of money. 'ratio' switches it to per cent and takes the
 * unit off its label.
 */
type Figure = readonly [field: string, label: string, kind?: 'ratio'];

/** Every figure by what it is about. Ratios come as fractions. */
const figures = {
  资产负债: [
    [F.ASSET_BALANCE, '总资产'],
    [F.NET_ASSET, '净资产'],
    [F.TOTAL_DEBIT, '负债总额'],
    [F.PER_ASSURESCALE_VALUE, '维持担保比例', 'ratio'],
    [F.ASSURE_ASSET, '担保资产'],
    [F.MARKET_VALUE, '证券市值'],
    [F.CASH_ASSET, '现金资产'],
    [F.ENABLE_BALANCE, '可用资金'],
    [F.FETCH_BALANCE, '可取资金'],
    [F.FROZEN_BALANCE, '冻结资金'],
    [F.ENABLE_BAIL_BALANCE, '可用保证金'],
    [F.USED_BAIL_BALANCE, '已用保证金'],
    [F.ASSURE_ENBUY_BALANCE, '可买担保品资金'],
    [F.ASSURE_SECUDIS_BALANCE, '担保证券折算金额'],
  ],
  融资: [
    [F.FIN_DEBT, '融资负债'],
    [F.FIN_ENABLE_QUOTA, '融资可用额度'],
    [F.FIN_USED_QUOTA, '融资已用额度'],
    [F.FIN_MAX_QUOTA, '融资额度上限'],
    [F.FIN_YEAR_RATE, '融资年利率', 'ratio'],
    [F.FIN_USED_BAIL, '融资占用保证金'],
    [F.FIN_COMPACT_BALANCE, '融资合约金额'],
    [F.FIN_COMPACT_FARE, '融资合约费用'],
    [F.FIN_COMPACT_INTEREST, '融资合约利息'],
    [F.FIN_MARKET_VALUE, '融资市值'],
    [F.FIN_INCOME, '融资盈亏'],
    [F.FIN_ENBUY_BALANCE, '可融资买入资金'],
    [F.FIN_ENREPAID_BALANCE, '可还款资金'],
  ],
  融券: [
    [F.SLO_DEBT, '融券负债'],
    [F.SLO_ENABLE_QUOTA, '融券可用额度'],
    [F.SLO_USED_QUOTA, '融券已用额度'],
    [F.SLO_MAX_QUOTA, '融券额度上限'],
    [F.SLO_YEAR_RATE, '融券年利率', 'ratio'],
    [F.SLO_USED_BAIL, '融券占用保证金'],
    [F.SLO_COMPACT_BALANCE, '融券合约金额'],
    [F.SLO_COMPACT_FARE, '融券合约费用'],
    [F.SLO_COMPACT_INTEREST, '融券合约利息'],
    [F.SLO_MARKET_VALUE, '融券市值'],
    [F.SLO_INCOME, '融券盈亏'],
    [F.SLO_ENREPAID_BALANCE, '买券还券可用资金'],
    [F.SLO_SELL_BALANCE, '融券卖出所得资金'],
    [F.SLO_USED_BALANCE, '融券所得已用资金'],
    [F.SLO_SURPLUS_BALANCE, '融券所得剩余资金'],
  ],
  其他: [
    [F.OTHER_COMPACT_BALANCE, '其他负债金额'],
    [F.OTHER_COMPACT_INTEREST, '其他负债利息'],
    [F.OTHER_FARE, '其他费用'],
    [F.STIB_CLIENT_CONC_RATIO, '科创板集中度', 'ratio'],
    [F.REG_GEM_CONC_RATIO, '注册制创业板集中度', 'ratio'],
    [F.REGISTRATION_CONC_RATIO, '注册制股票集中度', 'ratio'],
  ],
} as const satisfies Readonly<Record<string, readonly Figure[]>>;

/**
 * Keeps the order of the groups and of their members, which becomes the order of the list's
 * columns.
 */
const all: readonly Figure[] = Object.values(figures).flat();
/**
 * The gap in the pattern skips the label. Only fields with a kind get in, and both figureOf and
 * cellClass ask this set.
 */
const ratios = new Set<string>(all.flatMap(([field, , kind]) => (kind ? [field] : [])));

/** In the list; the others stand in its details. */
const listed = new Set<string>([
  ...[F.ASSET_BALANCE, F.NET_ASSET, F.TOTAL_DEBIT, F.PER_ASSURESCALE_VALUE, F.MARKET_VALUE, F.ENABLE_BALANCE],
  ...[F.FETCH_BALANCE, F.ENABLE_BAIL_BALANCE, F.FIN_DEBT, F.FIN_ENABLE_QUOTA, F.SLO_DEBT, F.SLO_ENABLE_QUOTA],
]);

/**
 * The order comes from the table above, not from the set of listed fields. Money gets its unit, so
 * 总资产 becomes 总资产(元); 维持担保比例 keeps its label and has no money type.
 */
const columns = columnTable([
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 190 },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, width: 110 },
  { label: '操作', title: 'action', isDrawn: true, width: 56 },
  ...all
    .filter(([field]) => listed.has(field))
    .map(([title, label, kind]) => ({
      ...{ label: kind ? label : `${label}(元)`, title, width: 126, sortable: true },
      ...(!kind && { dataType: 'money' as const }),
    })),
]);

/** A ratio in per cent. What is no number stays as it is. */
const figureOf = (field: string) => (row: TradeRow) => {
  const text = textOf(row[field]).trim();
  const value = numberOf(text);
  // Tested before the number is used, so an empty field reads '-' and isn't taken for an amount of
  // 0.
  if (!text || text === 'NaN') return '-';
  // A ratio of 1.35 becomes text for 135 per cent with two decimals. An amount stays a number,
  // which marginFacts relies on to tell money from text.
  return Number.isFinite(value) ? (ratios.has(field) ? formatPercent(value, 2) : value) : text;
};

/**
 * Goes through every group, also the figures that the list leaves out. Numbers are formatted as
 * money with two decimals; ratios, '-' and odd text are already strings and pass unchanged.
 */
export function marginFacts(row: TradeRow) {
  return Object.entries(figures).map(([title, members]) => ({
    title,
    facts: members.map(([field, label]: Figure) => {
      const value = figureOf(field)(row);
      return [label, typeof value === 'number' ? formatMoneyDefault(value, 2) : textOf(value)] as const;
    }),
  }));
}

/** Those that the firm tells of: on credit, and in use. */
export const isMarginAccount = (account: Account): boolean => account.isCreditAsset() && !account.isUnavailable?.();

export function marginAccounts(
  host: MarginHost,
  { open, draw }: { open(row: TradeRow): void; draw(row: TradeRow): object },
): ListDescription<SharedFilterKey> {
  // A function and not a list, so every question works with the accounts the host has at that
  // time. The default choice, however, is taken once, when the description is made.
  const offered = () => host.assets().filter(isMarginAccount);
  const plain = cellClassOf(columns);
  // Sorting uses the raw numbers and not the shown text. An empty or unreadable figure counts as 0
  // there, though its cell shows '-' or the text itself.
  return {
    name: 'query.account.margin',
    ...askedQuery(
      { ...host, assets: offered },
      {
        fields: [
          {
            ...{ name: 'funds', label: '账户', kind: 'selection', props: { onFilter: isMarginAccount } },
            value: everyone(offered()),
          },
        ],
        rules: accountRules,
        // First takes the filter values, then returns the function that asks. The accounts are
        // read only when that second function runs.
        question:
          ({ funds }) =>
          async () => {
            // Leads from the fund account, by which the firm answers, back to the unit it belongs
            // to.
            const accounts = new Map(offered().map((account) => [textOf(account['fundacct']), account['projectid']]));
            const asked = accountsOf(funds, 'fundacct', offered());
            const tables = await host.askTables(PB_LBM.MARGIN_ACCOUNT_QUERY, { accounts: asked.join() });
            const { rows } = pageIn(tables);
            // An answered account that isn't among those offered gets an undefined projectid, but
            // its row stays in the list.
            const known = rows.map((row) => ({ ...row, projectid: accounts.get(textOf(row[F.FN_FUNDACCT])) }));
            // The total is the number of rows in this one answer.
            return { rows: known, total: known.length };
          },
      },
    ),
    columns,
    values: { ...accountValues(host), ...Object.fromEntries(all.map(([field]) => [field, figureOf(field)])) },
    orders: Object.fromEntries(all.map(([field]) => [field, (row: TradeRow) => numberOf(row[field]) || 0])),
    // Ratios are shown as text, so they get a fixed class; other fields keep the class that their
    // column gives.
    cellClass: (field) => (ratios.has(field) ? 'white data' : plain(field)),
    drawings: { action: draw },
    open,
    filters: [],
    sort: [],
    ...{ empty: '没有找到匹配的结果', exportName: '两融账户信息' },
  };
}

/** All accounts, and all customers for who chooses these. */
export function everyone(accounts: readonly TradeRow[]) {
  // Blank customer numbers are dropped and repeated ones kept once: '8', '8' and '' leave just
  // '8'.
  const custids = new Set(accounts.map(({ custid }) => textOf(custid)).filter(Boolean));
  // noAccounts comes first and supplies the parts of a choice that aren't set here. Its projectids
  // and custids are replaced.
  return { ...noAccounts, projectids: accounts.map(({ projectid }) => Number(projectid)), custids: [...custids] };
}
