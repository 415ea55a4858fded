/*
 * Splits the firm's answer about option notices into one table a kind, and describes the list that
 * shows each. noticeTypes ties the two together: its index picks the rows out of the answer, its
 * columns go into the list. noticeTables gives the rows keys, and optionNotices turns codes into
 * words and looks up securities through the host. Apart from these, isSilenced decides by user and
 * day whether notices are wanted.
 */
import {
  accountOrders,
  accountValues,
  Dict,
  PBDicts as F,
  getFundStkTypeStr,
  type ListDescription,
  type ListSource,
  type RowHost,
  type Told,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';

// What counters tell those who trade options each day: one table a kind of notice.

type Column = ListDescription['columns'][number];

export interface NoticeType {
  /**
   * Names the kind throughout: in the map of tables, in the keys of rows, and in the names of list
   * and export. It has to be unique, or one table would replace another.
   */
  readonly field: string;
  readonly label: string;
  /** Which table of the answer has its rows. */
  readonly dataIndex: number;
  /**
   * Without the account, which optionNotices puts in front for every kind.
   */
  readonly columns: readonly Column[];
}

const column = (kind: Column['dataType'], titles: Readonly<Record<string, string>>): Column[] =>
  Object.entries(titles).map(([title, label]) => ({ title, label, dataType: kind, width: 120 }));
const text = (titles: Readonly<Record<string, string>>) => column('string', titles);
const amount = (titles: Readonly<Record<string, string>>) => column('number', titles);
/**
 * Shared by the kinds that concern a security. Name, type and market aren't read straight from the
 * row: optionNotices works them out from market and code.
 */
const security = text({ stock_code: '证券代码', stkname: '证券名称', stock_type: '证券类别', market: '市场' });

/**
 * The indexes follow the order of the tables in the answer, not the order here, so kinds may be
 * moved but their indexes must stay.
 */
export const noticeTypes: readonly NoticeType[] = [
  {
    ...{ field: 'settle', label: '交收通知', dataIndex: 0 },
    columns: [
      ...text({ money_type: '币种' }),
      ...amount({ clear_amount: '清算金额', settle_amount: '交收金额' }),
      ...column('time', { curr_time: '时间' }),
    ],
  },
  {
    ...{ field: 'exercise', label: '行权通知', dataIndex: 1 },
    columns: [
      ...security,
      ...text({ option_type: '认购认沽', opthold_type: '持仓方向' }),
      ...column('money', { exercise_price: '行权价' }),
      ...amount({ exercise_amount: '行权数量' }),
    ],
  },
  {
    ...{ field: 'covered', label: '备兑不足通知', dataIndex: 2 },
    columns: [
      ...security,
      ...amount({
        ...{ covered_preshort_amount: '预计不足数量', short_amount: '不足数量' },
        ...{ covered_lock_amount: '已锁定数量', covered_short_amount: '备兑不足数量' },
      }),
    ],
  },
  {
    ...{ field: 'debt', label: '欠资通知', dataIndex: 3 },
    columns: [...text({ debt_type: '类型' }), ...column('money', { opt_cash_amount: '金额' })],
  },
  {
    ...{ field: 'quota', label: '额度通知', dataIndex: 4 },
    columns: [
      ...text({ optquota_type: '类型', optquota_status: '状态' }),
      ...column('money', { pur_apply_quota: '申请额度', pur_audit_quota: '审批额度' }),
    ],
  },
];

export type NoticeTables = ReadonlyMap<string, readonly TradeRow[]>;

/** Nothing when no kind has any. */
export function noticeTables({ data, more }: Pick<Told, 'data' | 'more'>): NoticeTables | undefined {
  // The first table comes apart from the others; joined, index 0 is data and index 3 is more[2].
  const tables = [data, ...more];
  // Tables that came but are all empty count as no notice. If one has rows, the map holds every
  // kind, with an empty table for those without.
  if (!tables.some((rows) => rows.length)) return undefined;
  return new Map(
    noticeTypes.map(({ field, dataIndex }) => [
      field,
      (tables[dataIndex] ?? []).map((row, index) => ({ ...row, [F.FN_KID]: `${field}_${index}` })),
    ]),
  );
}

/**
 * Fields whose codes are replaced by words, whichever kind of notice they appear in.
 */
const captions: Readonly<Record<string, object>> = {
  ...{ optquota_status: Dict.optquota_status_cn, debt_type: Dict.debt_type_cn, optquota_type: Dict.optquota_type_cn },
  money_type: Dict.money_type,
  ...{ option_type: Dict.stockOptionDirection, opthold_type: Dict.stockOptionHoldDirection },
};

export interface OptionNoticesHost extends RowHost {
  readonly source: ListSource;
  /**
   * Undefined where the security isn't known; name and type must do without it then.
   */
  stock(market: string, stkcode: string): TradeRow | undefined;
}

/**
 * Rows name their market in one of two fields. The second is read when the first is null or
 * absent, not when it is an empty text.
 */
const marketOf = (row: TradeRow) => textOf(row['market'] ?? row['exchange_type']);

export function optionNotices(
  { field, columns }: NoticeType,
  host: OptionNoticesHost,
): ListDescription<SearchFilterKey> {
  const stockOf = (row: TradeRow) => host.stock(marketOf(row), textOf(row['stock_code']));
  // A code without a caption is shown as it came, so a new one stays visible. An unknown market,
  // below, is left empty instead.
  const named = Object.entries(captions).map(([name, texts]) => [
    name,
    (row: TradeRow) => (texts as Readonly<Record<string, string>>)[textOf(row[name])] ?? textOf(row[name]),
  ]);
  return {
    ...{ name: `noticeInfo_${field}`, source: host.source },
    columns: [{ title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', minWidth: 190 }, ...columns],
    values: {
      ...accountValues(host),
      ...Object.fromEntries(named),
      market: (row) => (Dict.outMarketToCn as Readonly<Record<string, string>>)[marketOf(row)] ?? '',
      stkname: (row) => textOf(stockOf(row)?.['stkname']),
      // Works from market and code as well as from the security's type, which may be missing.
      stock_type: (row) =>
        getFundStkTypeStr(textOf(stockOf(row)?.['stktype']), marketOf(row), textOf(row['stock_code'])),
    },
    orders: accountOrders(host),
    cellClass: (title) => (title === 'stkname' ? 'yellow text-left' : 'text-left'),
    filters: [],
    sort: { sortKey: F.FN_PROJECTID, asc: false },
    empty: '没有通知',
    exportName: `期权通知_${field}`,
  };
}

/** Whether the user wants no more notices on a day. Each says so for himself. */
export function isSilenced(days: unknown, userId: unknown, today: string): boolean {
  // With 20270101 saved, notices are silent on that day and come back on 20270102 without anything
  // being cleared. Object() turns null or undefined settings into an empty object, so a user who
  // never saved a day can be looked up too.
  return textOf(Object(days)[textOf(userId)]) === today;
}
