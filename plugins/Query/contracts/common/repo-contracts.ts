/*
 * Describes four lists of contracts as data: pledged repos, the agreed repos of Shanghai and of
 * Shenzhen, and bond loans. Each function joins the query that `contractQuery` makes for its
 * service with a table of columns, functions that make cell values from a row, and a function that
 * picks the class of a cell. Where the service names a field otherwise than the column's title, an
 * entry in `values` bridges the two. Both agreed repos build on `agreedValues`, and together with
 * the loans they share `states`, `stateOf` and `agreedClass`, so a change to one of these shows in
 * three lists.
 */
import {
  accountValues,
  type Captions,
  captionIn,
  captionOf,
  captionText,
  cellClassOf,
  columnTable,
  Dict,
  PBDicts as F,
  formatIntToTime,
  formatPercent,
  getBsflagColor,
  isReitsStkType,
  type ListDescription,
  mul,
  numberOf,
  PB_LBM,
  pathTexts,
  type SharedFilterKey,
  type TradeRow,
  textOf,
  type ValueOf,
} from '@ob/trade';
import { type ContractHost, contractQuery } from './contract-query';

// Repos that were traded or agreed on, and loans of bonds, as they stood on a day. Rates and ratios are fractions, but for repos
// of the exchanges' own markets: those have their rate in percent, as it was traded.

const day = { dataType: 'date', width: 96 } as const;
const money = { dataType: 'money', width: 120 } as const;
/**
 * Spread these before a column's own `width`: in `{ ...count, width: 124 }` the later key wins and
 * 104 becomes 124. Put the other way round, the special width would be lost.
 */
const count = { dataType: 'number', width: 104 } as const;
const account = { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 200 } as const;
const asked = { label: '查询日期', title: F.FN_BUSIDATE, ...day } as const;
const client = [
  { label: '客户编号', title: F.FN_CUSTID_S, width: 140 },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, width: 110 },
] as const;
/**
 * Puts the role of the security in front of the label: `security('质押券')` gives 质押券代码 and 质押券简称.
 * The titles are the same whatever the role, so a table can take this pair only once without two
 * columns sharing a title.
 */
const security = (of: string) =>
  [
    { label: `${of}代码`, title: F.FN_STKCODE, width: 90 },
    { label: `${of}简称`, title: F.FN_STKNAME, width: 110 },
  ] as const;

/**
 * The inner arrays only group the lines. Spread in place, they give one flat list in the order
 * written here.
 */
const pledgeColumns = columnTable([
  ...[
    asked,
    { label: '成交日期', title: F.FN_TRDDATE, ...day },
    { label: '成交时间', title: F.FN_MATCHTIME, width: 84 },
  ],
  ...[account, ...security('证券'), { label: '交易方向', title: F.FN_BSFLAG_S, width: 96 }],
  ...[
    { label: '成交数量', title: F.FN_MATCHQTY, ...count },
    { label: '成交金额', title: F.FN_MATCHAMT_S, ...money },
  ],
  ...[
    { label: '回购利率', title: F.FN_MATCHPRICE, width: 84 },
    { label: '回购利息', title: F.FN_BB_INTR, ...money },
  ],
  ...[
    { label: '到期日期', title: F.FN_BB_MATCHDATE, ...day },
    { label: '状态', title: F.FN_BB_STATUS, width: 72 },
  ],
  ...client,
]);

/**
 * Several titles here, such as `FN_REPUR_PROFIT` or `FN_REPUR_SETTLE_END_DATE`, get their values
 * from fields of other names through `agreedValues` and `shanghaiRepos`. Changing a title means
 * changing its key there too, and in `yellow` if it stands there.
 */
