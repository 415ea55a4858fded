/*
 * Describes the list of files that were read: its columns, the cells worked out from a row, their
 * colours, and the first order, latest start on top. The caller brings the rows, the actions and
 * what opening a row does. One function gives the share that is done for both showing and sorting,
 * so the two agree.
 */
import {
  PBDicts as F,
  FoProgressStatus,
  FoProgressStatusToCn,
  type ListAction,
  type ListDescription,
  type ListSource,
  numberOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import type { FileDesk } from './file-desks';
import { kindOfName } from './order-kinds';

const { notExec, complete, fail, cancel, process } = FoProgressStatus;
/**
 * Keyed by the status code, not by its caption; cellClass has to find the code first.
 */
const colours: Readonly<Record<string, string>> = {
  ...{ [notExec]: 'white', [complete]: 'green', [fail]: 'red', [cancel]: 'red', [process]: 'yellow' },
};
const captions: Readonly<Record<string, string>> = FoProgressStatusToCn;

// the reasons have to fit a small screen, too
const number = { dataType: 'number', width: 66, sortable: true } as const;
const columns: ListDescription['columns'] = [
  {
    ...{ title: F.FN_EX_FO_FILE_START, label: '读取时间', width: 160, brief: true, sortable: true },
    sortMapping: F.FN_EX_FO_FILE_STARTFORMAT,
  },
  { title: F.FN_EX_FO_FILE_NAME, label: '文件名', width: 150, brief: true, sortable: true },
  { title: F.FN_EX_FO_FILE_TYPE, label: '操作类别', width: 66, brief: true, sortable: true },
  { title: F.FN_EX_FO_FILE_PROGRESS, label: '完成比例', width: 92, isProgress: true, sortable: true },
  { title: F.FN_EX_FO_FILE_PROGRESSSTATUS, label: '处理状态', width: 66, sortable: true },
  { title: F.FN_EX_FO_FILE_SUM, label: '总数量', ...number },
  { title: F.FN_EX_FO_FILE_SUCCESSNUM, label: '成功数量', ...number },
  { title: F.FN_EX_FO_FILE_FAILNUM, label: '失败数量', ...number },
  { title: F.FN_EX_FO_FILE_EFFECTIVE, label: '有效数量', ...number },
  { title: F.FN_EX_FO_FILE_INVALID, label: '无效数量', ...number },
  { title: F.FN_EX_FO_FILE_PERFORM, label: '执行时间', width: 160, sortable: true },
  { title: F.FN_EX_FO_FILE_REMARK, label: '备注', minWidth: 210, sortable: true },
];

const doneOf = (row: TradeRow) => {
  const sum = numberOf(row[F.FN_EX_FO_FILE_SUM]);
  // Only successes count, so a finished file with failures stays below 100. Rounding down keeps
  // 199 of 200 at 99 instead of 100, and a file without rows shows 0 instead of a division by
  // zero.
  return sum ? Math.floor((100 * numberOf(row[F.FN_EX_FO_FILE_SUCCESSNUM])) / sum) : 0;
};

/** Files with orders, from the moment in which they were read. */
export function FileReadStatusGrid(
  name: string,
  { caption }: FileDesk,
  source: ListSource,
  actions: readonly ListAction[],
  open: (row: TradeRow) => void,
): ListDescription<SearchFilterKey> {
  return {
    ...{ name, source, columns, actions, open },
    values: {
      // Worked out from the file's name; a name of no known kind leaves the cell empty.
      [F.FN_EX_FO_FILE_TYPE]: (row) => kindOfName(textOf(row[F.FN_EX_FO_FILE_NAME]))?.caption ?? '',
      [F.FN_EX_FO_FILE_PROGRESS]: doneOf,
      [F.FN_EX_FO_FILE_PROGRESSSTATUS]: (row) => captions[textOf(row[F.FN_EX_FO_FILE_PROGRESSSTATUS])] ?? '',
    },
    orders: { [F.FN_EX_FO_FILE_PROGRESS]: doneOf },
    cellClass(field, row) {
      if (field !== F.FN_EX_FO_FILE_PROGRESSSTATUS) return 'white text-left';
      // The cell is compared with captions, so this goes back from the caption to its code: that
      // of fail leads to red. A text that is no caption finds no code and ends up white.
      const state = Object.keys(captions).find((code) => captions[code] === row[field]) ?? '';
      return `${colours[state] ?? 'white'} text-left`;
    },
    filters: ['foProgressStatus'],
    sort: { sortKey: F.FN_EX_FO_FILE_START, asc: false },
    empty: '今天还没有读取文件',
    exportName: caption,
  };
}
