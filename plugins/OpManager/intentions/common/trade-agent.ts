/*
 * Describes the lists of trade requests and of the intentions below one request, with their
 * columns, cell texts, colours and filters, and decides which directions a security can be traded
 * in. agentList builds either list, depending on whether it is given a request, and its source
 * asks anew every five seconds. Raw rows pass through the functions under values to become what
 * the cells show. The form takes its directions from directionsOf, and the side filter groups the
 * same codes under the same labels. The business day, rights and decimals come from the host.
 */
import {
  accountValues,
  adviceStatus,
  checkFilter,
  columnTable,
  PBDicts as F,
  type FieldFilter,
  FilterCatalog,
  bsFlagConst as flag,
  formatQty,
  getBsflagColor,
  getBsflagName,
  getStkName,
  isBondStkType,
  isBuyBackStkType,
  type ListDescription,
  numberOf,
  oneFilter,
  PB_LBM,
  PB_TradeRight,
  pagedSource,
  Refreshing,
  type RowHost,
  type TradeRow,
  textFilter,
  textOf,
} from '@ob/trade';
import { momentText } from '../../common/record-rows';
import { type ScreenHost, wholeAnswer } from '../../common/screen-store';

// Trade requests, and the intentions below each: the same record, which says what is to be bought or sold for an account.

export const adviceType = { request: 1, intention: 2 } as const;
/**
 * The union 1 | 2, taken from the values above so that both can't drift apart.
 */
export type AdviceType = (typeof adviceType)[keyof typeof adviceType];

export interface AgentHost extends ScreenHost, RowHost {
  /**
   * Has to be digits only, in the form the rows use for their dates. With separators Number gives
   * NaN, and no row would count as overdue.
   */
  businessDate(): string;
  isCredit(projectid: unknown): boolean;
  /** Whether the user has the right on the account of a request or an intention. */
  hasRight(right: string, row: TradeRow): boolean;
  /**
   * Goes to toFixed, which throws for anything outside 0 to 100.
   */
  decimals(row: TradeRow): number;
}

/**
 * Requests and intentions have separate rights, so a user may be able to work on the intentions of
 * a request that he can't change.
 */
export const mayChangeRequest = (host: Pick<AgentHost, 'hasRight'>, row: TradeRow): boolean =>
  host.hasRight(PB_TradeRight.agent_order, row);
export const mayChangeIntentions = (host: Pick<AgentHost, 'hasRight'>, row: TradeRow): boolean =>
  host.hasRight(PB_TradeRight.intention_order, row);

/**
 * The label is what stays the same: buying has one code for bonds and another for shares, so the
 * form finds a chosen direction again by its label when the security or the account changes.
 */
export interface Direction {
  readonly value: string;
  readonly label: string;
}

/** Which way a security can go. On credit accounts a request for a bond is one for shares; its intentions say what it is. */
export function directionsOf(
  security: { stktype: string; stkcode: string } | undefined,
  isCredit: boolean,
  type: AdviceType,
): readonly Direction[] {
  // Without a security there is nothing to choose from, and the form shows its hint instead.
  if (!security) return [];
  // Comes before the question of credit, so these securities have just two directions on credit
  // accounts too.
  if (isBuyBackStkType(security.stktype)) {
    return [
      { value: flag.ZHG, label: '正回购' },
      { value: flag.NHG, label: '逆回购' },
    ];
  }
  // For a bond on a credit account, type 1 makes this false and buying gets ZQMR, while type 2
  // leaves it true and buying gets BONDB. On other accounts both types get BONDB.
  const isBond = isBondStkType(security.stktype, security.stkcode) && !(isCredit && type === adviceType.request);
  const plain = [
    { value: isBond ? flag.BONDB : flag.ZQMR, label: '买入' },
    { value: isBond ? flag.BONDS : flag.ZQMC, label: '卖出' },
  ];
  // A credit account has the plain two and four more, six in all.
  if (!isCredit) return plain;
  return [
    ...plain,
    { value: flag.RZMR, label: '融资买入' },
    { value: flag.RQMC, label: '融券卖出' },
    { value: flag.MQHQ, label: '买券还券' },
    { value: flag.MQHK, label: '卖券还款' },
  ];
}

export const isStopped = (row: TradeRow): boolean => textOf(row[F.FN_AGENT_STATUS]) === adviceStatus.stoped;
/** One without a deadline never is. */
export const isOverTime = (row: TradeRow, today: string): boolean =>
  numberOf(row[F.FN_DEADLINE]) > 0 && Number(today) > numberOf(row[F.FN_DEADLINE]);

/**
 * Stopped goes before overdue, so a stopped record whose deadline has passed reads 已停止. It is
 * undefined when neither holds, which lets callers fall back with ??.
 */
