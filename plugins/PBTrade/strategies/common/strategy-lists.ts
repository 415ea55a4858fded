/*
 * Describes the tables of the strategy pages and loads the rows of the file tables. Choosing an
 * owner makes FileRecords ask the platform, turn the answer into rows and tell its listeners; its
 * live records fit fileList and fileLogList. The instance list and the instance log get their
 * records from the caller. A list's values replace what a cell shows, while the row keeps the raw
 * fields from which colours are picked.
 */
import {
  type Ask,
  codesFilter,
  Emitter,
  type FilterOption,
  formatFileSize,
  type ListAction,
  type ListDescription,
  type LiveRecords,
  liveSource,
  numberOf,
  PB_LBM,
  strategyInstanceStatus,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { beginOf, endOf } from './instances';
import { AnswerOrder, momentOf } from './platform';

// The lists of the strategy pages: files, what became of them, instances and what these say.

/** What the firm calls a code. */
export type NameOf = (dictionary: string, code: string) => string;
/**
 * Falls back to the raw code when the dictionary gives no name, so an unknown code stays visible
 * instead of leaving the cell blank.
 */
const named = (nameOf: NameOf, dictionary: string, field: string) => (row: TradeRow) =>
  nameOf(dictionary, textOf(row[field])) || textOf(row[field]);

/** The files of a strategy, or of an instance, and the log of them. */
export class FileRecords {
  private owner = 0;
  private rows: readonly TradeRow[] = [];
  private note = '';
  private readonly order = new AnswerOrder();
  private readonly changed = new Emitter<void>();

  /**
   * `question` turns the owner into a function number and parameters on each load; a row for which
   * `rowOf` answers undefined is left out.
   */
  constructor(
    private readonly ask: Ask,
    private readonly question: (owner: number) => readonly [funcid: number, params: object],
    private readonly rowOf: (row: TradeRow) => TradeRow | undefined,
  ) {}

  /**
   * New rows and a new note are both announced through onNote, whose listener gets true each time;
   * onChange never calls its listener.
   */
  readonly records: LiveRecords = {
    all: () => this.rows,
    onChange: () => ({ dispose() {} }),
    note: () => this.note,
    onNote: (listener) => this.changed.event(() => listener(true)),
  };

  /**
   * Another owner empties the rows at once, so the former one's files don't stand under it while
   * the answer is awaited. The same owner again keeps its rows on screen during the reload.
   */
  choose(owner: number): void {
    if (owner !== this.owner) {
      this.rows = [];
      this.note = owner > 0 ? '查询中...' : '';
      this.order.begin();
    }
    // Must be set before load, which reads it at once. Listeners are told before the question goes
    // out, so they see the waiting note.
    this.owner = owner;
    this.changed.fire();
    void this.load();
  }

  async load(): Promise<void> {
    const { owner } = this;
    if (owner <= 0) return;
    const isNews = this.order.next();
    const { errcode, errmsg, data } = await this.ask(...this.question(owner));
    // Loads can overlap. An answer that is no longer news has to be dropped before note or rows
    // are touched, or a slow one could overwrite a newer.
    if (!isNews()) return;
    // A failure keeps the rows of the last good answer and the note says that they may be old; a
    // success clears the note.
    this.note = errcode ? `查询失败，可能不是最新：${errmsg}` : '';
    if (!errcode) this.rows = data.flatMap((row): TradeRow[] => [this.rowOf(row) ?? []].flat());
    this.changed.fire();
  }
}

const updatedate = ({ update_date, update_time }: TradeRow) => momentOf(update_date, update_time);
const DELETED = 'd';

/**
 * A deleted file gives undefined, which load leaves out. The kid joins name and MD5, so other
 * content under the same name makes another row.
 */
const fileRow = (row: TradeRow): TradeRow | undefined =>
  textOf(row['file_status']) === DELETED
    ? undefined
    : { ...row, kid: `${textOf(row['file_name'])}_${textOf(row['file_md5'])}`, updatedate: updatedate(row) };

export const strategyFiles = (ask: Ask) =>
  new FileRecords(
    ask,
    (strategy_sno) => [PB_LBM.CMBL_KELVOSTRATEGYFILEQUERY, { strategy_sno, file_name: '' }],
    fileRow,
  );
export const instanceFiles = (ask: Ask) =>
  new FileRecords(
    ask,
    (instance_sno) => [PB_LBM.STRATEGY_INSTANCE_FILE_QUERY, { instance_sno, file_name: '' }],
    fileRow,
  );
/**
 * Keeps every row of the answer, unlike the file queries. fileLogList sorts by this kid,
 * descending, so the order of its parts matters.
 */
export const strategyFileLog = (ask: Ask) =>
  new FileRecords(
    ask,
    (strategy_sno) => [
      PB_LBM.CMBL_KELVOSTRATEGYFILELOGQUERY,
      { current_page: 1, page_size: -1, strategy_sno, file_name: '' },
    ],
    (row) => ({ ...row, kid: `${textOf(row['busidate'])}${textOf(row['logsno'])}`, updatedate: updatedate(row) }),
  );

const sizeOf = (row: TradeRow) => formatFileSize(numberOf(row['file_size']));
const sortable = true;
const fileColumns: ListDescription['columns'] = [
  { title: 'file_name', label: '文件名称', width: 260, sortable },
  { title: 'file_size', label: '大小', width: 100, sortable },
  { title: 'updatedate', label: '更新时间', width: 150, sortable },
  { title: 'file_md5', label: 'MD5', width: 260 },
];
/**
 * Spread first in each list, so that later properties win: fileLogList brings its own cellClass,
 * instanceLogList its own filters.
 */
const plain = { accepts: () => true, filters: [], cellClass: () => 'white text-left' } as const;

export const fileList = (
  name: string,
  records: LiveRecords,
  actions: readonly ListAction[] = [],
): ListDescription<never> => ({
  ...{ ...plain, name, source: liveSource(records), columns: fileColumns, actions },
  values: { file_size: sizeOf },
  ...{ sort: { sortKey: 'file_name', asc: true }, empty: '没有文件' },
});

/** These weren't on the user's machine. */
const elsewhere = ['2', '3'];
const outcomes: Readonly<Record<string, string>> = { 1: 'yellow text-left', 2: 'green text-left', 3: 'red text-left' };

export const fileLogList = (records: LiveRecords, nameOf: NameOf): ListDescription<never> => ({
  ...{ ...plain, name: 'strategyFileLog', source: liveSource(records) },
  columns: [
    { title: 'updatedate', label: '时间', width: 150, sortable },
    { title: 'op_type', label: '操作类型', width: 90, sortable },
    { title: 'op_status', label: '操作状态', width: 90, sortable },
    { title: 'file_name', label: '文件名称', width: 220, sortable },
    { title: 'file_size', label: '大小', width: 90, sortable },
    { title: 'file_local_dir', label: '本地文件夹', width: 240 },
    { title: 'remark', label: '说明', width: 260 },
  ],
  values: {
    op_type: named(nameOf, 'strategy_file_oper_type', 'op_type'),
    op_status: named(nameOf, 'strategy_file_oper_status', 'op_status'),
    file_size: sizeOf,
    file_local_dir: (row) => (elsewhere.includes(textOf(row['op_type'])) ? '-' : textOf(row['file_local_dir'])),
  },
  // Another field gives false and an unlisted status undefined; both end at the white default.
  cellClass: (field, row) => (field === 'op_status' && outcomes[textOf(row['op_status'])]) || 'white text-left',
  ...{ sort: { sortKey: 'kid', asc: false }, empty: '没有文件操作', exportName: '策略文件日志' },
});

export interface InstanceListHost {
  readonly records: LiveRecords;
  readonly actions: readonly ListAction[];
  readonly nameOf: NameOf;
  /** What changes it. */
  edit(row: TradeRow): object;
}

const brief = true;
const looks: Readonly<Record<string, string>> = {
  ...{ [strategyInstanceStatus.running]: 'green', [strategyInstanceStatus.pause]: 'yellow' },
  ...{ [strategyInstanceStatus.fail]: 'red', [strategyInstanceStatus.abort]: 'red' },
};

/**
 * Columns ending in `_sort` show formatted text, and sortMapping names the raw field behind it;
 * compared as text, '10%' would come before '9%'.
 */
export const instanceList = ({ records, actions, nameOf, edit }: InstanceListHost): ListDescription<never> => ({
  ...{ ...plain, name: 'strategyInstances', source: liveSource(records), actions },
  columns: [
    { title: 'operation', label: '修改', width: 50, sortable: false, brief, isDrawn: true },
    { title: 'strategy_name', label: '策略名称', width: 110, brief, sortable },
    { title: 'instance_name', label: '实例名称', width: 130, brief, sortable },
    { title: 'instance_sno', label: '实例编号', width: 80, sortable },
    { title: 'instance_status_value', label: '实例状态', width: 130, sortable },
    { title: 'begin_date_time', label: '开始时间', width: 140, sortable },
    { title: 'end_date_time', label: '结束时间', width: 140, sortable },
    { title: 'cpu_usage_percent_sort', label: 'CPU(占已分配)', width: 110, sortable, sortMapping: 'cpu_usage_percent' },
    { title: 'memory_usage_sort', label: '内存', width: 90, sortable, sortMapping: 'memory_usage' },
    { title: 'pid_amount', label: '线程数', width: 70, sortable },
    { title: 'space_usage_sort', label: '存储空间', width: 90, sortable, sortMapping: 'space_usage' },
    { title: 'config_file_times', label: '修改次数', width: 80, sortable },
    { title: 'instance_description', label: '备注', width: 140, sortable },
    { title: 'remark', label: '运行说明', width: 220, sortable },
  ],
  values: {
    // The step is added only while instance_status is 0 or no number: names A and B then give
    // 'A：B'. A non-zero status stands alone, as does one whose step has no name.
    instance_status_value(row) {
      const status = named(nameOf, 'strategy_instance_status', 'instance_status')(row);
      const step = numberOf(row['instance_status'])
        ? ''
        : nameOf('strategy_instance_oper_status', textOf(row['op_step']));
      return step ? `${status}：${step}` : status;
    },
    begin_date_time: beginOf,
    end_date_time: endOf,
    // NaN is falsy, so an unreadable figure shows as 0% rather than NaN%.
    cpu_usage_percent_sort: (row) => `${numberOf(row['cpu_usage_percent']) || 0}%`,
    memory_usage_sort: (row) => formatFileSize(numberOf(row['memory_usage']) || 0),
    // Counted in units 1024 times as large as memory_usage, which goes to the same formatter
    // unscaled: 3 becomes 3072 here.
    space_usage_sort: (row) => formatFileSize((numberOf(row['space_usage']) || 0) * 1024),
  },
  drawings: { operation: edit },
  cellClass: (field, row) =>
    `${(field === 'instance_status_value' && looks[textOf(row['instance_status'])]) || 'white'} text-left`,
  sort: [
    { sortKey: 'instance_status_value', asc: false },
    { sortKey: 'instance_sno', asc: false },
  ],
  ...{ empty: '没有策略实例', exportName: '策略实例' },
});

/** Of logs. Its options are the firm's levels. */
export const logFilters = (options: () => readonly FilterOption[]) => ({
  level: codesFilter({
    ...{ index: 'logLevelIndex', name: '日志等级', all: '全部日志等级', isShown: true, field: 'log_level', options },
  }),
});

/**
 * Sorting by log_time uses one number made of date and time: a log_date of 20 and a log_time of
 * 93000 give 20093000. This holds while log_time stays below 1,000,000; more would spill into the
 * date.
 */
export const instanceLogList = (name: string, records: LiveRecords, nameOf: NameOf): ListDescription<'level'> => ({
  ...{ ...plain, name, source: liveSource(records), filters: ['level'] },
  columns: [
    { title: 'strategy_name', label: '策略名称', width: 110, sortable },
    { title: 'instance_name', label: '实例名称', width: 130, sortable },
    { title: 'log_time', label: '日志时间', width: 150, sortable },
    { title: 'log_level', label: '日志等级', width: 90, sortable },
    { title: 'log_data', label: '日志内容', width: 520, sortable },
  ],
  values: {
    log_time: (row) => momentOf(row['log_date'], row['log_time']) || textOf(row['log_time']),
    log_level: named(nameOf, 'strategy_instance_log_level', 'log_level'),
  },
  orders: { log_time: (row) => numberOf(row['log_date']) * 1_000_000 + numberOf(row['log_time']) },
  ...{ sort: { sortKey: 'log_time', asc: false }, empty: '没有日志', exportName: '策略日志' },
});
