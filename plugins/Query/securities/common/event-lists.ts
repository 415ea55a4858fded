/*
 * Describes lists of what happens to securities as rows of a table, and turns a row into a full
 * list with form fields, checks, a question and columns. eventList looks the row up by name; its
 * flags decide which fields the form has, which days it starts with and whether accounts are sent.
 * When the user asks, conditionsOf turns the form's values into conditions, and queryList fetches
 * the rows in one call. holderValues then leaves account cells empty in rows that belong to no
 * account.
 */
import {
  accountsOf,
  accountValues,
  captionText,
  cellClassOf,
  columnTable,
  Dict,
  PBDicts as F,
  type ListDescription,
  marketType,
  PB_LBM,
  type SharedFilterKey,
  shiftDay,
  type TradeRow,
} from '@ob/trade';
import { infoQueryRules } from '../../common/query-checks';
import { askedQuery, choiceOf, datesFrom, type QueryValues, securitiesOf } from '../../common/query-form';
import { queryList, type SecuritiesHost, wholeList } from './security-queries';

// What happens to securities on their days: issues, allotments, dividends, options of bonds. Each list is a row of the table
// below: who tells it, what its columns show, and how accounts come into it.

type Column = ListDescription['columns'][number];

/**
 * In the table below, holders goes together with accounts: 'choice', where the user switches those
 * columns on and off. Lists with 'always' carry the account columns in columns itself.
 */
interface EventList {
  readonly funcid: number;
  readonly title: string;
  /** Of accounts: always, or where users want to know who holds it. Nobody holds what is issued first. */
  readonly accounts?: 'always' | 'choice';
  /** Not listed yet: terminals know no such security. */
  readonly isNew?: true;
  /** Days ahead can be asked about, too. */
  readonly isAhead?: true;
  readonly columns: readonly Column[];
  /** What it says of those who hold it, where users choose that. */
  readonly holders?: readonly Column[];
}

const sortable = true;
/**
 * The other column makers build on this one and add a dataType; price keeps the width of 90, while
 * day, quantity and money pass their own.
 */
const text = (label: string, title: string, width = 90): Column => ({ label, title, width, sortable });
const day = (label: string, title: string): Column => ({ ...text(label, title, 100), dataType: 'date' });
/** With all its decimals: issuers pay fractions of a cent. */
const price = (label: string, title: string, decimals?: number): Column => ({
  ...{ ...text(label, title), dataType: 'price' },
  ...(decimals !== undefined && { dataTypeParam: decimals }),
});
const quantity = (label: string, title: string): Column => ({ ...text(label, title, 110), dataType: 'number' });
const money = (label: string, title: string): Column => ({ ...text(label, title, 130), dataType: 'money' });

const market = text('交易市场', F.FN_MARKET, 80);
const security = (kind: string) => [text(`${kind}代码`, F.FN_STKCODE), text(`${kind}名称`, F.FN_STKNAME, 100), market];
const account = text('产品/账户', F.FN_FUNDNAME_PROJECTNAME, 180);
const numbers = [text('客户编号', F.FN_CUSTID_S, 130), text('资金账户', F.FN_EX_FUNDACCT, 110)];
/**
 * The account leads and the client numbers close, with what the list says of the holding between
 * them. eventList puts all of it behind the security's columns.
 */
const holdersWith = (...what: readonly Column[]) => [account, ...what, ...numbers];
const held = quantity('持仓数量', F.FN_HOLDQTY);

/**
 * The unit goes into the captions alone: issue('张') gives 申购上限(张) over the same field as
 * issue('股') does.
 */
const issue = (unit: string) => [
  day('申购日期', 'issuedate'),
  text('申购代码', 'linkstkid'),
  text('证券名称', F.FN_STKNAME, 100),
  market,
  price('发行价', F.FN_IPO_LOWER_PRICE),
  quantity(`申购上限(${unit})`, F.FN_IPO_MAX_QTY),
  quantity(`申购单位(${unit})`, 'applyunit'),
  day('中签公布日', 'hitdate'),
  day('缴款截止日', F.FN_PAYDATE),
  quantity(`网上发行量(${unit})`, 'netcirculation'),
  quantity(`网下发行量(${unit})`, 'circulation'),
  text('上市代码', F.FN_STKCODE),
];
const paymentDays = [day('缴款开始日', 'paybegindate'), day('缴款截止日', 'payenddate')];
const shareAllotment = [
  ...security('证券'),
  text('配股代码', 'allotcode'),
  price('配股价', 'allotprice'),
  quantity('每10股配(股)', 'allotratio'),
];
const bondAllotment = [
  ...security('配债'),
  text('正股代码', 'linkstkid'),
  text('正股名称', 'linkstkname', 100),
  price('配售价', 'allotprice'),
];
/**
 * Kept apart from the allotment columns because these belong to one account, not to the security:
 * where accounts are a choice, they go among the holders' columns.
 */
const allotted = (unit: string) => [quantity(`可配数量(${unit})`, 'allotqty'), money('应缴金额', F.FN_PAYAMT)];
const registered = day('股权登记日', 'registdate');

