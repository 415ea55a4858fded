import { agree_stat, type TradeRow, textOf } from '@ob/trade';

// Statements as files. The firm makes one when it is applied for, and only for customers who have signed that they know what
// such a statement is worth. So a file goes from nothing by way of "generating" to "generated" or "generate_fail", and one
// that failed counts as nothing again when somebody next wants it.

export type StatementAction = 'download' | 'export';
export type StatementFileType = 'pdf' | 'excel';

/** What a file is told from others by. */
export interface StatementKey {
  /** The customer. */
  readonly pty_id: string;
  readonly fileType: StatementFileType;
  /** The first and the last day: 20260601-20260630. */
  readonly assetDate: string;
}

export interface StatementFile extends StatementKey {
  readonly applyId: string;
  readonly status: 'generating' | 'generated' | 'generate_fail';
}

/** An account for which somebody wants a file. */
export interface StatementTask extends StatementKey {
  readonly row: TradeRow;
  /** By `agree_stat`. '' while nobody knows. */
  readonly signStatus: string;
  readonly fileStatus: '' | 'generating' | 'generated';
  /** '' where nothing was applied for. */
  readonly applyId: string;
  /** Why it isn't known, or wasn't done, what had to be known or done for the file. */
  readonly fault: string;
}

export const fileTypes = { download: 'pdf', export: 'excel' } as const satisfies Record<
  StatementAction,
  StatementFileType
>;
export const actionNames: Readonly<Record<StatementAction, string>> = { download: '下载', export: '导出' };

const states = { generating: '生成中', generated: '已生成', generate_fail: '生成失败' } as const;

const isSame = (one: StatementKey, other: StatementKey) =>
  one.pty_id === other.pty_id && one.fileType === other.fileType && one.assetDate === other.assetDate;

export const fileOf = (files: readonly StatementFile[], key: StatementKey): StatementFile | undefined =>
  files.findLast((file) => isSame(file, key));

/** What a list says of it. */
export const fileStateOf = (files: readonly StatementFile[], key: StatementKey): string => {
  const file = fileOf(files, key);
  return file ? states[file.status] : '未申请';
};

const keyOf = (row: TradeRow, fileType: StatementFileType): StatementKey => ({
  ...{ pty_id: textOf(row['pty_id']), assetDate: textOf(row['assetDate']), fileType },
});

export function tasksOf(
  rows: readonly TradeRow[],
  action: StatementAction,
  files: readonly StatementFile[],
): StatementTask[] {
  return rows.map((row) => {
    const key = keyOf(row, fileTypes[action]);
    const file = fileOf(files, key);
    const none = { fileStatus: '', applyId: '' } as const;
    const known = file && file.status !== 'generate_fail' && { fileStatus: file.status, applyId: file.applyId };
    return { ...key, row, signStatus: '', fault: '', ...(known || none) };
  });
}

export const isReady = ({ fileStatus }: StatementTask): boolean => fileStatus === 'generated';
const isSigned = ({ signStatus }: StatementTask) => signStatus === agree_stat.sign;
/** Nobody says so while it isn't known. */
export const isUnsigned = ({ signStatus }: StatementTask): boolean =>
  signStatus !== '' && signStatus !== agree_stat.sign;

/** One for each customer. Who signs is known by an account of the terminal's, and the firm keeps others for him besides. */
export function customersOf(tasks: readonly StatementTask[]): Map<string, StatementTask> {
  const known = tasks.filter(({ row }) => textOf(row['fundacct']));
  return new Map([...tasks, ...known].map((task) => [task.pty_id, task]));
}

/** Of customers who have signed: both files of each period, but for those that are there or on their way. */
export function applicationsOf(tasks: readonly StatementTask[], files: readonly StatementFile[]): StatementKey[] {
  const wanted: StatementKey[] = [];
  for (const { pty_id, assetDate } of tasks.filter((task) => !task.applyId && isSigned(task))) {
    for (const fileType of Object.values(fileTypes)) {
      const key = { pty_id, assetDate, fileType };
      const file = fileOf(files, key);
      if ((!file || file.status === 'generate_fail') && !wanted.some((one) => isSame(one, key))) wanted.push(key);
    }
  }
  return wanted;
}

