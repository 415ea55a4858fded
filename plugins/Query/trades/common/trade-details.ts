/*
 * Describes the lists of instructions, orders and trades for the kinds of product in
 * `detailScreens`, and separately those of over-the-counter funds. `tradeDetails` takes a screen
 * and a kind of record and returns a function that needs only the host. That function joins the
 * form and question of `detailQuery`, the columns adapted by `shown`, and the shared row behaviour
 * picked by `kindOf`. The parts are joined by object spreads, so a later one replaces a whole
 * property of an earlier one, and their order matters. Each row read goes through `detailRecord`
 * before any of this sees it.
 */
import {
  accountsOf,
  adjustBonds,
  adjustRepayment,
  agreedRates,
  bsFlagConst,
  captionText,
  type DetailQueryType,
  type DetailRecord,
  DetailRecordType,
  Dict,
  PBDicts as F,
  futuresOrderColumns,
  getInstrKeyIDWithDate,
  type InstrKind,
  instrColumnsPlain,
  instrColumnsWithAlgo,
  instrColumnsWithClearing,
  instrGroupSums,
  instrGroupValues,
  instrKinds,
  instrSource,
  isFtMarket,
  isPartOfBasket,
  type ListDescription,
  type MatchKindHost,
  marketType,
  matchColumnsPlain,
  matchColumnsWithRepo,
  matchKinds,
  matchSums,
  numberOf,
  orderColumnsWithCancel,
  orderColumnsWithClearing,
  orderKinds,
  otcFundInstrColumns,
  PB_LBM,
  quoteRepoInstrColumns,
  type RowKind,
  type SharedFilterKey,
  type TradeRow,
  textOf,
  DetailQueryType as type,
} from '@ob/trade';
import { amountSums } from '../../common/amount-sums';
import { accountRules, dateRules, detailQueryChecks } from '../../common/query-checks';
import { askedQuery, securitiesOf, wholeChoiceOf } from '../../common/query-form';
import { detailPages } from '../../common/query-pages';
import { detailRecord } from './detail-records';
import {
  daysOf,
  type FundTradeHost,
  fundMatchLook,
  fundMatchPages,
  fundOrderLook,
  fundOrderPages,
} from './fund-trades';

// Instructions, orders and trades of any day, by kind of product: a row of the table for each screen, a list for each of its tabs.

type Columns = ListDescription['columns'];
type Describe = (host: FundTradeHost) => ListDescription<SharedFilterKey>;

/**
 * One row of the table below. What is set here reaches the question, the form and the columns, so
 * a new product needs no code of its own as long as the shared kinds fit it.
 */
interface DetailScreen {
  /** Of its menu and its files. */
  readonly title: string;
  /**
   * Sent with the question as `querytype`, and part of each list's `name`.
   */
  readonly type: DetailQueryType;
  /**
   * Asked about each market code of the dictionary; those it accepts make up the form's choice of
   * markets.
   */
  readonly isTradedOn: (market: string) => boolean;
  /**
   * Chooses the shared behaviour of instructions. For orders only 'futures' makes a difference,
   * and for trades nothing does.
   */
  readonly kind: InstrKind;
  readonly columns: Readonly<Record<DetailRecord, Columns>>;
  /** Of all prices; without them each has its own. */
  readonly decimals?: number;
}

const { sh, sz, NT, CW } = marketType;
const oneOf =
  (...markets: readonly string[]) =>
  (market: string) =>
    markets.includes(market);

/**
 * The columns marked `hide` are left out altogether for products that have no use for them.
 */
const withoutRepos = matchColumnsWithRepo.filter(({ hide }) => !hide);
/**
 * One object for block trades, fixed income and agreed repos: a change here changes all three.
 */
const agreed = { instr: instrColumnsWithClearing, order: orderColumnsWithClearing, match: matchColumnsWithRepo };
/**
 * Not among the shared columns; `withDirection` puts it right after the column of the side.
 */
const direction = { title: F.FN_EX_TRADE_FLAG, label: '开平方向', width: 80 };
/** Who bought has opened or closed by it. */
const withDirection = (columns: Columns) =>
  columns.flatMap((column) => (column.title === F.FN_BSFLAG_S ? [column, direction] : [column]));

/**
 * `satisfies` checks each row against `DetailScreen` while `as const` keeps the exact names, so a
 * misspelt screen fails to compile where it is used.
 */
