/*
 * Keeps strategies, their instances and their files in memory and plays the life of an instance on
 * a clock. A command enters through manage, is checked against the table of changes, is logged,
 * and then either alters the instance at once or, for a start, sets off a chain of timed steps.
 * Alterations of state go through change, which tells the user just the number of the instance, so
 * a listener has to ask again for the rest. A separate beat makes running instances report load
 * and log lines. File commands go through manageFiles, which expects the bytes to be in stored
 * before an upload is reported as done.
 */
import type { Clock } from '../../base/core/common/clock';
import { formatDate } from '../../base/core/common/date';
import { type Disposable, DisposableStore } from '../../base/core/common/lifecycle';
import { numberOf, type TradeRow, textOf } from '../../base/core/common/trade/row';

// Where users run strategies of their own: their files, the instances that run, and what these say.

export const strategyDictionaries = {
  strategy_instance_status: { 0: '启动中', 1: '运行中', 2: '已暂停', 3: '已停止', 4: '已删除', 5: '已中止', 6: '失败' },
  strategy_instance_run_model: { 1: '实盘', 2: '仿真' },
  strategy_instance_log_level: { 1: 'DEBUG', 2: 'INFO', 3: 'WARN', 4: 'ERROR' },
  strategy_instance_oper_type: { 1: '创建', 2: '启动', 3: '暂停', 4: '恢复', 5: '停止', 6: '删除', 7: '中止' },
  strategy_instance_oper_status: { 1: '分配运行节点', 2: '拷贝策略文件', 3: '启动策略容器', 4: '策略已运行' },
  strategy_file_oper_type: { 1: '上传', 2: '删除', 3: '下载', 4: '修改配置' },
  strategy_file_oper_status: { 1: '进行中', 2: '成功', 3: '失败' },
};

/**
 * The strategy whose instances break off while starting, after the third step; it is the third one
 * that the constructor seeds.
 */
const FAILS = 1003;
/**
 * Milliseconds that a starting step lasts. Four steps are waited out, so an instance runs 4 × 1200
 * = 4800 ms after its start command.
 */
const STEP = 1200;
/**
 * Milliseconds between two rounds of log lines from the running instances.
 */
const LINES = 2000;
/** A file that running strategies need. */
const NEEDED = 'settings.json';
/**
 * The numbers have to agree with strategy_instance_status above. Their order counts too: manage
 * takes all that is greater than paused for an end.
 */
const [starting, running, paused, stopped, deleted, aborted, failed] = [0, 1, 2, 3, 4, 5, 6];

/** What each command makes of an instance, and from which states. */
const changes: Readonly<Record<string, readonly [number, readonly number[]]>> = {
  2: [starting, [starting]],
  3: [paused, [running]],
  4: [running, [paused]],
  5: [stopped, [starting, running, paused]],
  6: [deleted, [stopped, aborted, failed]],
  7: [aborted, [starting]],
};

interface Strategy {
  readonly strategy_sno: number;
  readonly strategy_name: string;
  readonly orgid: string;
  /**
   * Counts the instances made of it, not the starts: create raises it, while a start command
   * leaves it alone.
   */
  run_times: number;
}

export interface StoredFile extends TradeRow {
  file_name: string;
  file_size: number;
  file_md5: string;
}

/**
 * Sends rows to one user under a topic; both instance changes and log lines leave through it.
 */
type Tell = (uid: number, topic: string, rows: TradeRow[]) => void;

export class StrategyPlatform implements Disposable {
  /**
   * Deleted instances stay in here with their state set, so their number can still be looked up
   * and is not given out again.
   */
  readonly instances = new Map<number, TradeRow & { uid: number }>();
  /** What has been uploaded, by its path. */
  readonly stored = new Map<string, Uint8Array>();
  private readonly strategies: Strategy[];
  /**
   * By owner, which is a key such as s1001 for the strategy 1001. The lists are replaced and not
   * altered, so one handed out earlier keeps its content.
   */
  private readonly files = new Map<string, StoredFile[]>();
  private readonly fileLog: TradeRow[] = [];
  private readonly operations: TradeRow[] = [];
  /**
   * Holds the beat and the waiting steps of starting instances, so that dispose ends them
   * together.
   */
  private readonly timers = new DisposableStore();
  /**
   * Raised before use, so the first instance gets 701.
   */
  private lastSno = 700;