const shanghaiColumns = columnTable([
  { label: '查询日期', title: F.FN_BUSIDATE, ...day },
  { label: '成交日期', title: F.FN_REPUR_MATCHTIME, ...day },
  { label: '合约编号', title: F.FN_TRD_MATCHID, width: 84 },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 200 },
  { label: '回购方向', title: F.FN_BSFLAG_S, width: 84 },
  { label: '回购利率（%）', title: F.FN_REPUR_BUYBACK_RATE, width: 100 },
  { label: '回购到期日', title: F.FN_BB_MATCHDATE, ...day },
  { label: '到期结算日', title: F.FN_REPUR_SETTLE_END_DATE, ...day },
  { label: '回购期限（天）', title: F.FN_REPUR_REPO_TERM, ...count },
  { label: '实际占用天数（天）', title: F.FN_REPUR_FUND_USED_DAYS, ...count, width: 124 },
  { label: '质押券代码', title: F.FN_STKCODE, width: 84 },
  { label: '质押券简称', title: F.FN_STKNAME, width: 84 },
  { label: '质押数量（张）', title: F.FN_REPUR_IMPAWN_AMOUNT, ...count },
  { label: '质押券面值总额', title: F.FN_REPUR_IMPAWN_BALANCE, ...money },
  { label: '实际折算比例（%）', title: F.FN_REPUR_FUNDER_RATIO, width: 124 },
  { label: '成交金额（元）', title: F.FN_MATCHAMT, ...money },
  { label: '参考应计利息（元）', title: F.FN_REPUR_PROFIT, ...money, width: 128 },
  { label: '合约状态', title: F.FN_REPUR_EX_BRP_CONTRACT_STATUS, width: 84 },
  { label: '对手交易员代码', title: F.FN_REPUR_PROP_SEAT_NO, width: 110 },
  { label: '对手交易商名称', title: F.FN_REPUR_OPPO_AGENCY_NAME, width: 110 },
  { label: '对手交易商代码', title: F.FN_REPUR_OPPO_AGENCY, width: 110 },
  { label: '对方投资者账户名称', title: F.FN_REPUR_OPPO_BRP_INVESTOR_NAME, width: 138 },
  { label: '质权人名称', title: F.FN_PLEDGEE_NAME, width: 84 },
  { label: '本方交易员名称', title: F.FN_REPUR_TRADER_NAME, width: 110 },
  { label: '本方交易员代码', title: F.FN_REPUR_TRADER_ID, width: 110 },
  { label: '本方交易商名称', title: F.FN_REPUR_AGENCY_NAME, width: 110 },
  { label: '本方交易商代码', title: F.FN_REPUR_AGENCY_NO, width: 110 },
  { label: '本方交易员所属柜台', title: F.FN_PATHTYPE, width: 138 },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 84 },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, width: 84 },
  { label: '补充条款', title: F.FN_REPUR_REMARK, width: 84 },
]);

/**
 * Shared by the Shenzhen repos and the loans. For the repos `agreedValues` fills the first of them
 * from 'fundacct_rival', while `bondLoans` has no entry for that title.
 */
const rivals = [
  { label: '对手交易员代码', title: F.FN_REPUR_PROP_SEAT_NO, width: 110 },
  { label: '对手交易商名称', title: F.FN_REPUR_OPPO_AGENCY_NAME, width: 140 },
  { label: '本方交易员代码', title: F.FN_REPUR_TRADER_ID, width: 110 },
] as const;

/**
 * The table without the `agreed` columns. `shenzhenRepos` puts those behind the client columns in
 * a new array and leaves this one as it is.
 */