export const detailScreens = {
  stock: {
    ...{ title: '现货', type: type.stock, kind: 'stock' },
    // Said by exclusion, so a market added to the dictionary appears here unless it is one for
    // futures.
    isTradedOn: (market) => !isFtMarket(market) && market !== CW,
    columns: { instr: instrColumnsWithAlgo, order: orderColumnsWithCancel, match: matchColumnsWithRepo },
  },
  block: {
    ...{ title: '大宗交易', type: type.block, kind: 'blockTrade' },
    isTradedOn: oneOf(sh, sz, NT),
    columns: agreed,
  },
  fixedIncome: {
    ...{ title: '固收平台', type: type.fixedIncome, kind: 'fixedIncome' },
    ...{ isTradedOn: oneOf(sh, sz, NT), columns: agreed },
  },
  repurchase: {
    ...{ title: '协议回购', type: type.repurchase, kind: 'repurchase' },
    ...{ isTradedOn: oneOf(sh, sz), columns: agreed },
  },
  /** Their orders and trades are with the counters alone. */
  quoteRepo: {
    ...{ title: '报价回购', type: type.quoteRepo, kind: 'quoteRepo', isTradedOn: oneOf(sh, sz) },
    columns: { instr: quoteRepoInstrColumns, order: [], match: [] },
  },
  futures: {
    ...{ title: '期货', type: type.futures, kind: 'futures', isTradedOn: isFtMarket },
    columns: {
      instr: withDirection(instrColumnsWithAlgo),
      order: futuresOrderColumns,
      match: withoutRepos.filter(({ title }) => title !== F.FN_SECUID),
    },
  },
  declaration: {
    ...{ title: '申报', type: type.declaration, kind: 'stock', isTradedOn: oneOf(sh, sz, NT) },
    columns: { instr: instrColumnsPlain, order: orderColumnsWithCancel, match: matchColumnsPlain },
  },
  option: {
    ...{ title: '期权', type: type.option, kind: 'stock', isTradedOn: oneOf(sh, sz), decimals: 4 },
    columns: { instr: instrColumnsWithAlgo, order: orderColumnsWithCancel, match: withoutRepos },
  },
} as const satisfies Readonly<Record<string, DetailScreen>>;

export const detailLabels: Readonly<Record<DetailRecord, string>> = { instr: '指令', order: '委托', match: '成交' };

/**
 * The first number serves `type.stock` alone; every other type, funds and bank transfers included,
 * uses the second.
 */
const functions: Readonly<Record<DetailRecord, readonly [ofShares: number, others: number]>> = {
  instr: [PB_LBM.DATAQUERY_DETAILINFO_STOCK_INSTR, PB_LBM.DATAQUERY_DETAILINFO_OTHER_INSTR],
  order: [PB_LBM.DATAQUERY_DETAILINFO_STOCK_ORDER, PB_LBM.DATAQUERY_DETAILINFO_OTHER_ORDER],
  match: [PB_LBM.DATAQUERY_DETAILINFO_STOCK_MATCH, PB_LBM.DATAQUERY_DETAILINFO_OTHER_MATCH],
};

/** The form of a screen with what it asks. Without markets to choose from all of them are meant. */
export function detailQuery(
  host: Omit<FundTradeHost, 'fundName'>,
  record: DetailRecord,
  queried: DetailQueryType,
  markets?: Readonly<Record<string, string>>,
) {
  // The choice of markets and the rule that it may not be empty come and go together. With the
  // rule left in and no such field, a form couldn't meet it.
  return askedQuery<number>(host, {
    fields: [
      ...(['funds', 'dates', 'intraday'] as const),
      ...(markets ? [wholeChoiceOf('market', '交易市场', markets)] : []),
      ...(queried === type.bankTransfer ? [] : (['input_stock'] as const)),
    ],
    rules: markets ? detailQueryChecks : detailQueryChecks.filter((rule) => rule !== '市场范围不为空'),
    // Works in two steps: the conditions are fixed once per question, then the returned function
    // is called for each page. Later changes of the form therefore don't mix into pages of a
    // running question.
    question({ funds, dates, intraday, market, input_stock }) {
      const [ofShares, others] = functions[record];
      // The accounts go out as one text joined by commas, '1,2' for two of them.
      const ask = detailPages(
        ...([host, queried === type.stock ? ofShares : others] as const),
        {
          ...{ instrsource: instrSource.ob, instrtype: DetailRecordType[record], querytype: queried },
          accounts: accountsOf(funds, 'projectid', host.assets()).join(),
        },
        { ...daysOf({ intraday, dates }), ...securitiesOf({ market, input_stock }) },
      );
      return async (next) => {
        const page = await ask(next);
        // Only the rows are replaced; whatever else the page says, such as where to go on, is
        // passed through.
        return { ...page, rows: page.rows.map((row) => detailRecord(record, row)) };
      };
    },
  });
}

/**
 * These three sets hold column titles, and `shown` looks them up in this order after the widths.
 */