  constructor(
    private readonly clock: Clock,
    private readonly tell: Tell,
    /** What a strategy orders as soon as it runs. */
    private readonly trade: (uid: number) => void,
  ) {
    const names = ['均值回归', '趋势跟踪', '故障演练'];
    // Gives 1001, 1002 and 1003 with 0, 4 and 8 earlier runs.
    this.strategies = names.map((strategy_name, index) => ({
      ...{ strategy_sno: 1001 + index, strategy_name, orgid: '1001', run_times: 4 * index },
    }));
    for (const { strategy_sno } of this.strategies) {
      for (const [name, text] of [
        ['main.py', 'print("strategy")\n'],
        [NEEDED, '{"fast": 5}\n'],
      ] as const) {
        const bytes = new TextEncoder().encode(text);
        this.stored.set(pathOf('1001', strategy_sno, name), bytes);
        // The size is that of the encoded bytes, which differs from the length of the text as soon
        // as it holds more than ASCII.
        this.keep(`s${strategy_sno}`, { file_name: name, file_size: bytes.length, file_md5: `seed-${name}` });
      }
    }
    this.timers.add(clock.every(LINES, () => this.say()));
  }

  dispose(): void {
    this.timers.dispose();
  }

  /**
   * A number of 0 means all strategies of the organisation, so a caller that wants exactly one
   * must not pass 0.
   */
  strategiesOf(orgid: string, sno = 0): Strategy[] {
    return this.strategies.filter((one) => one.orgid === orgid && (!sno || one.strategy_sno === sno));
  }

  /**
   * A strategy of 0 means any. Without an instance number deleted ones are left out, but asking
   * for one by its number finds it even when deleted.
   */
  instancesOf(uid: number, strategy: number, sno: number): TradeRow[] {
    return [...this.instances.values()]
      .filter((one) => one.uid === uid && (!strategy || one['strategy_sno'] === strategy))
      .filter((one) => (sno ? one['instance_sno'] === sno : one['instance_status'] !== deleted));
  }

  /** Why it isn't done, or the rows of the answer. */
  manage(uid: number, orgid: string, asked: TradeRow): string | TradeRow[] {
    const [cmd, sno] = [textOf(asked['cmd']), numberOf(asked['instance_sno'])];
    // The -1 matches no strategy. A missing number would otherwise become 0, which strategiesOf
    // takes for all, and the first strategy would be used unasked.
    const [strategy] = this.strategiesOf(orgid, numberOf(asked['strategy_sno']) || -1);
    if (cmd === '1') {
      if (!strategy) return '策略不存在';
      if (!textOf(asked['instance_name']).trim()) return '策略实例名称不能为空';
      return [{ instance_sno: this.create(uid, strategy, asked) }];
    }
    const instance = this.instances.get(sno);
    // An instance of somebody else gets the same answer as one that doesn't exist.
    if (!instance || instance.uid !== uid) return `策略实例不存在：${sno}`;
    const state = numberOf(instance['instance_status']);
    // An unknown command leaves both undefined and is refused below. The check has to compare with
    // undefined, as starting is 0 and would count as false.
    const [next, from] = changes[cmd] ?? [];
    if (next === undefined || !from) return `cmd有误：${cmd}`;
    const status = (strategyDictionaries.strategy_instance_status as Readonly<Record<number, string>>)[state];
    if (!from.includes(state)) return `实例${status}，不能执行该操作`;
    this.log(instance, cmd, '2');
    // A start doesn't set its final state here: step 1 begins and the timers do the rest. The
    // other commands take effect at once, and those that end an instance (3, 4 and 5 are above
    // paused) also get an end time and lose their load figures.
    if (cmd === '2') this.step(instance, 1);
    else this.change(instance, { instance_status: next, ...(next > paused && this.ended()) });
    return [];
  }