/**
 * The const assertion keeps keys and values literal, so EventListName is the exact set of names,
 * while satisfies still checks each row against EventList.
 */
export const eventLists = {
  newStocks: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_NEWSTOCKINFO_QUERY, title: '新股信息', isNew: true },
    columns: issue('股'),
  },
  newBonds: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_NEWBONDINFO_QUERY, title: '新债信息', isNew: true },
    columns: issue('张'),
  },
  putBacks: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_BONDPUTBACKINFO_QUERY, title: '债券回售信息', accounts: 'choice' },
    columns: [
      ...security('债券'),
      text('回售代码', 'hszgcode'),
      price('回售价格', F.FN_PRICE, 3),
      ...[day('回售开始日', F.FN_BEGINDATE), day('回售截止日', F.FN_ENDDATE)],
    ],
    holders: holdersWith(held),
  },
  conversions: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_BONDCONVERTTOSTOCKINFO_QUERY, title: '债券转股信息', accounts: 'choice' },
    columns: [
      ...security('债券'),
      text('转股代码', 'hszgcode'),
      price('转股价', F.FN_PRICE),
      ...[text('正股代码', 'linkstkid'), text('正股名称', 'linkstkname', 100)],
      ...[day('转股开始日', F.FN_BEGINDATE), day('转股截止日', F.FN_ENDDATE)],
    ],
    holders: holdersWith(held),
  },
  allotments: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_STOCKALLOTMENTINFO_QUERY, title: '持仓配股信息', accounts: 'always' },
    columns: [
      ...[registered, account, ...shareAllotment, held, ...allotted('股'), ...paymentDays],
      ...[day('除权日', 'exdate'), ...numbers],
    ],
  },
  bondAllotments: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_BONDALLOTMENTINFO_QUERY, title: '债券配债信息', accounts: 'choice' },
    columns: [registered, ...bondAllotment, ...paymentDays],
    holders: holdersWith(...allotted('张')),
  },
  redemptions: {
    funcid: PB_LBM.INVESTMENTCALENDAR_COVERTIBLEBONDFORCEREDEMPTIONINFO_QUERY,
    ...{ title: '可转债强赎信息', accounts: 'choice' },
    columns: [
      ...security('债券'),
      day('最后交易日', 'lasttradedate'),
      day('最后转股日', 'lastchangedate'),
      price('赎回价格', 'redemptionprice', 3),
      price('转股价', F.FN_CHANGEPRICE),
      ...[day('公告日', 'noticedate'), day('赎回登记日', 'recorddate'), day('赎回款到账日', F.FN_REDEMPTION_DATE)],
    ],
    holders: holdersWith(held, money('赎回金额', 'redemptionamt')),
  },
  defaults: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_BONDDEFAULTINFO_QUERY, title: '债券违约信息', accounts: 'choice' },
    columns: [
      day('违约日期', 'defaultdate'),
      ...security('债券'),
      text('发行人', 'issuer'),
      text('违约类型', 'defaulttype', 130),
      ...[money('违约金额', 'defaultamt'), money('债券余额', 'balance')],
    ],
    holders: holdersWith(held),
  },
  allotmentPayments: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_STOCKALLOTMENTPAYMENTINFO_QUERY, title: '配股缴款信息' },
    ...{ accounts: 'choice', isAhead: true },
    columns: [...paymentDays, ...shareAllotment, registered],
    holders: holdersWith(held, ...allotted('股')),
  },
  bondAllotmentPayments: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_BONDALLOTMENTPAYMENTINFO_QUERY, title: '配债缴款信息' },
    ...{ accounts: 'choice', isAhead: true },
    columns: [...paymentDays, ...bondAllotment, registered],
    holders: holdersWith(...allotted('张')),
  },
  won: {
    ...{ funcid: PB_LBM.INVESTMENTCALENDAR_WINNEWSTOCKORBONDINFO_QUERY, title: '新股新债中签信息' },
    ...{ accounts: 'always', isNew: true },
    columns: [
      ...[day('中签日期', 'hitdate'), account, ...security('证券')],
      ...[price('发行价', F.FN_ORDERPRICE), quantity('申购数量', F.FN_MATCHQTY), quantity('中签数量', 'hitqty')],
      ...[money('应缴金额', F.FN_PAYAMT), money('已缴金额', 'settlepayamt'), day('缴款截止日', 't3paydate')],
      ...[quantity('放弃数量', 'giveupqty'), money('放弃金额', 'giveupamt'), text('配号', 'mateno', 110), ...numbers],
    ],
  },
  dividends: {
    ...{ funcid: PB_LBM.QUERYPREFERREDSTOCK_DIVIDEND, title: '股票分红送股信息', accounts: 'choice' },
    columns: [
      ...[registered, ...security('证券')],
      ...[{ ...price('每10股派息(元)', 'cashdividend'), width: 120 }, quantity('每10股送股(股)', 'bonusshare')],
      ...[day('除权除息日', 'exdate'), day('红利发放日', F.FN_PAYDATE)],
    ],
    holders: holdersWith(held, money('应得红利', 'dividendamt'), quantity('应得红股', 'dividendqty')),
  },
} as const satisfies Readonly<Record<string, EventList>>;

