/*
 * Describes the lists of bonds, suspended shares, LOFs and ETFs, each with its form fields,
 * checks, question and texts. Each list function spreads askedQuery into its description, and the
 * question given there turns the form's values into conditions and picks a way of paging. Bonds
 * and LOFs come page by page, suspensions and ETFs all at once through wholeList. Conditions of
 * suspensions are made by conditionsOf, as for the event lists.
 */
import {
  bondInfoValues,
  cellClassOf,
  columnTable,
  Dict,
  etfInfo,
  PBDicts as F,
  FundTradeStateCn,
  fundDicts,
  type ListDescription,
  lofInfo,
  marketType,
  PB_LBM,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { infoQueryRules } from '../../common/query-checks';
import { askedQuery, choiceOf, type QueryValues, wholeChoiceOf } from '../../common/query-form';
import { numberedPages, only } from '../../common/query-pages';
import { conditionsOf, exchanges, holderValues, marketsOf } from './event-lists';
import {
  listParams,
  queryAllFieldFund,
  queryList,
  querySuspensions,
  type SecuritiesHost,
  wholeList,
} from './security-queries';

// What is to be known of securities today: bonds, listed funds, and shares that aren't traded.

type List = ListDescription<SharedFilterKey>;

const [sortable, brief] = [true, true] as const;

/**
 * The client number and the account must stay the last two columns: ofShares cuts them off by
 * position, with slice(0, -2).
 */
export const suspensionColumns = columnTable([
  { label: '停牌日期', title: 'susp_date', dataType: 'date', sortable },
  { label: '交易市场', title: 'mktname', sortable },
  { label: '证券代码', title: F.FN_STKCODE, sortable },
  { label: '证券名称', title: F.FN_STKNAME, sortable },
  { label: '停牌类型', title: 'susp_type', sortable },
  { label: '停牌原因', title: 'susp_rsn', sortable },
  { label: '停牌原因说明', title: 'remark', sortable, width: 160 },
  { label: '复牌日期', title: 'rsusp_date', dataType: 'date', sortable },
  { label: '客户编号', title: F.FN_CUSTID, sortable, width: 130 },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, sortable, width: 110 },
]);

/**
 * For 清算效率, sortMapping names the settlement type's field instead of the column's own.
 */
export const bondInfoColumns = columnTable([
  { label: '交易市场', title: F.FN_MARKET, brief },
  { label: '交易平台', title: F.FN_TRADEPLATFORM, brief, width: 190 },
  { label: '债券代码', title: F.FN_STKCODE, brief },
  { label: '债券名称', title: F.FN_STKNAME, brief },
  { label: '结算方式', title: F.FN_SETTLETYPE, brief, width: 130 },
  { label: '清算效率', title: F.FN_CLEARSPEED, sortMapping: F.FN_SETTLETYPE, brief, width: 90 },
  { label: '债券类型', title: F.FN_BONDTYPE, brief, width: 110 },
  { label: '折算率', title: F.FN_EXCHRATE, dataType: 'number', brief },
  { label: '上一折算率', title: F.FN_LASTEXCHARATE, dataType: 'number', brief },
  { label: '调整方向', title: F.FN_CHANGETYPE, brief },
  { label: '折算率变更日期', title: F.FN_CHANGEDATE, dataType: 'date', brief, width: 120 },
  { label: '价格类型', title: F.FN_PRICETYPE, brief },
  { label: '付息频率（次/年）', title: F.FN_PAYINTEVAL, dataType: 'number', brief, width: 140 },
  { label: '应付利息', title: F.FN_NEXTBONDINTR, dataType: 'number', dataTypeParam: 8, width: 110 },
  { label: '债券评级', title: F.FN_APPRAISE },
  { label: '评级机构', title: F.FN_APPRAISEORG },
  { label: '基本利差', title: F.FN_BASICRATE, dataType: 'number' },
  { label: '期限（月）', title: F.FN_EXISTLIMIT, dataType: 'number' },
  { label: '剩余期限(天）', title: F.FN_LEFTTERM, dataType: 'number' },
  { label: '上市日期', title: F.FN_MARKTDATE, dataType: 'date' },
  { label: '到期日期', title: F.FN_ENDDATE, dataType: 'date' },
  { label: '选择权', title: F.FN_OPERATIONTYPE },
  { label: '行权开始日期', title: F.FN_OPERBEGDATE, dataType: 'date' },
  { label: '行权结束日期', title: F.FN_OPERENDDATE, dataType: 'date' },
  { label: '行权价格', title: F.FN_OPERATIONPRICE, dataType: 'number', dataTypeParam: 3 },
  { label: '转股开始日期', title: F.FN_CHANGEBEGINDATE, dataType: 'date' },
  { label: '转股结束日期', title: F.FN_CHANGEENDDATE, dataType: 'date' },
  { label: '转股价格', title: F.FN_CHANGEPRICE, dataType: 'number', dataTypeParam: 3 },
]);