  filesOf(owner: string): readonly StoredFile[] {
    return this.files.get(owner) ?? [];
  }

  fileLogOf(owner: string): TradeRow[] {
    return this.fileLog.filter((row) => row['owner'] === owner);
  }

  operationsOf(sno: number): TradeRow[] {
    return this.operations.filter((row) => row['instance_sno'] === sno);
  }

  /** The files that it can't do this with, each with the reason. */
  manageFiles(owner: string, folder: string, asked: TradeRow, files: readonly TradeRow[]): TradeRow[] {
    const [cmd, op_status] = [textOf(asked['cmd']), textOf(asked['op_status'])];
    const faults: TradeRow[] = [];
    // Files are dealt with one by one: a fault in one doesn't hold back the others, and the failed
    // attempt is logged as well.
    for (const file of files) {
      const file_name = textOf(file['file_name']);
      // The folder is put right before the name, so it must bring its closing slash to match the
      // keys that pathOf makes.
      const isKnown = this.stored.has(folder + file_name);
      const own = { file_name, file_size: numberOf(file['file_size']), file_md5: textOf(file['file_md5']) };
      let errmsg = '';
      // Deleting takes the entry off the owner's list and leaves the bytes in stored. For the
      // other commands the list changes when success ('2') is reported; a report of '1' is merely
      // logged.
      if (cmd === '2') {
        if (file_name === NEEDED) errmsg = '文件正在使用，不能删除';
        else
          this.files.set(
            owner,
            this.filesOf(owner).filter((one) => one.file_name !== file_name),
          );
      } else if (op_status === '2') {
        if (isKnown) this.keep(owner, own);
        else errmsg = '文件服务没有该文件';
      }
      if (errmsg) faults.push({ file_name, errmsg });
      const { date: busidate, time: update_time } = this.now();
      this.fileLog.push({
        ...{
          owner,
          busidate,
          logsno: this.fileLog.length + 1,
          op_type: cmd,
          ...own,
          update_date: busidate,
          update_time,
        },
        ...{ op_status: errmsg ? '3' : op_status, file_local_dir: textOf(file['file_local_dir']) },
        remark: errmsg || textOf(file['remark']),
      });
    }
    return faults;
  }

  /**
   * The new instance is in the state starting but no step is under way; it stays so until command
   * 2 arrives.
   */
  private create(uid: number, strategy: Strategy, asked: TradeRow): number {
    const instance_sno = ++this.lastSno;
    strategy.run_times++;
    const { strategy_sno, strategy_name, orgid } = strategy;
    const { date: begin_date, time: begin_time } = this.now();
    const instance = {
      ...{ uid, instance_sno, strategy_sno, strategy_name, orgid, begin_date, begin_time, end_date: 0, end_time: 0 },
      ...{ instance_name: textOf(asked['instance_name']), instance_status: starting, op_step: '', remark: '' },
      ...{ instance_mode: numberOf(asked['instance_mode']), logger_level: numberOf(asked['logger_level']) },
      ...{ instance_description: textOf(asked['instance_description']), config_file_times: 0 },
      ...{ cpu_usage_percent: 0, memory_usage: 0, pid_amount: 0, space_usage: 0 },
    };
    this.instances.set(instance_sno, instance);
    this.log(instance, '1', '2');
    return instance_sno;
  }

  /**
   * Each call shows its step number, waits, and then calls itself for the next one, until step 4
   * has been waited out and the instance runs.
   */
  private step(instance: TradeRow & { uid: number }, step: number): void {
    if (instance['instance_status'] !== starting) return;
    this.change(instance, { op_step: String(step) });
    const next = this.clock.after(STEP, () => {
      // Checked again after the wait, since the user may have stopped or aborted the instance
      // meanwhile. Without this a stopped instance would come back as running.
      if (instance['instance_status'] !== starting) return;
      if (step === 3 && instance['strategy_sno'] === FAILS) {
        this.change(instance, { instance_status: failed, remark: '策略入口文件报错：缺少参数 fast', ...this.ended() });
        // Has to follow the change, because log reads the remark from the instance to give the
        // reason of the failure.
        this.log(instance, '2', '3');
      } else if (step < 4) this.step(instance, step + 1);
      else {
        // The state is set before the strategy orders, so its user hears that it runs before any
        // order of its own appears.
        this.change(instance, { instance_status: running, pid_amount: 3, space_usage: 2048 });
        this.trade(instance.uid);
      }
    });
    this.timers.add(next);
  }