const shenzhenColumns = columnTable([
  ...[asked, { label: '成交日期', title: F.FN_REPUR_MATCHTIME, ...day }, account],
  ...[
    { label: '合约编号', title: F.FN_TRD_MATCHID, width: 110 },
    { label: '合同类型', title: F.FN_REPUR_BRP_CONTRACT_TYPE, width: 84 },
    { label: '回购方向', title: F.FN_BSFLAG_S, width: 84 },
  ],
  ...[
    { label: '回购利率（%）', title: F.FN_REPUR_BUYBACK_RATE, width: 100 },
    { label: '回购到期日', title: F.FN_BB_MATCHDATE, ...day },
    { label: '回购期限（天）', title: F.FN_REPUR_REPO_TERM, ...count },
  ],
  ...[{ label: '实际占用天数（天）', title: F.FN_REPUR_FUND_USED_DAYS, ...count, width: 124 }, ...security('质押券')],
  { label: '股份性质', title: F.FN_STOCK_PROPERTY, width: 90 },
  ...[
    { label: '质押数量（张）', title: F.FN_REPUR_IMPAWN_AMOUNT, ...count, width: 104 },
    { label: '质押券面值总额', title: F.FN_REPUR_IMPAWN_BALANCE, ...money },
  ],
  ...[
    { label: '实际折算比例（%）', title: F.FN_REPUR_FUNDER_RATIO, width: 124 },
    { label: '成交金额（元）', title: F.FN_MATCHAMT, ...money },
    { label: '回购利息', title: F.FN_REPUR_PROFIT, ...money },
  ],
  ...[
    { label: '到期结算金额', title: F.FN_REPUR_CLEARAMT, ...money },
    { label: '实际结算金额', title: F.FN_REPUR_ACTUAL_CLEARAMT, ...money },
  ],
  ...[
    { label: '实际购回日期', title: F.FN_REPUR_REAL_MATCH_DATE, ...day },
    { label: '合约状态', title: F.FN_REPUR_EX_BRP_CONTRACT_STATUS, width: 84 },
  ],
  ...[...rivals, ...client],
]);
/** What repos there agree on besides, where the firm takes it. */
const agreed = columnTable([
  { label: '约定号', title: F.FN_REPUR_CBPCONFER_ID, width: 90 },
  { label: '处置质押券', title: F.FN_REPUR_EX_DISPOSAL_FLAG, width: 90 },
]);

/** The bonds that a loan stands on: there may be many. */
const PLEDGE = 'impawn_list';

/**
 * `datatype` is both the title and the field of the row: its entry in `values` reads the code and
 * gives the caption. The column of `PLEDGE` is marked `isDrawn` and has no entry in `values`;
 * `drawings` in `bondLoans` serves it under the same key.
 */
const loanColumns = columnTable([
  ...[asked, { label: '成交日期', title: F.FN_REPUR_MATCHTIME, ...day }, account],
  ...[
    { label: '合约编号', title: F.FN_REPUR_ORIG_REPORT_ID, width: 110 },
    { label: '合同类型', title: 'datatype', width: 84 },
    { label: '借贷方向', title: F.FN_BSFLAG_S, width: 84 },
  ],
  ...[...security('标的券'), { label: '证券类别', title: F.FN_STKTYPE, width: 76 }],
  { label: '质押库', title: PLEDGE, width: 64, isDrawn: true },
  ...[
    { label: '借贷数量', title: F.FN_MATCHQTY, ...count },
    { label: '成交金额', title: F.FN_MATCHAMT, ...money },
  ],
  ...[
    { label: '到期年利率', title: F.FN_ORDERPRICE, width: 90 },
    { label: '实际年利率', title: F.FN_REPUR_ACTUAL_BUYBACK_RATE, width: 90 },
  ],
  ...[
    { label: '借贷费用', title: F.FN_BB_INTR, ...money },
    { label: '归还日期', title: F.FN_BB_MATCHDATE, ...day },
    { label: '合约状态', title: F.FN_REPUR_EX_BRP_CONTRACT_STATUS, width: 84 },
  ],
  ...[{ label: '发起方', title: F.FN_SOURCE_TYPE, width: 70 }, ...rivals],
  ...[
    { label: '对手主体类型', title: F.FN_OPPO_BOND_INVESTOR_TYPE, width: 104 },
    { label: '本方主体类型', title: F.FN_REPUR_BOND_INVESTOR_TYPE, width: 104 },
  ],
  ...client,
]);

/**
 * Makes a value function for a field that holds a fraction, so 0.0525 stands for 5.25 percent. An
 * empty field stays empty, so that a rate that was not told does not look like zero; a text that
 * is no number counts as 0.
 */
const percent = (field: string, decimals: number) => (row: TradeRow) =>
  textOf(row[field]) && formatPercent(numberOf(row[field]) || 0, decimals);
/**
 * For columns whose title is not the name of the field. The value goes on as it is in the row,
 * without any formatting.
 */
const field = (name: string) => (row: TradeRow) => row[name];
/**
 * The columns show the state under `FN_REPUR_EX_BRP_CONTRACT_STATUS`, but the code is read from
 * `FN_REPUR_BRP_CONTRACT_STATUS`. `agreedClass` takes the colour from that same field, so text and
 * colour go together.
 */