const numbered = new Set<string>([F.FN_INSTRSNO, F.FN_ORDERSNO, F.FN_ORDERLOCALID, F.FN_MATCHSNO, F.FN_EXCHANGECODE]);
const progress = new Set<string>([F.FN_MATCHQTY_INSTRQTY, F.FN_MATCHQTY_ORDERQTY]);
const prices = new Set<string>([F.FN_INSTRPRICE, F.FN_ORDERPRICE_S, F.FN_MATCHPRICE_S]);

const widths: Readonly<Record<string, number>> = {
  ...{ [F.FN_FUNDNAME_PROJECTNAME]: 180, [F.FN_STKNAME]: 130, [F.FN_EX_CONTRACT_NAME]: 110, [F.FN_DIRECTTIME_S]: 104 },
  ...{ instrdatetime: 150, [F.FN_BSFLAG_S]: 100, [F.FN_ORDERTIME_S]: 96, [F.FN_COUNTER_ORDER_TIME_S]: 116 },
};

/** The shared tables as these lists show them. */
const shown = (columns: Columns, decimals?: number): Columns =>
  columns.map(({ dataType, dataTypeParam, ...column }) => {
    // The first case that fits decides. `dataType` and `dataTypeParam` were taken out of the
    // column above, so each branch has to put back what it wants to keep.
    const { title } = column;
    // A title with a width of its own ends here and keeps its type, but not the type's parameter.
    if (widths[title]) return { ...column, width: widths[title], ...(dataType && { dataType }) };
    // numbers that name something have no thousands
    if (numbered.has(title)) return column;
    if (progress.has(title)) return { ...column, dataType: 'number', isProgress: true, width: 120 };
    // Options pass 4 decimals; for the other screens `decimals` is undefined and no parameter is
    // set.
    if (prices.has(title)) return { ...column, dataType: 'price', ...(decimals && { dataTypeParam: decimals }) };
    // Tested against undefined because a parameter of 0 is a value to keep, which a plain truth
    // test would lose.
    return { ...column, ...(dataType && { dataType }), ...(dataTypeParam !== undefined && { dataTypeParam }) };
  });

/**
 * What isn't a number counts as 0, so it can't spoil a sum.
 */
const amount = (field: string) => (row: TradeRow) => numberOf(row[field]) || 0;
/**
 * For instructions `baskets` brings a `sums` of its own that replaces this one in the spread,
 * which is why it repeats these entries.
 */
const matchedAmounts = amountSums({ 成交金额: amount(F.FN_MATCHAMT) });
/** What was discarded is told among the trades, and is none. */
const tradedAmounts = amountSums({
  // With amounts of 10.5 and a discarded 70 the sum is 10.5; the discarded row stays in the list
  // all the same.
  成交金额: (row) => (matchSums['discard']!(row) ? 0 : numberOf(row[F.FN_MATCHAMT]) || 0),
});

/** Baskets stand over their instructions, each on its own day. */
const baskets = (host: FundTradeHost): Partial<ListDescription> => ({
  // The day is part of the id because instruction numbers begin anew: number 7 on two days makes
  // two groups.
  group: (row) => ({ group: isPartOfBasket(row), id: getInstrKeyIDWithDate(row) }),
  groupValues(members, sums) {
    // The column of the operation is filled from the text found under the `_S` title, since a
    // group's row doesn't pass through `instrTexts`.
    const whole = instrGroupValues(host)(members, sums);
    // some of these columns show the text, some what it is made of
    return { ...whole, [F.FN_EX_CURRENT_INSTROPERTYPE]: whole[F.FN_EX_CURRENT_INSTROPERTYPE_S] };
  },
  sums: {
    ...Object.fromEntries(instrGroupSums.map((field) => [field, amount(field)])),
    ...matchedAmounts.sums,
  },
});

/** What else was known of a record isn't there any more. */
const alone = (host: FundTradeHost): MatchKindHost => ({
  ...host,
  ...{ instruction: () => undefined, order: () => undefined, trader: () => ({}) },
});

/** What only these columns show as words. */
const instrTexts = ({ dict }: FundTradeHost): ListDescription['values'] => ({
  // Replaces the code by its caption for single rows, as `baskets` does for groups.
  [F.FN_EX_CURRENT_INSTROPERTYPE]: (row) =>
    captionText(Dict.current_instr_oper_type, row[F.FN_EX_CURRENT_INSTROPERTYPE]),
  // A status without a caption is shown as its code.
  [F.FN_INVPAY_STATUS_S]: ({ [F.FN_INVPAY_STATUS]: status }) =>
    dict(F.FN_INVPAY_STATUS, textOf(status)) || textOf(status),
});

/**
 * Picks the shared behaviour for a record. It is given the host from `alone`, so lookups of
 * instructions, orders and traders find nothing and the row has to speak for itself.
 */