  private ended(): TradeRow {
    const { date: end_date, time: end_time } = this.now();
    return { end_date, end_time, cpu_usage_percent: 0, memory_usage: 0, pid_amount: 0 };
  }

  /**
   * Writes into the very object that the map and the waiting steps hold. A copy put in its place
   * would leave those steps looking at an old state.
   */
  change(instance: TradeRow & { uid: number }, changed: TradeRow): void {
    Object.assign(instance, changed);
    this.tell(instance.uid, 'kelvo.instance.change.event', [{ instance_sno: instance['instance_sno'] }]);
  }

  /** What runs says something now and then. */
  private say(): void {
    for (const instance of this.instances.values()) {
      if (instance['instance_status'] !== running) continue;
      // For a whole beat the load lies between 5 and 21 percent and the memory between 50 and 58
      // MiB: a beat of 20 gives 5 + 3 = 8 percent and 50 + 2 = 52 MiB. These are assigned directly
      // and not through change, so no change event goes out with each round.
      const beat = this.clock.passed();
      Object.assign(instance, {
        cpu_usage_percent: 5 + (beat % 17),
        memory_usage: 52_428_800 + (beat % 9) * 1_048_576,
      });
      const { date, time } = this.now();
      const { instance_sno, instance_name, strategy_name } = instance;
      const log_level = beat % 5 ? '2' : '3';
      const log_data = log_level === '2' ? '信号计算完成，无需调仓' : '行情延迟超过1秒';
      const row = { instance_sno, instance_name, strategy_name, log_date: date, log_time: time, log_level, log_data };
      this.tell(instance.uid, 'kelvo.instance.log', [row]);
    }
  }

  /**
   * A status of '2' is success at level INFO; any other is a failure at level ERROR with the
   * remark as its reason.
   */
  private log(instance: TradeRow, type: string, status: string): void {
    const { date: log_date, time: log_time } = this.now();
    const { instance_sno, instance_name, strategy_name, remark } = instance;
    const name = (strategyDictionaries.strategy_instance_oper_type as Readonly<Record<string, string>>)[type];
    const log_data = status === '2' ? `${name}成功` : `${name}失败：${remark}`;
    const log_level = status === '2' ? '2' : '4';
    // The number comes from the length of the list, which holds as long as entries are never
    // removed. It runs across all instances, so those of one instance may have gaps.
    this.operations.push({
      ...{ logsno: this.operations.length + 1, instance_sno, instance_name, strategy_name },
      ...{ log_date, log_time, log_level, log_data },
    });
  }

  /**
   * Puts the file in place of one with the same name, moves it to the end of the list and stamps
   * it with the present time.
   */
  private keep(owner: string, file: StoredFile): void {
    const { date: update_date, time: update_time } = this.now();
    const others = this.filesOf(owner).filter((one) => one.file_name !== file.file_name);
    this.files.set(owner, [...others, { ...file, file_status: '1', update_date, update_time }]);
  }

  private now(): { date: number; time: number } {
    const now = new Date(this.clock.now());
    // As numbers both lose leading zeros: half past nine in the morning is 93000.
    return { date: Number(formatDate('yyyyMMdd', now)), time: Number(formatDate('hhmmss', now)) };
  }
}

/** Where the file service has the files of a strategy. */
export const pathOf = (orgid: string, sid: number, name: string): string =>
  `kelvo/resources/orgid_${orgid}/sid_${sid}/resource/${name}`;
/** Those of an instance alone. */
export const instancePathOf = (orgid: string, insid: number, name: string): string =>
  `kelvo/instances/orgid_${orgid}/insid_${insid}/${name}`;
