import {
  type Clock,
  type Disposable,
  numberOf,
  PB_LBM,
  strategyInstanceStatus,
  TIMED_OUT,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { type FileInfo, fileOwner, fileStep, instanceCommand, STARTING } from './platform';
import type { FilesHost, StrategyFileStore, UploadTarget } from './strategy-files';

// How an instance comes to run: the platform gives it a number, its files go there, and it starts step by step. What it is
// in the end the platform alone knows; this only says how far it was heard to be.

/** The platform takes up to two minutes to start an instance, and to change one. */
const LONGEST = 120_000;
const EVERY = 2000;

const RUN_TOO_LONG = '实例运行超时，请留意实例列表的实例状态';
const STOPPED = '已终止';
const EDIT_LEFT = '实例修改尚未完成，请在"实例文件"页签中留意配置文件修改结果';
const EDIT_TOO_LONG = '实例修改超时，请在"实例文件"页签中留意配置文件修改结果';

/** The values of the form. */
export interface InstanceForm {
  readonly orgid: string;
  readonly name: string;
  readonly remark: string;
  readonly mode: string;
  readonly frameLogger: string;
  readonly instance_sno: number;
}

export type RunState = 'files' | 'going' | 'done' | 'failed';

export interface InstanceRunOptions {
  readonly form: InstanceForm;
  readonly strategySno: number;
  readonly isEdit: boolean;
  readonly files: readonly FileInfo[];
}

export interface InstanceRunHost extends FilesHost {
  readonly clock: Pick<Clock, 'after' | 'every'>;
  /** Hears of instances that have changed, by their number. */
  onInstance(listener: (sno: number) => void): Disposable;
}

export class InstanceRun implements Disposable {
  state: RunState = 'files';
  /** What was heard: texts, and records of steps. */
  details: readonly (string | TradeRow)[] = [];
  instanceSno: number;
  /** Nobody knows what has become of it: it may run, or have changed. */
  isUnheard = false;
  private isStopped = false;
  private readonly timers: Disposable[] = [];

  constructor(
    private readonly host: InstanceRunHost,
    readonly store: StrategyFileStore,
    readonly options: InstanceRunOptions,
  ) {
    this.instanceSno = options.form.instance_sno;
    makeObservable(this, { state: observableRef, details: observableRef, isUnheard: observableRef });
  }

  get target(): UploadTarget {
    const { form, strategySno, isEdit } = this.options;
    return { fileType: fileOwner.instance, orgid: form.orgid, strategySno, instanceSno: this.instanceSno, isEdit };
  }

  async begin(): Promise<void> {
    this.store.begin(this.options.files);
    try {
      await (this.options.isEdit ? this.modify() : this.start());
    } catch (error) {
      this.doubt(`操作中断，请以实例列表为准：${(error as Error).message}`);
    }
  }

  /** The user doesn't want it any more. */
  async stop(): Promise<void> {
    this.isStopped = true;
    this.store.stopUpload();
    // its files are there, and the platform may take long
    if (this.options.isEdit && this.state === 'going') this.doubt(EDIT_LEFT);
    // what runs goes on without the files; and before it has a number nobody can be told to give it up
    if (!this.options.isEdit && this.instanceSno) await this.giveUp(STOPPED, this.state === 'going');
  }

  dispose(): void {
    for (const timer of this.timers.splice(0)) timer.dispose();
  }

  private async start(): Promise<void> {
    const { files } = this.options;
    const made = await this.manage(instanceCommand.create);
    if (made.errcode) {
      if (made.errcode === TIMED_OUT) return this.doubt('平台未应答，实例是否已创建请以实例列表为准');
      return this.end('failed', made.errmsg);
    }
    this.instanceSno = numberOf(made.data[0]?.['instance_sno']) || 0;
    if (!this.instanceSno) return this.doubt('平台没有给出实例编号，实例是否已创建请以实例列表为准');
    if (this.isStopped) return this.giveUp(STOPPED);
    if (files.length) {
      const fault = await this.store.confirm(files, this.target);
      if (fault) return this.giveUp(fault);
      if (this.isStopped) return;
      // without one of its files it would run as something else
      if (!(await this.store.fileUpload(this.target))) return this.giveUp('配置文件未全部上传，实例未启动');
    }
    if (this.isStopped) return;
    this.set('going');
    this.timers.push(
      this.host.onInstance((sno) => sno === this.instanceSno && void this.poll()),
      this.host.clock.after(LONGEST, () => this.state === 'going' && this.doubt(RUN_TOO_LONG)),
    );
    const { errcode, errmsg } = await this.manage(instanceCommand.run);
    // it may be starting all the same
    if (errcode && errcode !== TIMED_OUT) return this.giveUp(errmsg);
    if (this.state === 'going') this.timers.push(this.host.clock.every(EVERY, () => void this.poll()));
  }

  private async poll(): Promise<void> {
    if (this.state !== 'going') return;
    const asked = { strategy_sno: this.options.strategySno, instance_sno: this.instanceSno };
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.STRATEGY_INSTANCE_QUERY, asked);
    if (this.state !== 'going') return;
    // the next question may be answered
    if (errcode === TIMED_OUT) return;
    // that says nothing of the instance
    if (errcode) return this.doubt(`实例状态查询失败，请以实例列表为准：${errmsg}`);
    const [record] = data;
    if (!record) return;
    const status = numberOf(record['instance_status']);
    const isKnown = this.details.some((one) => typeof one !== 'string' && one['op_step'] === record['op_step']);
    if (!isKnown) this.tell(record);
    if (status === STARTING) return;
    const isRunning = textOf(record['instance_status']) === strategyInstanceStatus.running;
    this.end(isRunning ? 'done' : 'failed', textOf(record['remark']));
  }

  private async modify(): Promise<void> {
    const { files, form } = this.options;
    const refusal = await this.store.editConfirm(files, this.instanceSno, form.remark);
    if (refusal) return this.end('failed', refusal);
    const isThere = files.length ? await this.store.fileUpload(this.target) : !this.isStopped;
    this.set('going');
    const limit = this.host.clock.after(LONGEST, () => this.doubt(EDIT_TOO_LONG));
    this.timers.push(limit);
    const step = isThere ? fileStep.done : fileStep.failed;
    const told = await this.store.manageInstanceFiles(files, this.instanceSno, form.remark, step, 2 * LONGEST);
    limit.dispose();
    if (told.errcode === TIMED_OUT) return this.isUnheard ? undefined : this.doubt(EDIT_TOO_LONG);
    // what comes late is true all the same
    runInAction(() => Object.assign(this, { isUnheard: false, details: [] }));
    if (!told.errcode && isThere) return this.end('done');
    this.end('failed', told.errcode ? told.errmsg : files.length ? '' : STOPPED);
  }

  /** Whoever takes it for failed begins it once more, and it runs twice. */
  private doubt(reason: string): void {
    this.setUnheard(true);
    this.end('failed', reason);
  }

  private manage(cmd: string) {
    const { form, strategySno: strategy_sno } = this.options;
    return this.host.send(PB_LBM.STRATEGY_INSTANCE_MANAGE, {
      ...{ cmd, strategy_sno, instance_sno: this.instanceSno, instance_name: form.name, instance_mode: form.mode },
      ...{ logger_level: form.frameLogger, instance_description: form.remark },
    });
  }

  /** It has its number, and would wait for its start for ever. `mayRun`: it was told to start. */
  private async giveUp(reason: string, mayRun = false): Promise<void> {
    if (this.state === 'failed' || this.state === 'done') return;
    // until the platform has said that it doesn't
    this.setUnheard(mayRun);
    this.end('failed', reason);
    const { errcode, errmsg } = await this.manage(instanceCommand.error);
    if (errcode) this.tell(`实例未能中止：${errmsg}，请在实例列表中处理`);
    else this.setUnheard(false);
  }

  private end(state: RunState, reason = ''): void {
    if (reason) this.tell(reason);
    this.set(state);
    this.dispose();
  }

  private tell(detail: string | TradeRow): void {
    runInAction(() => {
      this.details = [...this.details, detail];
    });
  }

  private setUnheard(isUnheard: boolean): void {
    runInAction(() => {
      this.isUnheard = isUnheard;
    });
  }

  private set(state: RunState): void {
    runInAction(() => {
      this.state = state;
    });
  }
}