const stateOf = captionIn(Dict.bprConstractStatusCn, F.FN_REPUR_BRP_CONTRACT_STATUS);

/** A unit of what is pledged is worth so much. */
const FACE = 100;

/**
 * These repos have a status dictionary of their own and keep the code in the field 'status'. That
 * is why this list neither offers `states` nor uses `agreedClass`, as the three others do.
 */
export function pledgeRepos(host: ContractHost): ListDescription<SharedFilterKey> {
  // Only the status '0' makes this false and the status cell red. Any other code gives green, even
  // one that the dictionary does not know.
  const isDue = (row: TradeRow) => textOf(row['status']) !== '0';
  return {
    name: 'query.contract.pledge',
    ...contractQuery(host, PB_LBM.DATAQUERY_CONTR_INFO_OBOP_ZYSHG, '合约状态', Dict.buybackContractStatusCn),
    columns: pledgeColumns,
    values: {
      ...accountValues(host),
      [F.FN_TRDDATE]: field('matchdate'),
      // Title and field are the same here: the function reads the number from the row and gives
      // back the text for the cell.
      [F.FN_MATCHTIME]: (row) => formatIntToTime(textOf(row[F.FN_MATCHTIME])),
      // A direction that the dictionary lacks gives an empty cell, since `?.` stops at the missing
      // entry instead of throwing.
      [F.FN_BSFLAG_S]: (row) => Dict.TradeBSFlag[textOf(row[F.FN_BSFLAG])]?.text ?? '',
      // The amount is reckoned, not read: 250 units at a `FACE` of 100 make 25000. A quantity that
      // is empty or no number gives 0.
      [F.FN_MATCHAMT_S]: (row) => mul(numberOf(row[F.FN_MATCHQTY]) || 0, FACE),
      // The rate comes in percent but is formatted from a fraction, so 1.85 has to become 0.0185
      // first, or it would show a hundred times too high. Unlike in `percent`, a rate that is
      // empty counts as 0 here and does not stay blank.
      [F.FN_MATCHPRICE]: (row) => formatPercent((numberOf(row[F.FN_MATCHPRICE]) || 0) / 100, 3),
      [F.FN_BB_INTR]: field('rcvintr'),
      [F.FN_BB_STATUS]: captionIn(Dict.buybackContractStatusCn, 'status'),
    },
    // The columns with a colour of their own are tried first, two of them by what the row holds.
    // All others fall through to `plainOf.pledge`, which looks at the title alone.
    cellClass(title, row) {
      if (title === F.FN_STKNAME) return 'yellow text-left';
      if (title === F.FN_BSFLAG_S) return `${getBsflagColor(row, 'match')} text-left`;
      if (title === F.FN_BB_STATUS) return `${isDue(row) ? 'green' : 'red'} text-left`;
      return plainOf.pledge(title);
    },
    ...{ filters: [], sort: [], empty: '没有质押式回购合约', exportName: '质押式回购查询' },
  };
}

/**
 * What both exchanges tell under the same field names. The lists spread this first and write their
 * own entries behind it, so an entry of theirs under the same title would win.
 */
const agreedValues = (host: ContractHost): Readonly<Record<string, ValueOf>> => ({
  ...accountValues(host),
  [F.FN_REPUR_MATCHTIME]: field('matchdate'),
  [F.FN_BSFLAG_S]: captionIn(Dict.buybackDirection, F.FN_BSFLAG),
  [F.FN_REPUR_SETTLE_END_DATE]: field('bb_matchdate'),
  [F.FN_REPUR_REPO_TERM]: field('bb_days'),
  [F.FN_REPUR_FUND_USED_DAYS]: field('cashholdingdays'),
  [F.FN_REPUR_IMPAWN_AMOUNT]: field('matchqty'),
  [F.FN_REPUR_IMPAWN_BALANCE]: field('total_ticketprice'),
  [F.FN_REPUR_FUNDER_RATIO]: percent('exchrate', 2),
  [F.FN_REPUR_PROP_SEAT_NO]: field('fundacct_rival'),
  [F.FN_REPUR_EX_BRP_CONTRACT_STATUS]: stateOf,
});