function kindOf(host: FundTradeHost, record: DetailRecord, kind: InstrKind): RowKind {
  const all = alone(host);
  if (record === 'instr') {
    const own = instrKinds(all)[kind];
    // `instrTexts` comes last so that its texts win over the shared ones under the same titles.
    return { ...own, values: { ...own.values, ...instrTexts(host) } };
  }
  if (record === 'match') return matchKinds(all).stock;
  const { stock, futures } = orderKinds(all);
  return kind === 'futures' ? futures : stock;
}

export function tradeDetails(screen: DetailScreen, record: DetailRecord): Describe {
  const { title, type: queried, isTradedOn, kind, columns, decimals } = screen;
  // Worked out once per list and not per host, as it depends on the screen alone.
  const markets = Object.fromEntries(Object.entries<string>(Dict.MarketCn).filter(([market]) => isTradedOn(market)));
  const label = detailLabels[record];
  return (host) => {
    // Kept in a variable because it is used twice: spread below, and again inside `adjust`, which
    // replaces the one it brought.
    const own = kindOf(host, record, kind);
    return {
      name: `query.detail.${queried}.${record}`,
      ...detailQuery(host, record, queried, markets),
      columns: shown(columns[record], decimals),
      ...own,
      // Since this replaces the shared `adjust`, it has to call that one itself. Later spreads
      // win, so `agreedRates` has the last word; a false for orders and trades spreads to nothing.
      adjust: (row) => ({
        ...own.adjust?.(row),
        ...(record === 'instr' && { ...adjustRepayment(row), ...adjustBonds(row) }),
        ...agreedRates(row),
      }),
      // the order that takes another one back is no order of its own
      accepts: (row) => record !== 'order' || textOf(row[F.FN_CACELFLAG]) !== 'T',
      ...(record === 'match' ? tradedAmounts : matchedAmounts),
      ...(record === 'instr' && baskets(host)),
      ...{ filters: [], sort: [], title: `${title}${label}`, exportName: `${title}${label}`, empty: `没有${label}` },
    };
  };
}

/**
 * For these two flags `fundInstructions` blanks the amount and keeps the quantities; for the
 * others it blanks the quantities.
 */
const isByQuantity = (row: TradeRow) => [bsFlagConst.JJSH, bsFlagConst.JJZH].some((flag) => flag === row[F.FN_BSFLAG]);

/**
 * No markets are passed, so the form has neither their choice nor their rule. `adjust` stands
 * after `kindOf` and replaces its version without calling it.
 */
const fundInstructions: Describe = (host) => ({
  name: 'query.detail.fund.instr',
  ...detailQuery(host, 'instr', type.fund),
  columns: shown(otcFundInstrColumns),
  ...kindOf(host, 'instr', 'stock'),
  // one of them is what was asked for, the other what it may come to
  adjust: (row) => (isByQuantity(row) ? { [F.FN_INSTRAMT]: '' } : { [F.FN_INSTRQTY]: '', [F.FN_ORDERQTY]: '' }),
  ...matchedAmounts,
  ...{ filters: [], sort: [], title: '场外基金指令', exportName: '场外基金指令', empty: '没有指令' },
});

/**
 * Shared by orders and trades of funds, each of which adds one field of its own.
 */
const fundFields = ['funds', 'dates', 'intraday', 'input_stock'] as const;
const fundRules = [...dateRules, ...accountRules];

/**
 * Unlike instructions, these take pages and look from `fund-trades`, so `detailRecord` isn't
 * applied here. `matchedAmounts` follows the look so that its sums count.
 */
const fundOrders: Describe = (host) => ({
  name: 'query.detail.fund.order',
  ...askedQuery<number>(host, {
    ...{ fields: [...fundFields, 'has_dividend_way'], rules: fundRules },
    question: (values) => fundOrderPages(host, values),
  }),
  ...fundOrderLook(host),
  ...matchedAmounts,
  ...{ filters: [], title: '场外基金委托', exportName: '场外基金委托', empty: '没有委托' },
});

const fundMatches: Describe = (host) => ({
  name: 'query.detail.fund.match',
  ...askedQuery<never>(host, {
    ...{ fields: [...fundFields, 'omitdividend'], rules: fundRules },
    question: (values) => fundMatchPages(host, values),
  }),
  ...fundMatchLook(host),
  ...matchedAmounts,
  ...{ filters: [], title: '场外基金成交', exportName: '场外基金成交', empty: '没有成交' },
});

/**
 * Keyed like `detailLabels`, so a tab finds its list by the same name as on the other screens.
 */
export const fundDetails: Readonly<Record<DetailRecord, Describe>> = {
  ...{ instr: fundInstructions, order: fundOrders, match: fundMatches },
};
