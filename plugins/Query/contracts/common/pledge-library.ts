/*
 * Lists bonds in pledge, grouped by account and exchange, with what the standard bonds of each
 * group still allow. For each chosen account pledgesOf reads the bonds, then the standard bond
 * figures of the exchanges found among them, and copies those figures onto the rows. Single rows
 * hide them behind '-', and groupValues shows them once on the row of the group, next to the sums
 * of its members. Faults travel beside the rows as text in missing, so that a partial answer can
 * still be shown.
 */
import {
  accountOrders,
  accountValues,
  add,
  captionText,
  columnTable,
  Dict,
  div,
  errorText,
  PBDicts as F,
  formatPercent,
  isBlankValue,
  type KeptAccount,
  type ListDescription,
  marketsOfCounters,
  mul,
  numberOf,
  pledgedBonds,
  type RowHost,
  type SharedFilterKey,
  standardBondsOf,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type CounterHost, chosenAccounts, isAsked } from '../../common/counter-query';
import { type Answered, everyAccount } from '../../common/every-account';
import { accountRules } from '../../common/query-checks';
import { askedQuery } from '../../common/query-form';

// The bonds that accounts have in pledge at an exchange, as their counters tell them, and what these let them borrow.

export type PledgeHost = CounterHost & RowHost;

/** Only the row of a group has it. */
const COUNT = 'pledges';
/** How much of the standard bonds is used, as a fraction. */
const USED = 'use_ratio';
/** Yuan for each standard bond. */
const FACE = 100;

const sortable = true;
/** Amounts come in whole bonds; what they add up to may not. */
const count = { dataType: 'number', dataTypeParam: (row: TradeRow) => (COUNT in row ? 2 : 0), width: 110 } as const;
const money = { dataType: 'money', width: 130 } as const;
const columns = columnTable([
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, brief: true, group: true, isAllExpand: 1, width: 200 },
  { label: '证券代码', title: F.FN_STKCODE, sortable, width: 84 },
  { label: '证券名称', title: F.FN_STKNAME, width: 110 },
  { label: '交易市场', title: F.FN_EX_MARKET, width: 80 },
  { label: '在库数量', title: F.FN_REPUR_IMPAWN_AMOUNT, ...count },
  { label: '标准券可用数量', title: 'enable_amount', ...money },
  { label: '标准券可用金额', title: F.FN_BOND_AMT_PLEDGE_OUT, ...money },
  { label: '使用率', title: F.FN_BOND_USEAGE_RATE, width: 84 },
  { label: '库存数量', title: 'store_amount', sortable, ...count },
  { label: '待入库数量', title: 'pre_in_amount', ...count },
  { label: '待出库数量', title: 'pre_out_amount', ...count },
  { label: '可出库数量', title: F.FN_IMPAWN_OUT_AVL, ...count },
  { label: '可用数量', title: F.FN_T0STKAVL, ...count },
  { label: '折算率', title: F.FN_BOND_EXCHANGE_RATE, width: 84 },
  { label: '折合标准券', title: F.FN_BOND_AVL_PLEDGE_QRY, ...count },
  { label: '可质押额度', title: F.FN_BOND_AVL_PLEDGE_LIMIT_AMT, ...money },
  { label: '可融资金额', title: F.FN_BOND_AVL_FINANCING_AMT, ...money },
  { label: '预折算标准券', title: 'pre_impawn_amount', sortable, ...money },
  { label: '预折算率', title: 'pre_impawn_rate', sortable, width: 90 },
  { label: '债券评级', title: 'bond_level', width: 80 },
  { label: '主体评级', title: 'issue_main_grade', width: 80 },
  { label: '信用债集中度', title: 'cred_bond_conc_ratio', sortable, width: 110 },
  { label: '单券集中度', title: 'single_conc_ratio', sortable, width: 100 },
  { label: '主体集中度', title: 'main_conc_ratio', sortable, width: 100 },
]);

/** Fractions that are read in percent. */
const ratios = [
  F.FN_BOND_EXCHANGE_RATE,
  'pre_impawn_rate',
  'cred_bond_conc_ratio',
  'single_conc_ratio',
  'main_conc_ratio',
];
/**
 * These hold for an exchange as a whole, so a single bond shows '-' and groupValues fills them in
 * for the group.
 */
const ofGroup = ['enable_amount', F.FN_BOND_AMT_PLEDGE_OUT, F.FN_BOND_USEAGE_RATE];
const grades = ['bond_level', 'issue_main_grade'];
const GRADES = '203020';
/**
 * The ratios are added by hand, since they are shown as ready text and their columns have no
 * dataType. cellClass uses the set to tell figures from words.
 */
const numbers = new Set<string>([
  ...columns.filter(({ dataType }) => dataType).map(({ title }) => title),
  ...[...ratios, F.FN_BOND_USEAGE_RATE],
]);

/**
 * For sums and sorting, where a blank or unreadable amount counts as 0. Figures that must show as
 * unknown go through known instead.
 */
const amount = (row: TradeRow, field: string) => numberOf(row[field]) || 0;
/**
 * What is in store plus what is coming in, less what is going out: 1000 + 200 - 300 = 900. The
 * cell of a bond and the sum of its group share this.
 */
const inLibrary = (row: TradeRow) =>
  sub(add(amount(row, 'store_amount'), amount(row, 'pre_in_amount')), amount(row, 'pre_out_amount'));
/** What nobody has told is no 0. */
const known = (value: unknown, text: (value: number) => unknown) =>
  isBlankValue(value) ? '--' : text(numberOf(value));
/**
 * 0.25 reads 25.00% and 0 reads 0.00%, while a blank reads '--'.
 */