/**
 * The rate comes from `FN_ORDERPRICE` and the interest from 'rcvintr'. For Shenzhen they come from
 * `FN_REPUR_ACTUAL_BUYBACK_RATE` and 'bb_intr', so these two entries cannot move into
 * `agreedValues`.
 */
export function shanghaiRepos(host: ContractHost): ListDescription<SharedFilterKey> {
  return {
    name: 'query.contract.shanghai',
    ...contractQuery(host, PB_LBM.DATAQUERY_CONTR_INFO_OBOP_SHXYHG, '合约状态', states),
    columns: shanghaiColumns,
    values: {
      ...agreedValues(host),
      [F.FN_REPUR_BUYBACK_RATE]: percent(F.FN_ORDERPRICE, 3),
      [F.FN_REPUR_PROFIT]: field('rcvintr'),
      [F.FN_PATHTYPE]: (row) => {
        // The path on the row goes first. Only if that is empty is the account looked up by its
        // project id, and an account that is not found adds nothing.
        const path = textOf(row[F.FN_PATHTYPE] || host.account(row[F.FN_PROJECTID])?.pathtype);
        // A path without a text is shown by its code, so that the cell still tells something.
        return pathTexts[path] ?? path;
      },
    },
    cellClass: agreedClass(plainOf.shanghai),
    ...{ filters: [], sort: [], empty: '没有上海协议回购合约', exportName: '上海协议回购查询' },
  };
}

/**
 * Whether the `agreed` columns are there is settled once, when the list is described, and not row
 * by row. The entry for the disposal flag stands in `values` either way; without its column it has
 * nothing to fill.
 */
export function shenzhenRepos(host: ContractHost): ListDescription<SharedFilterKey> {
  return {
    name: 'query.contract.shenzhen',
    ...contractQuery(host, PB_LBM.DATAQUERY_CONTR_INFO_OBOP_SZXYHG, '合约状态', states),
    columns: host.hasAgreedNumbers() ? [...shenzhenColumns, ...agreed] : shenzhenColumns,
    values: {
      ...agreedValues(host),
      [F.FN_TRD_MATCHID]: field(F.FN_REPUR_ORIG_REPORT_ID),
      [F.FN_REPUR_BRP_CONTRACT_TYPE]: captionIn(Dict.bprConstractTypeCn, 'datatype'),
      [F.FN_REPUR_BUYBACK_RATE]: percent(F.FN_REPUR_ACTUAL_BUYBACK_RATE, 3),
      [F.FN_STOCK_PROPERTY]: captionIn(Dict.stockPropertyCn, F.FN_STOCK_PROPERTY),
      [F.FN_REPUR_PROFIT]: field('bb_intr'),
      [F.FN_REPUR_CLEARAMT]: field('clearedamt'),
      [F.FN_REPUR_ACTUAL_CLEARAMT]: field('bb_matchclearamt'),
      [F.FN_REPUR_EX_DISPOSAL_FLAG]: captionIn(Dict.disposalFlagCn, F.FN_REPUR_EX_DISPOSAL_FLAG),
    },
    cellClass: agreedClass(plainOf.shenzhen),
    ...{ filters: [], sort: [], empty: '没有深圳协议回购合约', exportName: '深圳协议回购查询' },
  };
}

