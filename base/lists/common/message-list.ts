/*
 * Describes a list of notices with its columns, cell texts, orders and colours, and gives the same
 * texts as pairs of label and value for a single notice. The classification runs in a chain: a
 * row's sub type gives the type, the type gives the level, and the level gives the colour. The
 * list and the single notice both take their texts from messageValues, so a change there shows in
 * both. The host supplies the rows, the actions and the account lookup.
 */
import { formatTimeOfDay } from '../../core/common/date';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { Dict } from '../../core/common/vocabulary/captions';
import {
  notice_level_Color,
  notice_sub_type_to_type,
  notice_type_level,
} from '../../core/common/vocabulary/codes/notices';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { ListAction, ListDescription, ListSource } from './list';
import { accountNameOf, accountOrders, type RowHost } from './row-host';

// The notices that the firm and the terminal send to the user.

type Table = Readonly<Record<string, unknown>>;
export const messageTypeOf = (row: TradeRow) =>
  textOf((notice_sub_type_to_type as Table)[textOf(row[F.FN_NOTICE_SUB_TYPE])]);
export const messageLevelOf = (row: TradeRow) => textOf((notice_type_level as Table)[messageTypeOf(row)]);
/**
 * A level without a colour of its own is shown in white, so the class name built from this is
 * never left without a colour.
 */
const colourOf = (row: TradeRow) => textOf((notice_level_Color as Table)[messageLevelOf(row)]) || 'white';

/**
 * The order matters beyond the wide list: the narrow one keeps the first column first and moves
 * the last one behind it, so the remark has to stay last here.
 */
const columns: ListDescription['columns'] = [
  { title: F.FN_NOTICE_DATE, label: '时间', dataType: 'time', width: 138, sortable: true },
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', width: 190 },
  { title: F.FN_NOTICE_TYPE_S, label: '消息类型', width: 92, sortable: true },
  { title: F.FN_NOTICE_LEVEL_S, label: '级别', width: 60, sortable: true },
  { title: F.FN_REMARK, label: '备注', minWidth: 300, sortMapping: F.FN_NOTICE_REMARK },
];

/** What is said stands where a narrow place shows it. */
const narrow = [...columns.slice(0, 1), ...columns.slice(-1), ...columns.slice(1, -1)];

/** What a message says, by column. */
export function messageValues(host: Pick<RowHost, 'account'>) {
  return {
    // not every message is about an account, nor every account the user's
    [F.FN_FUNDNAME_PROJECTNAME](row: TradeRow): string {
      const account = host.account(row[F.FN_PROJECTID]);
      return account ? accountNameOf(account) : '';
    },
    [F.FN_NOTICE_TYPE_S]: (row: TradeRow) =>
      (Dict.notice_type as Readonly<Record<string, string>>)[messageTypeOf(row)] ?? '',
    [F.FN_NOTICE_LEVEL_S]: (row: TradeRow) =>
      (Dict.notice_level as Readonly<Record<string, string>>)[messageLevelOf(row)] ?? '',
    // The column's title is not the field that holds the text, which is why the column names the
    // raw field as its sortMapping.
    [F.FN_REMARK]: (row: TradeRow) => textOf(row[F.FN_NOTICE_REMARK]),
  } satisfies ListDescription['values'];
}

export interface MessageHost extends RowHost {
  /** Where it is shown. Each place has its own choices and columns. */
  readonly place: string;
  readonly isNarrow?: boolean;
  readonly source: ListSource;
  readonly actions: readonly ListAction[];
}

export type MessageFilterKey = 'noticeType' | 'noticeLevel' | 'noticeRemark';

export function messageList(host: MessageHost): ListDescription<MessageFilterKey> {
  return {
    name: `msg.query.${host.place}`,
    ...{ source: host.source, values: messageValues(host), actions: host.actions },
    columns: host.isNarrow ? narrow : columns,
    orders: {
      ...accountOrders(host),
      // Types and levels are ordered by their codes as numbers, not by the captions that the cells
      // show.
      [F.FN_NOTICE_TYPE_S]: (row) => Number(messageTypeOf(row)),
      [F.FN_NOTICE_LEVEL_S]: (row) => Number(messageLevelOf(row)),
    },
    cellClass(field, row) {
      // The level keeps its own colour whether or not the message was read; the other cells turn
      // gray once it was.
      if (field === F.FN_NOTICE_LEVEL_S) return `${colourOf(row)} text-left`;
      return row[F.FN_EX_NOTICE_ISREAD] ? 'gray text-left' : 'white text-left';
    },
    filters: ['noticeType', 'noticeLevel', 'noticeRemark'],
    sort: { sortKey: F.FN_NOTICE_DATE, asc: false },
    empty: '没有消息',
    exportName: '消息',
  };
}

/** The lines of one message. */
export function messageLines(host: Pick<RowHost, 'account'>, row: TradeRow): readonly (readonly [string, string])[] {
  // The wider type lets a title without a function yield undefined. Today that is the date alone,
  // so a new column without an entry in messageValues would be formatted as a time of day here.
  const values: Readonly<Record<string, (row: TradeRow) => string>> = messageValues(host);
  return columns.map(({ title, label = '' }) => [label, values[title]?.(row) ?? formatTimeOfDay(textOf(row[title]))]);
}