const percent = (value: unknown) => known(value, (ratio) => formatPercent(ratio, 2));

export function pledgeLibrary(host: PledgeHost): ListDescription<SharedFilterKey> {
  const names = accountValues(host);
  const market = (row: TradeRow) => captionText(Dict.MarketCn, row[F.FN_MARKET]);
  return {
    name: 'query.pledgeLibrary',
    ...askedQuery(host, {
      fields: ['funds', 'input_stock'],
      rules: accountRules,
      question(values, isForFile) {
        const read = async (account: KeptAccount) => {
          const { rows, missing } = await pledgesOf(host, account);
          // Filtering comes after the account was read, and missing is passed on untouched, so a
          // fault is told even when no row is left.
          return { rows: rows.filter(isAsked(values)), missing };
        };
        return everyAccount(chosenAccounts(values, host), read, isForFile);
      },
    }),
    columns,
    values: {
      ...names,
      [F.FN_EX_MARKET]: market,
      [F.FN_REPUR_IMPAWN_AMOUNT]: inLibrary,
      ...Object.fromEntries([
        ...ofGroup.map((field) => [field, () => '-']),
        ...ratios.map((field) => [field, (row: TradeRow) => percent(row[field])]),
        ...grades.map((field) => [field, (row: TradeRow) => host.dict(GRADES, textOf(row[field])) || '-']),
      ]),
    },
    orders: {
      ...accountOrders(host),
      ...Object.fromEntries(
        [...ratios, 'store_amount', 'pre_impawn_amount'].map((field) => [field, (row: TradeRow) => amount(row, field)]),
      ),
    },
    cellClass(field) {
      const colour = field === F.FN_STKNAME || field === F.FN_REPUR_IMPAWN_AMOUNT ? 'yellow1' : 'white';
      return `${colour} ${numbers.has(field) ? 'data' : 'text-left'}`;
    },
    filters: [],
    sort: [],
    // A group is one account at one exchange: project 1 at exchange '2' has the id '12'.
    group: (row) => ({ group: true, id: `${textOf(row[F.FN_PROJECTID])}${textOf(row[F.FN_EXCHANGE_TYPE])}` }),
    sums: { library: inLibrary, standard: (row) => amount(row, 'pre_impawn_amount') },
    groupValues(members, { library = 0, standard = 0 }) {
      // pledgesOf has put the same exchange figures on each row of the group, so the first member
      // speaks for all. Summing them would count the balance once for each bond.
      const [first = {}] = members;
      const nothing = Object.fromEntries(columns.map(({ title }) => [title, '-']));
      // Starts with '-' in all columns and overwrites what a group does have. A library of 0 gives
      // the rate '--', which keeps div from dividing by 0.
      return {
        ...{ ...nothing, [COUNT]: members.length, [F.FN_EX_MARKET]: market(first) },
        [F.FN_FUNDNAME_PROJECTNAME]: names[F.FN_FUNDNAME_PROJECTNAME](first),
        [F.FN_REPUR_IMPAWN_AMOUNT]: library,
        enable_amount: known(first['enable_amount'], (value) => value),
        [F.FN_BOND_AMT_PLEDGE_OUT]: known(first['enable_amount'], (value) => mul(value, FACE)),
        [F.FN_BOND_USEAGE_RATE]: percent(first[USED]),
        pre_impawn_amount: standard,
        pre_impawn_rate: library ? formatPercent(div(standard, library), 2) : '--',
      };
    },
    totals: [
      { label: '在库数量', sum: 'library', decimals: 0 },
      { label: '预折算标准券', sum: 'standard', decimals: 2 },
    ],
    ...{ empty: '没有找到匹配的结果', exportName: '质押库明细', areGroupsExported: true },
  };
}

/** What standard bonds are good for is asked once for an exchange, however many bonds are in pledge there. */
async function pledgesOf({ ask }: PledgeHost, account: KeptAccount): Promise<Answered> {
  const { projectid, fundid } = account;
  // The bonds come first, as their rows tell which exchanges to ask about; without rows nothing
  // more is asked.
  const { rows, missing } = await pledgedBonds(ask, account);
  const exchanges = [...new Set(rows.map((row) => textOf(row[F.FN_EXCHANGE_TYPE])))];
  // A set, so that two exchanges failing with the same message are told once.
  const faults = new Set(missing ? [missing] : []);
  const figures = await Promise.all(
    exchanges.map(async (exchange) => {
      // Caught for each exchange by itself: otherwise one failure would reject Promise.all and the
      // bonds already read would be lost with it.
      try {
        const { enable_amount, useRatio } = await standardBondsOf(ask, account, exchange);
        return [exchange, { enable_amount, [USED]: useRatio }] as const;
      } catch (error) {
        faults.add(`标准券可用数量和使用率未能查询（${errorText(error)}）`);
        // With no figures on its rows the group shows '--', which is another answer than 0.
        return [exchange, {}] as const;
      }
    }),
  );
  const ofExchange = new Map<string, TradeRow>(figures);
  return {
    rows: rows.map((row) => {
      const exchange = textOf(row[F.FN_EXCHANGE_TYPE]);
      const security = { market: marketsOfCounters.get(exchange), stkcode: row[F.FN_REPUR_STOCK_CODE] };
      const owner = { projectid, fundid, stkname: row[F.FN_REPUR_STOCK_NAME] };
      // Later spreads win, so market, code, name and the figures of the exchange replace fields of
      // the same name in the counter's row.
      return { ...row, ...security, ...owner, ...ofExchange.get(exchange) };
    }),
    missing: [...faults].join('；'),
  };
}