const stateOf = (row: TradeRow, today: string) =>
  isStopped(row) ? '已停止' : isOverTime(row, today) ? '已过期' : undefined;

/**
 * A date of 0 or none becomes an empty text, so that no 0 is shown as a day.
 */
const day = (field: string) => (row: TradeRow) => numberOf(row[field]) || '';

// The lists

const sortable = true;
const shared = {
  side: { title: F.FN_BSFLAG_S, label: '方向', width: 72 },
  code: { title: F.FN_STKCODE, label: '证券代码', sortable, width: 72 },
  name: { title: F.FN_STKNAME, label: '证券名称', width: 88 },
  rate: { title: F.FN_MATCHRATE, label: '完成比例', sortable, width: 100, isProgress: true },
  begin: { title: F.FN_BEGINDATE, label: '开始日期', dataType: 'date', sortable, width: 84 },
  end: { title: F.FN_DEADLINE, label: '截止日期', dataType: 'date', sortable, width: 84 },
  rest: { title: F.FN_DAYS_REST, label: '剩余天数', width: 68 },
  status: { title: F.FN_AGENT_STATUS, label: '状态', width: 60 },
  remark: { title: F.FN_REMARK, label: '备注', width: 120 },
} as const;
const OPERATION = 'operation';
const operation = { title: OPERATION, label: '操作', width: 160, isDrawn: true } as const;

const requestColumns = columnTable([
  { title: F.FN_ADVICENAME, label: '请求名称', width: 100 },
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', width: 160 },
  { title: F.FN_EX_FUNDACCT, label: '资产账户', width: 88 },
  ...[shared.code, shared.name, shared.side],
  { title: F.FN_ADVICEQTY, label: '请求数量', dataType: 'number', sortable, width: 84 },
  ...[shared.rate, shared.begin, shared.end, shared.rest, shared.status, operation, shared.remark],
]);

export const intentionColumns = columnTable([
  { title: F.FN_ADVICENAME, label: '意向名称', width: 120 },
  ...[shared.code, shared.name, shared.side],
  { title: F.FN_ADVICEPRICE, label: '意向价格', dataType: 'string', sortable, width: 90 },
  { title: F.FN_ADVICEQTY, label: '意向数量', dataType: 'number', sortable, width: 100 },
  { title: 'advicecount', label: '指令笔数', dataType: 'number', sortable, width: 80 },
  ...[shared.rate, shared.begin, shared.end, shared.rest, shared.status],
  { title: F.FN_UPDATETIME, label: '更新时间', sortable, width: 140 },
  ...[operation, shared.remark],
]);

/**
 * cellClass gives these fields the class data and others text-left. The days left are among them
 * although their cell may hold a word such as 已过期.
 */
const numbers = new Set<string>([F.FN_ADVICEQTY, F.FN_ADVICEPRICE, F.FN_DAYS_REST, 'advicecount']);

export interface AgentActions {
  /** The buttons of a row. */
  operations(row: TradeRow): object;
  open(row: TradeRow): void;
}

/** Orders go on: what stands there is asked for anew by itself. */
const EVERY = 5000;