/** What became of an application: its number, or why there is none. */
export interface Application extends StatementKey {
  readonly applyId: string;
  readonly fault: string;
}

export const withApplications = (tasks: readonly StatementTask[], applied: readonly Application[]): StatementTask[] =>
  tasks.map((task) => {
    const own = applied.find((one) => isSame(one, task));
    if (!own) return task;
    const { applyId, fault } = own;
    return applyId ? { ...task, applyId, fileStatus: 'generating' } : { ...task, fault };
  });

/** The newest of each file. Those of the same key that failed before are gone. */
export const withFiles = (files: readonly StatementFile[], more: readonly StatementFile[]): StatementFile[] => [
  ...files.filter((file) => !more.some((one) => isSame(one, file))),
  ...more,
];

/** After the firm was asked about some. One that it doesn't know any more counts as never applied for. */
export function withStates(
  files: readonly StatementFile[],
  asked: readonly StatementFile[],
  told: readonly TradeRow[],
): StatementFile[] {
  const numbers = new Set(asked.map(({ applyId }) => applyId));
  const found = new Map(told.map((row) => [textOf(row['applyId']), textOf(row['status'])]));
  return files.flatMap((file) => {
    if (!numbers.has(file.applyId)) return [file];
    const status = found.get(file.applyId);
    if (!status) return [];
    // whatever else became of it, it was applied for
    return [Object.hasOwn(states, status) ? { ...file, status: status as StatementFile['status'] } : file];
  });
}

/** Why there is no file yet. */
export function reasonOf(task: StatementTask): string {
  if (task.fault) return task.fault;
  if (task.fileStatus) return states[task.fileStatus];
  return task.signStatus === agree_stat.expired ? '风险揭示书已过期' : '未签署风险揭示书';
}

export interface StatementNotice {
  readonly lines: readonly string[];
  /** Those without a file, where they have to be named one by one. */
  readonly missing: readonly StatementTask[];
  readonly buttons: readonly ('sign' | 'goOn' | 'close')[];
}

/** What the user has to know before he gets his files, or nothing when all are there. */
export function checkStatementsGenerated(
  tasks: readonly StatementTask[],
  action: StatementAction,
): StatementNotice | undefined {
  const missing = tasks.filter((task) => !isReady(task));
  if (!missing.length) return undefined;
  const name = actionNames[action];
  const needed = `对账单需先生成，才能${name}。`;
  const unsigned = missing.filter((task) => !task.fileStatus && isUnsigned(task));
  const isNoneReady = missing.length === tasks.length;
  if (isNoneReady && unsigned.length === tasks.length) {
    const lines = [needed, '全部产品/账户未签署《T+1对账单风险揭示书》，需签署后才可生成对账单。'];
    return { lines, missing: [], buttons: ['sign'] };
  }
  const underWay = missing.filter(({ fileStatus }) => fileStatus);
  const faulty = missing.filter(({ fault }) => fault);
  if (underWay.length === tasks.length && !faulty.length) {
    const lines = [needed, `全部对账单尚未生成，不可${name}。已自动帮您申请生成。`];
    return { lines, missing: [], buttons: ['close'] };
  }
  const some = faulty.length ? '部分' : '';
  const lines = [
    needed,
    `以下对账单尚未生成，不可${name}；`,
    ...(unsigned.length ? ['未签署风险揭示书账户的对账单，需签署后才可申请生成。'] : []),
    ...(underWay.length ? [`${some}已签署风险揭示书账户的对账单已自动帮您申请生成。`] : []),
    ...(faulty.length ? [`${faulty.length}个账户的对账单未能申请或查询，原因见下表，请稍后重试。`] : []),
  ];
  const buttons = [...(unsigned.length ? ['sign' as const] : []), ...(isNoneReady ? [] : ['goOn' as const])];
  return { lines, missing, buttons: buttons.length ? buttons : ['close'] };
}
