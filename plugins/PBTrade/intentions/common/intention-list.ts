/*
 * Describes the list of intentions: its columns, the values shown in them, their order, colours
 * and filters. A row passes through accepts first; then each cell takes its text from values and
 * its class from cellClass, while sorting goes by orders where the shown text would sort wrongly.
 * Whether an intention is overdue is worked out from the host's current day at each call, and that
 * one answer decides deadline, status and their colour together.
 */
import {
  accountOrders,
  accountValues,
  adviceStatus,
  captionText,
  codeOrders,
  Dict,
  PBDicts as F,
  formatQty,
  getBsflagColor,
  getBsflagName,
  getStkName,
  type ListDescription,
  numberOf,
  type RowHost,
  sortableColumnsOf,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';

// The inbox: what managers want done, and how far it has come.

export const STATUS = adviceStatus;
export const statusTexts: Readonly<Record<string, string>> = {
  [STATUS.normal]: '正常',
  [STATUS.revoked]: '已撤销',
  [STATUS.stoped]: '已终止',
  [STATUS.expired]: '已过期',
};

/** When the user last looked at an intention, by its number: the time of the change that he saw. */
export type ReadMarks = Readonly<Record<string, { readonly modifytime?: unknown } | undefined>>;

/**
 * No mark means new. Otherwise the times are compared: seen at 20260105093000 and changed at
 * 20260105101500 gives "change", equal times give an empty text. A time that isn't a number counts
 * as 0.
 */
export function markOf(row: TradeRow, read: ReadMarks): '' | 'new' | 'change' {
  const seen = read[textOf(row[F.FN_ADVICESNO])];
  if (!seen) return 'new';
  return (numberOf(seen.modifytime) || 0) < (numberOf(row[F.FN_MODIFYTIME]) || 0) ? 'change' : '';
}

/** Its last change, or when it was told first: as YYYYMMDDhhmmss. */
const toldAt = (row: TradeRow) => numberOf(row[F.FN_MODIFYTIME]) || numberOf(row['directtime']) || 0;

/**
 * A deadline that is 0 or no number counts as none, because a comparison with NaN is false.
 */
const hasDeadline = (row: TradeRow) => numberOf(row[F.FN_DEADLINE]) > 0;

/** The days that are left were counted when it was told: on a terminal that stays on overnight they are too many. */
export function isOverdue(row: TradeRow, today: string): boolean {
  // Both are dates as numbers: a deadline of 20260105 is past on 20260106, but not yet on the day
  // itself.
  const isPast = hasDeadline(row) && numberOf(row[F.FN_DEADLINE]) < Number(today);
  // Negative days left are enough even without a deadline. The rate is tested as not at least 100,
  // not as below 100, so that a rate that is no number counts as unfinished.
  return (isPast || numberOf(row[F.FN_DAYS_REST]) < 0) && !(numberOf(row[F.FN_MATCHRATE]) >= 100);
}

/**
 * Holds for 1 day left, for 0 and for less. A finished intention or one without a deadline is
 * never urgent.
 */
const isUrgent = (row: TradeRow) =>
  hasDeadline(row) && numberOf(row[F.FN_DAYS_REST]) < 2 && !(numberOf(row[F.FN_MATCHRATE]) >= 100);

/**
 * What the list needs from its surroundings. The day is a function and not a value, so that a list
 * that stays open past midnight judges by the new day.
 */
export interface IntentionHost extends RowHost {
  readonly source: ListDescription['source'];
  /** yyyyMMdd */
  today(): string;
  /** How many decimals the price of a row has. */
  decimals(row: TradeRow): number;
  /** Takes an intention into the form. */
  readonly open: NonNullable<ListDescription['open']>;
  readonly drawings?: ListDescription['drawings'];
}

const ACCOUNT_STATUS = 'fundacctstatus';
const NOT_ACTIVE = '1';

const hidden = { hide: true } as const;
const columnsFor = (decimals: IntentionHost['decimals']) =>
  sortableColumnsOf(
    [],
    [
      { title: F.FN_UPDATETIME, label: '更新时间', dataType: 'time', width: 104 },
      { title: F.FN_ADVICENAME, label: '意向名称', width: 88 },
      { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', width: 168 },
      { title: F.FN_STKCODE, label: '证券代码', width: 72 },
      { title: F.FN_STKNAME, label: '证券名称', width: 92 },
      { title: F.FN_BSFLAG_S, label: '方向', width: 76 },
      { title: F.FN_FINISH_PERCENT, label: '已执行/意向数量', width: 128 },
      { title: F.FN_MATCHRATE, label: '完成比例', width: 104, isProgress: true },
      { title: F.FN_ADVICEPRICE, label: '限定价格', dataType: 'price', dataTypeParam: decimals, width: 80 },
      { title: F.FN_DAYS_REST, label: '剩余天数', width: 72 },
      { title: F.FN_DEADLINE, label: '截止日期', width: 80 },
      { title: F.FN_AGENT_STATUS, label: '状态', width: 64 },
      { title: F.FN_MODIFYOPERNAME, label: '更新人', width: 72 },
      { title: F.FN_ADVICEQTY_REST, label: '未执行数量', dataType: 'number', ...hidden },
      { title: F.FN_MATCHAVGPRICE, label: '成交均价', dataType: 'price', dataTypeParam: decimals, ...hidden },
      { title: F.FN_MATCHAMT, label: '成交金额', dataType: 'money', dataTypeParam: 2, ...hidden },
      { title: F.FN_HS_CLEARAMT, label: '清算金额', dataType: 'money', dataTypeParam: 4, ...hidden },
      { title: F.FN_EX_FUNDACCT, label: '资金账户', ...hidden },
      { title: F.FN_INSTRTYPE, label: '指令类型', ...hidden },
      { title: ACCOUNT_STATUS, label: '账户状态', ...hidden },
      { title: F.FN_MM_STATUS, label: '免密状态', ...hidden },
      { title: F.FN_ADVICESNO, label: '意向编号', ...hidden },
    ],
  );

export function intentionList(host: IntentionHost): ListDescription<SearchFilterKey> {
  // An account that isn't found is read as an empty row, so the look-ups below need no check of
  // their own.
  const of = (row: TradeRow) => (host.account(row[F.FN_PROJECTID]) ?? {}) as TradeRow;
  const isOver = (row: TradeRow) => isOverdue(row, host.today());
  return {
    name: 'intention-gird',
    source: host.source,
    // Revoked intentions never reach the list. Expired and stopped ones stay in it.
    accepts: (row) => textOf(row[F.FN_AGENT_STATUS]) !== STATUS.revoked,
    columns: columnsFor(host.decimals),
    values: {
      ...accountValues(host),
      // Cuts off the date: 20260105093015 becomes 93015, shown as a time. Sorting uses the whole
      // number instead, or yesterday's evening would come after this morning.
      [F.FN_UPDATETIME]: (row) => toldAt(row) % 1_000_000,
      [F.FN_STKNAME]: getStkName,
      [F.FN_BSFLAG_S]: (row) => getBsflagName(row, 'instr'),
      // A price of 0 is no limit and is left blank.
      [F.FN_ADVICEPRICE]: (row) => numberOf(row[F.FN_ADVICEPRICE]) || '',
      [F.FN_FINISH_PERCENT]: (row) => `${formatQty(executed(row))}/${formatQty(row[F.FN_ADVICEQTY] || 0)}`,
      [F.FN_DAYS_REST]: (row) => (hasDeadline(row) ? row[F.FN_DAYS_REST] : ''),
      // Three cases in this order: overdue shows the word for expired in place of the date, a
      // deadline that still runs shows the date, and no deadline shows nothing.
      [F.FN_DEADLINE]: (row) =>
        isOver(row) ? statusTexts[STATUS.expired] : hasDeadline(row) ? textOf(row[F.FN_DEADLINE]) : '',
      // Being overdue outweighs the status that the row carries. A status without a text leaves
      // the cell blank.
      [F.FN_AGENT_STATUS]: (row) => statusTexts[isOver(row) ? STATUS.expired : textOf(row[F.FN_AGENT_STATUS])] ?? '',
      // An operator number of 0 or none means that nobody has changed it yet, so the one who first
      // gave it is shown.
      [F.FN_MODIFYOPERNAME]: (row) =>
        textOf(row[numberOf(row[F.FN_MODIFYOPERID]) ? F.FN_MODIFYOPERNAME : F.FN_DIRECTOPERNAME]),
      [F.FN_INSTRTYPE]: (row) => captionText(Dict.instr_sub_type_const_cn, row[F.FN_INSTRTYPE]),
      [ACCOUNT_STATUS]: (row) => (textOf(of(row)[ACCOUNT_STATUS]) === NOT_ACTIVE ? '未激活' : '已激活'),
      // Only accounts with the flag 1 have a status of their own here. For them 0 is normal, and
      // anything else shows as frozen.
      [F.FN_MM_STATUS](row) {
        const { mm_flag, mm_status } = of(row);
        if (textOf(mm_flag) !== '1') return '非免密账号';
        return textOf(mm_status) === '0' ? '正常' : '冻结';
      },
    },
    orders: {
      ...accountOrders(host),
      ...codeOrders(F.FN_STKCODE),
      [F.FN_UPDATETIME]: toldAt,
      [F.FN_FINISH_PERCENT]: executed,
    },
    ...(host.drawings && { drawings: host.drawings }),
    // The first match decides, so fields with their own colour are handled before the general
    // split into figures and text.
    cellClass(field, row) {
      if (field === F.FN_BSFLAG_S) return `${getBsflagColor(row, 'instr')} text-left`;
      if (field === F.FN_DAYS_REST) return `${isUrgent(row) ? 'red' : 'white'} data`;
      if (field === F.FN_DEADLINE || field === F.FN_AGENT_STATUS) return `${isOver(row) ? 'red' : 'white'} text-left`;
      return numbers.has(field) ? 'white data' : 'white text-left';
    },
    filters: ['unfinishedIntention', 'intentionSide', 'intentionFunds', 'stock'],
    sort: { sortKey: F.FN_UPDATETIME, asc: false },
    open: host.open,
    empty: '没有交易意向',
  };
}

/**
 * Stands below its use, which works because cellClass reads it only when cells are drawn, after
 * the module has been evaluated.
 */
const numbers = new Set<string>([
  ...[F.FN_ADVICEPRICE, F.FN_FINISH_PERCENT, F.FN_ADVICEQTY_REST, F.FN_MATCHAVGPRICE, F.FN_MATCHAMT, F.FN_HS_CLEARAMT],
]);

/**
 * Worked out from what is left: 1000 wanted and 400 open give 600. It serves as the sort key too,
 * so that column sorts by the amount done and not by its text.
 */
function executed(row: TradeRow): number {
  return sub(numberOf(row[F.FN_ADVICEQTY]) || 0, numberOf(row[F.FN_ADVICEQTY_REST]) || 0);
}
