/*
 * Describes a list of accounts grouped by product, with progress, traded amount and task amount
 * for purchases, sales and both together. The field names are built from one table of tasks, so a
 * new task there reaches columns, sums and progress alike. An account shows the progress and ratio
 * it was told, while a product has its progress worked out from the summed amounts.
 */
import {
  calcProgressBarValue,
  type columnsOf,
  div,
  isRecord,
  type ListDescription,
  type ListSource,
  mul,
  numberOf,
  round,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';

// How far today's purchases and sales have come, by product and account.

type GridColumn = ReturnType<typeof columnsOf>[number];

const ACCOUNT = 'accountname';
const RATIO = 'bsAssetRatio_s';
const tasks = [
  ['buy', '买入'],
  ['sell', '卖出'],
  ['bs', '合计'],
] as const;
const money = { dataType: 'money', sortable: false, minWidth: 104 } as const;

const columns: GridColumn[] = [
  { title: ACCOUNT, label: '产品/账户', group: true, minWidth: 200, sortable: false },
  ...tasks.flatMap(([task, label]): GridColumn[] => [
    { title: `${task}TaskProgress`, label: `${label}进度`, isProgress: true, minWidth: 120, sortable: false },
    { title: `${task}Matchamt`, label: `${label}成交金额`, ...money },
    { title: `${task}Taskamt`, label: `${label}任务金额`, ...money },
  ]),
  { title: RATIO, label: '多空比例', minWidth: 96, sortable: false },
];
/**
 * Two names for each task, such as buyMatchamt and buyTaskamt. These are the fields that get
 * summed.
 */
const amounts = tasks.flatMap(([task]) => [`${task}Matchamt`, `${task}Taskamt`]);

export const MONITORED = '业务范围包括所有股票、债券、基金的竞价买卖交易指令，不包括大宗、固收、回购等交易指令';

/**
 * A value that is missing or no number counts as 0, so the cell never reads NaN%.
 */
const percent = (value: unknown) => `${round(mul(numberOf(value) || 0, 100), 2)}%`;

export function accountMonitor(source: ListSource): ListDescription<SearchFilterKey> {
  const progress = tasks.map(([task]) => `${task}TaskProgress`);
  return {
    ...{ name: 'AccountMonitor', source, columns, filters: ['stFunds'] },
    values: {
      [ACCOUNT]: (row) => `${textOf(row['fundname'])}/${textOf(row['projectname'])}`,
      [RATIO]: (row) => percent(row['bsAssetRatio']),
      ...Object.fromEntries(progress.map((field) => [field, (row: TradeRow) => calcProgressBarValue(row[field])])),
    },
    cellClass: (field) => (amounts.includes(field) || field === RATIO ? 'data' : 'text-left'),
    sort: { sortKey: 'fundid', asc: true },
    // Accounts belong together by fundid, so two products of the same name stay apart.
    group: (row) => ({ group: true, id: textOf(row['fundid']) }),
    sums: Object.fromEntries(amounts.map((field) => [field, (row: TradeRow) => row[field]])),
    // The default keeps a group without rows from failing on its first account.
    groupValues: ([first = {}], sums) => ({
      [ACCOUNT]: first['fundname'],
      // ratios of accounts don't add up: the firm tells that of their product
      [RATIO]: isRecord(first['fundData']) ? percent(first['fundData']['bsAssetRatio']) : '',
      ...Object.fromEntries(amounts.map((field) => [field, sums[field]])),
      ...Object.fromEntries(tasks.map(([task]) => [`${task}TaskProgress`, partOf(sums, task)])),
    }),
    empty: '今天还没有竞价买卖任务',
    exportName: '账户交易监控',
  };
}

function partOf(sums: Readonly<Record<string, number>>, task: string): number {
  // A product without a task amount has a progress of 0, which also avoids dividing by zero.
  // Otherwise 50 of 200 is 0.25, shown as 25.
  const whole = sums[`${task}Taskamt`] ?? 0;
  return calcProgressBarValue(whole ? div(sums[`${task}Matchamt`] ?? 0, whole) : 0);
}
