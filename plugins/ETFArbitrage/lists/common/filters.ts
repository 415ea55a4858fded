import {
  codesFilter,
  Dict,
  PBDicts as F,
  type ListFilter,
  type MessageFilterKey,
  messageLevelOf,
  messageTypeOf,
  sharedFilters,
  type TradeRow,
  textFilter,
} from '@ob/trade';

const kinds = (index: string, name: string, all: string, names: object, of: (row: TradeRow) => string) =>
  codesFilter({
    ...{ index, name, all },
    options: () => Object.entries(names).map(([value, label]) => ({ value, label: String(label) })),
    of: (codes) => (row) => codes.has(of(row)),
  });

/** What messages can be searched by. */
export const messageFilters: Readonly<Record<MessageFilterKey, ListFilter>> = {
  noticeType: kinds('noticeTypes', '消息类别', '全部消息', Dict.notice_type, messageTypeOf),
  noticeLevel: kinds('noticeLevels', '消息级别', '全部状态', Dict.notice_level, messageLevelOf),
  noticeRemark: textFilter({
    ...{ field: 'noticeRemark', name: '消息备注', placeholder: '消息备注查找', isShown: true },
    of: (row) => [row[F.FN_NOTICE_REMARK]],
  }),
};

/** What holdings can be searched by. */
export const holdingFilters = (accounts: Parameters<typeof sharedFilters>[0]) => ({
  ...sharedFilters(accounts),
  schemeInputName: textFilter({
    ...{ field: 'schemeInputName', name: '组合', placeholder: '组合编号/名称查找' },
    of: (row) => [row[F.FN_SCHEMENAME] || '无组合', row[F.FN_SCHEMEID] || '0'],
  }),
});