export type EventListName = keyof typeof eventLists;

/** Exchanges on which all this happens. */
export const exchanges = [marketType.sz, marketType.sh, marketType.NT];
/**
 * The suspension and fund lists use this too, with their own sets of exchanges.
 */
export const marketsOf = (codes: readonly string[]) =>
  Object.fromEntries(codes.map((code) => [code, captionText(Dict.MarketCn, code)]));

/** Many ask for what has been; who has to pay looks ahead. */
const DAYS = 30;

/** What was chosen, as the firm is asked about it. */
export function conditionsOf(host: Pick<SecuritiesHost, 'assets'>, values: QueryValues) {
  // Values without related count as related, so the chosen accounts are sent; with related off,
  // none is named. allAssetsLen goes along so that holdersIn can recognise a choice of all
  // accounts: 2 of 3 go out as '1,2', but 3 of 3 as an empty string.
  const { funds, related = true, code = '' } = values;
  // Forms of new securities have a code field in place of input_stock. Whichever is filled ends up
  // as stkcode, and neither gives an empty string.
  const { markets: market, stkcode } = securitiesOf(values);
  return {
    ...{ isRelatedPosition: related, allAssetsLen: host.assets().length },
    projectids: related ? accountsOf(funds, 'projectid', host.assets()) : [],
    ...{ market, stkcode: stkcode || code },
  };
}

/** Rows that belong to no account say so by an empty place. */
export function holderValues(host: SecuritiesHost): ListDescription['values'] {
  // Each formatter from accountValues is wrapped, not replaced. Only a project id of undefined
  // empties the cell; with any other value the row still reaches its formatter.
  return Object.fromEntries(
    Object.entries(accountValues(host)).map(([field, of]) => [
      field,
      (row: TradeRow) => (row[F.FN_PROJECTID] === undefined ? '' : of(row)),
    ]),
  );
}

export function eventList(host: SecuritiesHost, name: EventListName): ListDescription<SharedFilterKey> {
  // The annotation widens the row to EventList. Without it, the union of literal rows has no
  // common isNew, isAhead or holders to take out.
  const { funcid, title, accounts, isNew, isAhead, columns: ofSecurity, holders = [] }: EventList = eventLists[name];
  // The holders' columns are always in this table, since cellClassOf must know them for when they
  // are shown; columnsFor narrows the choice later.
  const columns = columnTable([...ofSecurity, ...holders]);
  const today = host.businessDate();
  // With DAYS at 30, a list that looks ahead runs from today to shiftDay(today, 30). The others
  // run from shiftDay(today, -30) to shiftDay(today, -1), because their checks refuse today as the
  // last day; intraday is the way to ask about today.
  const days = isAhead ? [today, shiftDay(today, DAYS)] : [shiftDay(today, -DAYS), shiftDay(today, -1)];
  return {
    name: `query.security.${name}`,
    ...askedQuery(host, {
      fields: [
        datesFrom(days[0]!, days[1]!),
        ...(isAhead ? [] : (['intraday'] as const)),
        ...(accounts === 'choice' ? (['related'] as const) : []),
        ...(accounts ? (['funds'] as const) : []),
        ...[choiceOf('market', '交易市场', marketsOf(exchanges)), isNew ? ('code' as const) : ('input_stock' as const)],
      ],
      rules: infoQueryRules({ isDated: true, isOfAccounts: Boolean(accounts) }, isAhead),
      question(values) {
        // The account conditions are taken out and put back only if the list knows accounts.
        // listParams goes by whether isRelatedPosition is there at all: left in for newStocks, it
        // would add projectids and unionacct to a question that has only days, market and code.
        const { isRelatedPosition, projectids, allAssetsLen, ...security } = conditionsOf(host, values);
        // Read again at the moment of asking, as the day may have changed since the list was
        // described.
        const now = host.businessDate();
        const { begin, end } = values.intraday ? { begin: now, end: now } : values.dates;
        const conditions = {
          ...{ begin_date: begin, end_date: end, ...security },
          ...(accounts && { isRelatedPosition, projectids, allAssetsLen }),
        };
        // The conditions are settled once per question; wholeList runs the query when its page is
        // asked for, and names no next page.
        return wholeList(() => queryList(host, funcid, conditions));
      },
    }),
    columns,
    ...(holders.length && {
      // Before anything is asked, asked is undefined and the security's columns stand alone. Lists
      // without holders get no columnsFor, as spreading a length of 0 adds nothing.
      columnsFor: (asked: Partial<QueryValues> | undefined) => (asked?.related ? columns : ofSecurity),
    }),
    values: { ...holderValues(host), [F.FN_MARKET]: (row) => captionText(Dict.MarketCn, row[F.FN_MARKET]) },
    cellClass: cellClassOf(columns),
    filters: [],
    sort: [],
    ...{ empty: `没有符合条件的${title}`, exportName: title },
  };
}