export function bondList(host: SecuritiesHost): List {
  return {
    name: 'query.security.bonds',
    ...askedQuery(host, {
      fields: [choiceOf('kinds', '债券类型', Dict.bondType), 'input_stock'],
      rules: [],
      // With no kind or bond chosen, bondtype and stkcode go out as empty strings. The dates are
      // always 0, as this form has no days to choose.
      question: ({ kinds, input_stock }) => {
        const ask = numberedPages(host, PB_LBM.BOND_INFO_OBOP, {
          ...{ querytype: 1, begin_date: 0, end_date: 0 },
          bond_info_query_condition: { markets: '', bondtype: kinds.join(), stkcode: codeOf(input_stock) },
        });
        // it goes by the code alone, and others have some of the same
        const isMeant = (row: TradeRow) => !input_stock || textOf(row['market']) === input_stock.market;
        // Without a chosen bond the pages go through unfiltered; with one, rows whose market
        // differs from that bond's are left out.
        return input_stock ? only(isMeant, ask) : ask;
      },
    }),
    columns: bondInfoColumns,
    values: bondInfoValues(host.dict),
    cellClass: cellClassOf(bondInfoColumns),
    filters: [],
    sort: [],
    ...{ empty: '没有符合条件的债券信息', exportName: '债券信息' },
  };
}

/**
 * The exchanges of the event lists, with ggt and szgt added for suspensions alone.
 */
const shareMarkets = marketsOf([...exchanges, marketType.ggt, marketType.szgt]);

/** Without whose they are. */
const ofShares = suspensionColumns.slice(0, -2);

export function suspensionList(host: SecuritiesHost): List {
  return {
    name: 'query.security.suspensions',
    ...askedQuery(host, {
      fields: ['related', 'funds', choiceOf('market', '交易市场', shareMarkets), 'input_stock'],
      rules: infoQueryRules({ isOfAccounts: true }),
      // querySuspensions throws when the firm answers with an error, so a failure doesn't pass for
      // a list without suspensions.
      question: (values) => wholeList(() => querySuspensions(host, conditionsOf(host, values))),
    }),
    columns: suspensionColumns,
    // Until something is asked, asked is undefined and the columns without client number and
    // account are shown.
    columnsFor: (asked: Partial<QueryValues> | undefined) => (asked?.related ? suspensionColumns : ofShares),
    values: holderValues(host),
    // Fixed classes stand in for cellClassOf: each cell is aligned left, numbers and dates
    // included, and the name alone is yellow.
    cellClass: (field) => (field === F.FN_STKNAME ? 'yellow text-left' : 'white text-left'),
    filters: [],
    sort: [],
    ...{ empty: '没有符合条件的停复牌信息', exportName: '股票停复牌信息' },
  };
}

/** Issuers make shares of listed funds at these exchanges. */
const lofMarketChoices = marketsOf([marketType.sz, marketType.sh]);
const fundMarket = wholeChoiceOf('market', '交易市场', lofMarketChoices);
/**
 * No choice gives an empty string. bondList above can use this const because its question runs
 * only after the whole module has been loaded.
 */
const codeOf = (stock: { stkcode: string } | '' | undefined) => (stock ? stock.stkcode : '');

/**
 * lofInfo is spread first, so that the name and the other keys set after it win where both have
 * them.
 */
export function lofList(host: SecuritiesHost): List {
  return {
    ...lofInfo(host.dict),
    name: 'query.security.lofs',
    ...askedQuery(host, {
      fields: [fundMarket, wholeChoiceOf('kinds', '基金状态', host.codesOf(fundDicts.lofStates)), 'input_stock'],
      rules: infoQueryRules({ state: '基金状态' }),
      // queryAllFieldFund sends its params as they are and adds only the page, so listParams has
      // to be called here. A market of ['0', '1'] and kinds of ['2'] become market '0,1' and
      // ofcodestatus '2'.
      question: ({ market, kinds, input_stock }) =>
        queryAllFieldFund(host, listParams({ fund_market: market, fund_status: kinds, stkcode: codeOf(input_stock) })),
    }),
    filters: [],
    sort: [],
    ...{ empty: '没有符合条件的LOF基金', exportName: 'LOF基金信息' },
  };
}

/**
 * A code whose state is missing gets an empty caption instead of failing on its text.
 */
const tradeStates = Object.fromEntries(
  Object.entries(FundTradeStateCn).map(([code, state]) => [code, state?.text ?? '']),
);

export function etfList(host: SecuritiesHost): List {
  return {
    ...etfInfo(host.dict),
    name: 'query.security.etfs',
    ...askedQuery(host, {
      fields: [fundMarket, wholeChoiceOf('kinds', '申赎状态', tradeStates), 'input_stock'],
      rules: infoQueryRules({ state: '申赎状态' }),
      question: ({ market, kinds, input_stock }) => {
        // The key fund_tradestate is what makes listParams use the wording for ETFs: the code goes
        // out as ofcode, the states as tradestate, and trdid '0' is added.
        const conditions = { fund_market: market, fund_tradestate: kinds, stkcode: codeOf(input_stock) };
        // queryList calls listParams itself, so the conditions go in untranslated, unlike those of
        // the LOFs above.
        return wholeList(() => queryList(host, PB_LBM.SECURITIESINFO_ETFFUND_QUERY, conditions));
      },
    }),
    filters: [],
    sort: [],
    ...{ empty: '没有符合条件的ETF基金', exportName: 'ETF基金信息' },
  };
}
