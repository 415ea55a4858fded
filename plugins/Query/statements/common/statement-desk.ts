import {
  agree_stat,
  concurrency,
  Emitter,
  PB_LBM,
  processLog,
  reasonOf,
  TIMED_OUT,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  type Application,
  applicationsOf,
  customersOf,
  isReady,
  type StatementAction,
  type StatementFile,
  type StatementKey,
  type StatementTask,
  tasksOf,
  withApplications,
  withFiles,
  withStates,
} from './statement-files';

// Knows which files were applied for, and applies for those that somebody wants.

export interface StatementDeskHost {
  /** The user's own, kept from one day to the next. */
  readonly kept: { get(): readonly StatementFile[]; set(files: readonly StatementFile[]): void };
  /** Throws what the system that has the statements says when it refuses. */
  askStatements(interface_id: number, body: TradeRow, isQuery?: boolean): Promise<unknown>;
  /** How the customer's agreement stands. Throws why nobody knows. */
  signatureOf(task: StatementTask): Promise<string>;
}

const AT_ONCE = 5;

const isUnderWay = ({ status }: StatementFile) => status === 'generating';

export class StatementDesk {
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;
  private asking: Promise<string> | undefined;
  /** Why the states of files weren't told when they were last asked for. */
  private fault = '';

  constructor(private readonly host: StatementDeskHost) {}

  get files(): readonly StatementFile[] {
    return this.host.kept.get();
  }

  /** How far those have come that are being made. Answers why that isn't known, or ''. */
  refresh(): Promise<string> {
    this.asking ??= this.askStates(this.files.filter(isUnderWay)).finally(() => {
      this.asking = undefined;
    });
    return this.asking;
  }

  /** What there is for these accounts, after the firm was asked for what isn't there and may be made. */
  async prepare(rows: readonly TradeRow[], action: StatementAction): Promise<StatementTask[]> {
    // also of those that were there once: the firm doesn't keep them for ever
    const wanted = new Set(rows.map(({ pty_id, assetDate }) => `${textOf(pty_id)} ${textOf(assetDate)}`));
    const fault = await this.askStates(this.files.filter((one) => wanted.has(`${one.pty_id} ${one.assetDate}`)));
    const tasks = tasksOf(rows, action, this.files).map((task) =>
      fault && task.fileStatus === 'generating' ? { ...task, fault: `生成状态查询失败：${fault}` } : task,
    );
    if (tasks.every(isReady)) return tasks;
    const signed = await this.withSignatures(tasks);
    const applied = await concurrency(
      applicationsOf(signed, this.files).map((key) => () => this.apply(key)),
      AT_ONCE,
    );
    return withApplications(signed, applied);
  }

  private async askStates(asked: readonly StatementFile[]): Promise<string> {
    if (!asked.length) return '';
    try {
      const told = await this.host.askStatements(PB_LBM.STATEMENT_ACCOUNT_ASSET_QUERY_FILE_STATUS, {
        applyIds: asked.map(({ applyId }) => applyId),
      });
      if (!Array.isArray(told)) throw new Error('应答内容无法识别');
      const files = withStates(this.files, asked, told as TradeRow[]);
      // most looks find nothing new
      if (JSON.stringify(files) !== JSON.stringify(this.files)) this.change(files);
      this.fault = '';
    } catch (error) {
      const fault = reasonOf(error);
      // it is asked again every few seconds
      if (fault !== this.fault) processLog.warn('[statements] the states of files are not known:', fault);
      this.fault = fault;
    }
    return this.fault;
  }

  /** Each customer is asked about once. */
  private async withSignatures(tasks: readonly StatementTask[]): Promise<StatementTask[]> {
    const customers = customersOf(tasks.filter((task) => !task.applyId));
    const asking = [...customers.values()].map((task) => async (): Promise<[string, Partial<StatementTask>]> => {
      try {
        return [task.pty_id, { signStatus: (await this.host.signatureOf(task)) || agree_stat.nosign }];
      } catch (error) {
        return [task.pty_id, { fault: `签署状态查询失败：${reasonOf(error)}` }];
      }
    });
    const told = new Map(await concurrency(asking, AT_ONCE));
    return tasks.map((task) => (task.applyId ? task : { ...task, ...told.get(task.pty_id) }));
  }

  /** Sent once: who doesn't hear of it applies again, or doesn't. */
  private async apply(key: StatementKey): Promise<Application> {
    try {
      const told = await this.host.askStatements(PB_LBM.STATEMENT_ACCOUNT_ASSET_CREATE_FILE, { ...key }, false);
      const applyId = textOf((Object(told) as TradeRow)['applyId']);
      if (!applyId) throw new Error('应答中没有申请编号', { cause: TIMED_OUT });
      this.change(withFiles(this.files, [{ ...key, applyId, status: 'generating' }]));
      return { ...key, applyId, fault: '' };
    } catch (error) {
      processLog.error('[statements] not applied for:', key.pty_id, key.fileType, key.assetDate, reasonOf(error));
      const isUnknown = error instanceof Error && error.cause === TIMED_OUT;
      const fault = isUnknown ? '申请生成后没有收到应答，可能已受理' : `申请生成失败：${reasonOf(error)}`;
      return { ...key, applyId: '', fault };
    }
  }

  private change(files: readonly StatementFile[]): void {
    this.host.kept.set(files);
    this.changed.fire();
  }
}