/** Requests, or with one of them its intentions. */
export function agentList(host: AgentHost, actions: AgentActions, request?: TradeRow): ListDescription<AgentFilter> {
  const type = request ? adviceType.intention : adviceType.request;
  const columns = request ? intentionColumns : requestColumns;
  const refreshing = new Refreshing({ clock: host.clock, every: EVERY, isAutomatic: true });
  // The number of the request is fixed here, so the intentions of another request need a new list.
  const params = { advicetype: type, ...(request && { parentadvicesno: request[F.FN_ADVICESNO] }) };
  const question = () => wholeAnswer(host, PB_LBM.QUERY_AGENT_TRADE, params, F.FN_ADVICESNO);
  // The business day is read for each row and not once for the list, so a list that stays open
  // over a change of day shows the right state.
  const stateIn = (row: TradeRow) => stateOf(row, host.businessDate());
  return {
    name: request ? 'TradeIntention' : 'TradeRequest',
    source: refreshing.source(pagedSource({ question, clock: host.clock })),
    ...{ refreshing, columns, open: actions.open },
    values: {
      ...accountValues(host),
      [F.FN_STKNAME]: getStkName,
      [F.FN_BSFLAG_S]: (row) => getBsflagName(row, 'instr'),
      // A price of 0 means no limit and leaves the cell empty. Otherwise the decimals are those of
      // the security: 3.5 with three decimals reads 3.500.
      [F.FN_ADVICEPRICE]: (row) =>
        numberOf(row[F.FN_ADVICEPRICE]) ? numberOf(row[F.FN_ADVICEPRICE]).toFixed(host.decimals(row)) : '',
      [F.FN_ADVICEQTY]: (row) => numberOf(row[F.FN_ADVICEQTY]) || '',
      // Falls back to 0 and not to an empty text, because the column is drawn as progress.
      [F.FN_MATCHRATE]: (row) => numberOf(row[F.FN_MATCHRATE]) || 0,
      [F.FN_BEGINDATE]: day(F.FN_BEGINDATE),
      [F.FN_DEADLINE]: day(F.FN_DEADLINE),
      // The state goes first: a stopped or overdue record shows that word in place of a number. Of
      // the others, one with a deadline shows its days, even 0, and one without shows nothing.
      [F.FN_DAYS_REST]: (row) =>
        stateIn(row) ?? (numberOf(row[F.FN_DEADLINE]) ? formatQty(row[F.FN_DAYS_REST] ?? 0) : ''),
      [F.FN_AGENT_STATUS]: (row) => stateIn(row) ?? '正常',
      [F.FN_UPDATETIME]: (row) => momentText(row[F.FN_UPDATETIME]),
      // its buttons are about the record, not about the texts that stand for it
      [OPERATION]: (row) => row,
    },
    drawings: { [OPERATION]: (view) => actions.operations(view[OPERATION] as TradeRow) },
    cellClass(field, row) {
      if (field === F.FN_BSFLAG_S) return `${getBsflagColor(row, 'instr')} text-left`;
      if (field === F.FN_STKNAME) return 'yellow1 text-left';
      if (field === F.FN_AGENT_STATUS || field === F.FN_DAYS_REST) {
        // The word compared with is the one that the status gets under values, so both have to be
        // changed together. Status and days left turn red together.
        return `${row[F.FN_AGENT_STATUS] === '正常' ? 'white' : 'red'} ${numbers.has(field) ? 'data' : 'text-left'}`;
      }
      return numbers.has(field) ? 'white data' : 'white text-left';
    },
    filters: ['side', 'code', 'day', 'unfinished'],
    sort: { sortKey: request ? F.FN_UPDATETIME : F.FN_ADVICESNO, asc: false },
    empty: request ? '该请求下没有交易意向' : '没有交易请求',
  };
}

/** Rows whose period has the day. */
const dayOfPeriod: FieldFilter = {
  ...{ kind: 'date', field: 'agentDay', name: '日期', isShown: true },
  // No day, or one that isn't a number, gives undefined in place of a test, so the filter sets no
  // condition.
  test({ agentDay }) {
    const wanted = Number(agentDay);
    if (!wanted) return undefined;
    // Both ends belong to the period. A missing deadline counts as infinity, so such a record
    // matches each day from its beginning on.
    return (row) =>
      numberOf(row[F.FN_BEGINDATE]) <= wanted && (numberOf(row[F.FN_DEADLINE]) || Number.POSITIVE_INFINITY) >= wanted;
  },
};

/**
 * Buying and selling each cover the code for shares and that for bonds, so one choice finds both.
 * A code added to directionsOf is needed here too, or no single direction will find its rows.
 */
const directions: readonly (readonly [string, readonly string[]])[] = [
  ['买入', [flag.ZQMR, flag.BONDB]],
  ['卖出', [flag.ZQMC, flag.BONDS]],
  ['融资买入', [flag.RZMR]],
  ['融券卖出', [flag.RQMC]],
  ['买券还券', [flag.MQHQ]],
  ['卖券还款', [flag.MQHK]],
  ['正回购', [flag.ZHG]],
  ['逆回购', [flag.NHG]],
];

/**
 * The title only goes into the name of the side filter; the fields and tests are the same for both
 * lists.
 */
export const agentFilters = (title: string) => ({
  side: oneFilter({
    ...{ index: 'agentSideIndex', value: 'agentSide', name: `${title}方向`, isShown: true },
    // The first option carries no codes, while passes needs a list of them to look into.
    options: () => [{ label: '全部方向' }, ...directions.map(([label, value]) => ({ label, value }))],
    passes: (row, flags) => (flags as readonly string[]).includes(textOf(row[F.FN_BSFLAG])),
  }),
  code: textFilter({
    ...{ field: 'agentCode', name: '证券代码', placeholder: '证券代码查找', isShown: true },
    of: (row) => [row[F.FN_STKCODE]],
  }),
  day: dayOfPeriod,
  unfinished: checkFilter({
    ...{ field: 'agentUnfinished', name: '未完成', isShown: true },
    // Written as a negation so that a rate that is no number counts as unfinished: 99.5 and NaN
    // stay, 100 goes.
    passes: (row) => !(numberOf(row[F.FN_MATCHRATE]) >= 100),
  }),
});
/**
 * Taken from the keys, so a filter that agentList names has to exist here.
 */
export type AgentFilter = keyof ReturnType<typeof agentFilters>;

export const agentCatalog = (title: string) => new FilterCatalog<AgentFilter>(agentFilters(title));