/** `pledge` draws what is pledged for a contract. */
export function bondLoans(
  host: ContractHost,
  pledge: (contract: TradeRow) => object = () => ({}),
): ListDescription<SharedFilterKey> {
  // These codes are looked up through the host, while the other captions of this list come from
  // `Dict`. The lookup happens for each row, when its value is asked for.
  const investor = (name: string) => (row: TradeRow) => host.dict('bond_investor_type', textOf(row[name]));
  // The key in `drawings` must stay the title of the drawn column, hence the shared `PLEDGE`. With
  // the default `pledge`, which gives an empty object, the list can also be described where
  // nothing is drawn.
  return {
    name: 'query.contract.loan',
    ...contractQuery(host, PB_LBM.DATAQUERY_CONTR_INFO_OBOP_ZQJD, '合约状态', states),
    columns: loanColumns,
    values: {
      ...accountValues(host),
      [F.FN_REPUR_MATCHTIME]: field('trddate'),
      [F.FN_BSFLAG_S]: captionIn(Dict.lendingDirection, F.FN_BSFLAG),
      // There are just two answers: what `isReitsStkType` accepts is 基金, and whatever else the
      // host gives as type is 债券. The type is found by market and code together.
      [F.FN_STKTYPE]: (row) =>
        isReitsStkType(host.stktype(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]))) ? '基金' : '债券',
      datatype: captionIn(Dict.bprConstractTypeCn, 'datatype'),
      [F.FN_ORDERPRICE]: percent(F.FN_ORDERPRICE, 2),
      [F.FN_REPUR_ACTUAL_BUYBACK_RATE]: percent(F.FN_REPUR_ACTUAL_BUYBACK_RATE, 2),
      [F.FN_REPUR_EX_BRP_CONTRACT_STATUS]: stateOf,
      [F.FN_SOURCE_TYPE]: captionIn(Dict.orderOriginatorType, F.FN_SOURCE_TYPE),
      [F.FN_OPPO_BOND_INVESTOR_TYPE]: investor(F.FN_OPPO_BOND_INVESTOR_TYPE),
      [F.FN_REPUR_BOND_INVESTOR_TYPE]: investor(F.FN_REPUR_BOND_INVESTOR_TYPE),
    },
    cellClass: agreedClass(plainOf.loan),
    drawings: { [PLEDGE]: pledge },
    ...{ filters: [], sort: [], empty: '没有债券借贷合约', exportName: '债券借贷' },
  };
}

/**
 * These constants stand below the functions that read them. That works because the functions are
 * called after the module has loaded; a call from the top level above this line would throw, as a
 * `const` cannot be read before it is set. The Shenzhen entry covers the `agreed` columns too, so
 * it fits whether or not they are shown.
 */
const plainOf = {
  pledge: cellClassOf(pledgeColumns),
  shanghai: cellClassOf(shanghaiColumns),
  shenzhen: cellClassOf([...shenzhenColumns, ...agreed]),
  loan: cellClassOf(loanColumns),
};
/**
 * The entries of the dictionary hold a colour besides the text. This keeps code and text alone,
 * the form in which `contractQuery` gets the states of three lists.
 */
const states: Captions = Object.fromEntries(
  Object.keys(Dict.bprConstractStatusCn).map((code) => [code, captionText(Dict.bprConstractStatusCn, code)]),
);

/**
 * One set for three lists, so not each title is in each of them: `FN_ORDERPRICE` is a column of
 * the loans alone, `FN_REPUR_BUYBACK_RATE` of the repos alone.
 */
const yellow = new Set<string>([
  ...[F.FN_REPUR_MATCHTIME, F.FN_REPUR_BUYBACK_RATE, F.FN_REPUR_FUND_USED_DAYS, F.FN_ORDERPRICE, F.FN_MATCHAMT],
  ...[F.FN_REPUR_IMPAWN_AMOUNT, F.FN_REPUR_ACTUAL_BUYBACK_RATE, F.FN_REPUR_FUNDER_RATIO],
]);
/**
 * Takes the plain classes of a list and gives its `cellClass`. A title in `yellow` is caught
 * before `plain` is asked, so it gets 'yellow1 data' in place of its plain class, not in addition
 * to it.
 */
const agreedClass = (plain: (title: string) => string) => (title: string, row: TradeRow) => {
  if (title === F.FN_BSFLAG_S) return `${getBsflagColor(row, 'match')} text-left`;
  if (title === F.FN_REPUR_EX_BRP_CONTRACT_STATUS) {
    // The colour follows the code in the row, not the caption shown. A code without an entry or
    // colour leaves ' text-left', from which `trim` takes the blank.
    const state = captionOf(Dict.bprConstractStatusCn, row[F.FN_REPUR_BRP_CONTRACT_STATUS]);
    return `${state?.color ?? ''} text-left`.trim();
  }
  return yellow.has(title) ? 'yellow1 data' : plain(title);
};
