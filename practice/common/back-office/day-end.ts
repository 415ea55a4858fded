import type { TradeRow } from '../../../base/core/common/trade/row';
import {
  FINISH_FLAG,
  PERCENT_CODE,
  STEP_SCREEN,
  SYSTEM_INIT,
  SYSTEM_STATE,
  TRADE_DATABASE,
  WORK_STATE,
} from '../../../base/core/common/vocabulary/codes';
import { marketType } from '../../../base/core/common/vocabulary/codes/markets';
import type { BusinessDay } from '../business-day';
import type { Exchange } from '../exchange/exchange';
import type { Faults } from '../faults';
import { momentAt } from '../moment';
import { archiveTables } from './archive-tables';

// The firm's day ends step by step: an administrator begins each one, and the firm tells how far it is. What was begun goes on
// whoever listens, and how it stands is asked here. The last step begins the next trading day.

/** Part of an answer that is sent when so much is done. */
export interface WorkPart {
  readonly sets: readonly (readonly TradeRow[])[];
  readonly late: number;
  readonly afterwards: () => void;
}
/** Or why it doesn't begin. */
type Begun = readonly WorkPart[] | string;

export interface DayEndHost {
  readonly clock: BusinessDay;
  readonly exchange: Exchange;
  readonly faults: Faults;
  /** The next trading day begins, or everybody has to load what was recovered. */
  endDay(): void;
  beginAnew(): void;
}

export interface Worker {
  readonly uid: number;
  readonly name: string;
}

/** How it stands with a piece of work. */
export interface Standing {
  status: string;
  /** Only of what is running or has failed. */
  state?: string;
  percent?: number;
  remark?: string;
}

/** What it says of the books when it is done. */
type Say = (exchange: Exchange) => readonly string[];
interface SubStep {
  readonly name: string;
  readonly say: Say;
}
interface Step {
  readonly stepno: number;
  readonly stepname: string;
  readonly screen: string;
  readonly detail: string;
  readonly subs: readonly SubStep[];
  readonly isRepeatable?: boolean;
  readonly isLast?: boolean;
}

const { sh, sz } = marketType;
const count = (rows: Iterable<TradeRow>, fits: (row: TradeRow) => boolean = () => true) =>
  [...rows].filter(fits).length;
const matchesOf =
  (name: string, market: string): Say =>
  ({ matches }) => [`${name}接口文件已接收`, `成交${count(matches.values(), (row) => row['market'] === market)}笔`];
const says =
  (...lines: readonly string[]): Say =>
  () =>
    lines;
const ofAccounts =
  (text: string): Say =>
  ({ accounts }) => [`${accounts.size}个资产单元`, text];

const backup: readonly SubStep[] = [{ name: '交易库备份', say: says() }];
const beside: readonly SubStep[] = [...backup, { name: '交易库恢复', say: says() }];
const steps: readonly Step[] = [
  { stepno: 10, stepname: '清算前备份', screen: STEP_SCREEN.backup, detail: '交易库', subs: backup },
  {
    ...{ stepno: 20, stepname: '清算数据接收', screen: STEP_SCREEN.subSteps, detail: '6 个数据源', isRepeatable: true },
    subs: [
      { name: '上交所成交数据', say: matchesOf('上交所', sh) },
      { name: '深交所成交数据', say: matchesOf('深交所', sz) },
      { name: '北交所成交数据', say: matchesOf('北交所', marketType.NT) },
      { name: '期货公司结算单', say: says('结算单已接收', '结算价已更新') },
      { name: '银行资金流水', say: says('流水已接收', '与柜台一致') },
      { name: '基金公司确认数据', say: says('确认数据已接收') },
    ],
  },
  {
    ...{ stepno: 30, stepname: '交易清算', screen: STEP_SCREEN.subSteps, detail: '12 个子步骤' },
    subs: [
      {
        name: '成交数据核对',
        say: ({ orders, matches }) => [`委托${orders.size}笔`, `成交${matches.size}笔，与交易所一致`],
      },
      { name: '资金流水汇总', say: ofAccounts('资金流水已汇总') },
      { name: '证券持仓交收', say: ofAccounts('持仓已交收') },
      { name: '交易费用计提', say: says('沪市费用已计提', '深市费用已计提') },
      { name: '新股中签入账', say: says('中签数据已核对', '中签股份已入账') },
      { name: '权益分派入账', say: says('权益数据已核对', '分派已入账') },
      { name: '协议回购到期结算', say: says('到期合约已结算') },
      { name: '期货保证金结算', say: says('保证金已结算') },
      {
        name: '融资融券利息计提',
        say: ({ credit }) => [`负债合约${credit.contracts.size}笔`, '利息已计提'],
      },
      { name: '资金余额核对', say: ofAccounts('资金余额一致') },
      { name: '持仓核对', say: ofAccounts('持仓一致') },
      { name: '清算结果确认', say: says('清算结果已确认') },
    ],
  },
  {
    ...{ stepno: 40, stepname: '产品估值', screen: STEP_SCREEN.subSteps, detail: '3 个子步骤', isRepeatable: true },
    subs: [
      { name: '收盘行情核对', say: says('收盘行情已核对') },
      { name: '产品净值计算', say: ofAccounts('净值已计算') },
      { name: '净值复核', say: says('净值已复核') },
    ],
  },
  { stepno: 50, stepname: '清算后备份', screen: STEP_SCREEN.backup, detail: '交易库', subs: backup },
  {
    ...{ stepno: 60, stepname: '数据归档', screen: STEP_SCREEN.archive, detail: `${archiveTables.length} 张表` },
    subs: archiveTables.map(({ tablename }) => ({ name: tablename, say: says('数据已复制', '当日数据已清理') })),
  },
  {
    ...{ stepno: 70, stepname: '系统初始化', screen: STEP_SCREEN.subSteps, detail: '', isLast: true },
    subs: [
      { name: '交易日历核对', say: says('交易日历已核对') },
      { name: '切换交易日', say: says('开始切换交易日', '切换完成，请重新登录') },
    ],
  },
];

/** Each sub-step has a function of its own. */
const FIRST_FUNCTION = 108_400;
const functions = steps
  .filter(({ screen }) => screen === STEP_SCREEN.subSteps)
  .flatMap(({ stepno, subs }) => subs.map((_, index) => ({ stepno, childkey: index + 1 })))
  .map((of, index) => ({ ...of, funcid: FIRST_FUNCTION + index }));
export const subStepFunctions: readonly number[] = functions.map(({ funcid }) => funcid);
const functionOf = (stepno: number, childkey: number) =>
  functions.find((one) => one.stepno === stepno && one.childkey === childkey)?.funcid ?? 0;

interface Backup extends TradeRow {
  backupid: number;
  bringBack(): void;
}

/** So long the last answer has before nobody is logged in any more. */
const FAREWELL = 1000;
const asText = (day: number) => String(day).replace(/(\d{4})(\d\d)(\d\d)/, '$1-$2-$3');

export class FirmDayEnd {
  /** Milliseconds between two answers of one piece of work. */
  pace = 300;
  private standings = new Map<string, Standing>();
  private times = new Map<number, { begintime?: number; endtime?: number }>();
  private begun: (Worker & { time: number }) | undefined;
  private readonly kept: Backup[] = [];
  /** Work of a day that is over changes nothing any more. */
  private turn = 0;
  private readonly underWay = new Set<() => void>();
  systemState = '';

  constructor(private readonly host: DayEndHost) {}

  beginDay(): void {
    this.turn++;
    this.underWay.clear();
    this.standings = new Map();
    this.times = new Map();
    this.begun = undefined;
    this.systemState = '';
  }

  get batchno(): number {
    return this.host.clock.today * 100 + 1;
  }

  /** The run, and its steps. */
  rows(): [TradeRow[], TradeRow[]] {
    const { clock } = this.host;
    const { uid = 0, name = '', time = 0 } = this.begun ?? {};
    const run = { businessdate: clock.today, nextdate: clock.next, batchno: this.batchno, userid: uid, username: name };
    return [[{ ...run, begintime: time }], steps.map((step) => this.stepRow(step))];
  }

  private stepRow(step: Step): TradeRow {
    const { stepno, stepname, screen, isLast } = step;
    const all = this.standingsOf(step);
    const detail = isLast ? `下一交易日 ${asText(this.host.clock.next)}` : step.detail;
    const done = all.filter(({ status }) => status === FINISH_FLAG.done).length;
    const isRunning = all.some(({ state }) => state === WORK_STATE.running);
    return {
      ...{ stepno, stepname, screen, detail, batchno: this.batchno, dealtype: '0' },
      deliverytype: isLast ? SYSTEM_INIT : '1',
      statusActive: `${this.isDone(step) ? 2 : 0}${this.canBegin(step) ? 1 : 0}`,
      ...{ donecount: done, subcount: all.length, state: isRunning ? WORK_STATE.running : WORK_STATE.waiting },
      ...{ begintime: 0, endtime: 0, ...this.times.get(stepno) },
    };
  }

  /** Of step 0: backups and recoveries at any time. */
  subRows(stepno: number): TradeRow[] {
    const subs = stepno ? (steps.find((one) => one.stepno === stepno)?.subs ?? []) : beside;
    return subs.map(({ name: childname }, index) => ({
      ...{ childkey: index + 1, childname, lbmid: functionOf(stepno, index + 1) },
      ...this.standing(stepno, index + 1),
    }));
  }

  archiveRows(): TradeRow[] {
    const { exchange, clock } = this.host;
    const counts: Readonly<Record<string, number>> = {
      ...{ instr: exchange.instrs.size, order: exchange.orders.size, match: exchange.matches.size },
      account: exchange.accounts.size,
    };
    return archiveTables.map(({ table, of, ...named }, index) => {
      const { status: clsstatus, ...standing } = this.standing(60, index + 1);
      return {
        ...{ sno: index + 1, trdtableid: `trd_${table}`, histableid: `his_${table}`, ...named, clsstatus, ...standing },
        ...{ lastrowcnt: of ? counts[of] : 0, lastdate: clsstatus === FINISH_FLAG.done ? clock.today : 0 },
      };
    });
  }

  /** By the function that runs it. */
  runSubStep(funcid: number, batchno: number, nextdate: number, user: Worker): Begun {
    const { stepno, childkey } = functions.find((one) => one.funcid === funcid)!;
    const step = steps.find((one) => one.stepno === stepno)!;
    if (step.isLast && nextdate !== this.host.clock.next) return `下一交易日应为${this.host.clock.next}`;
    return this.run(step, childkey, { batchno, user, funcid });
  }

  archive(sno: number, batchno: number, user: Worker, funcid: number): Begun {
    const step = steps.find(({ screen }) => screen === STEP_SCREEN.archive)!;
    if (!step.subs[sno - 1]) return `归档表不存在：${sno}`;
    return this.run(step, sno, { batchno, user, funcid });
  }

  private run(
    step: Step,
    childkey: number,
    { batchno, user, funcid }: { batchno: number; user: Worker; funcid: number },
  ): Begun {
    const { stepno, subs, screen, isLast } = step;
    if (batchno !== this.batchno) return `批次号${batchno}不是当前批次${this.batchno}`;
    if (!this.canBegin(step)) return this.isDone(step) ? `${step.stepname}已完成，不能重复执行` : '请先完成前面的步骤';
    const isArchive = screen === STEP_SCREEN.archive;
    if (!step.isRepeatable && this.standing(stepno, childkey).status === FINISH_FLAG.done)
      return isArchive ? '该表已归档，不能重复执行' : '该子步骤已完成，不能重复执行';
    const before = subs.findIndex((_, at) => this.standing(stepno, at + 1).status !== FINISH_FLAG.done);
    if (!isArchive && before >= 0 && before < childkey - 1) return `请先完成子步骤${before + 1} ${subs[before]!.name}`;
    if (this.isBusy(isArchive ? { stepno, childkey } : undefined)) return '有步骤正在执行，请等待其完成';
    this.note(stepno, user);
    const lines = subs[childkey - 1]!.say(this.host.exchange);
    return this.work(funcid, lines, this.standing(stepno, childkey), () => {
      if (this.isDone(step)) this.times.get(stepno)!.endtime = this.time;
      if (isLast && this.isDone(step)) this.host.clock.after(FAREWELL, () => this.host.endDay());
    });
  }

  /** Who deals with a step now. */
  deal(stepno: number, user: Worker): string {
    const step = steps.find((one) => one.stepno === stepno);
    if (!step) return `步骤不存在：${stepno}`;
    if (!this.canBegin(step)) return this.isDone(step) ? `${step.stepname}已完成，不能重复执行` : '请先完成前面的步骤';
    this.note(stepno, user);
    return '';
  }

  setSystemState(state: string): string {
    if (state !== SYSTEM_STATE.closing && state !== SYSTEM_STATE.closed) return `系统状态有误：${state}`;
    this.systemState = state;
    this.host.exchange.close();
    return '';
  }

  /** What a terminal notes of a backup. Of what is running or done, the firm knows better. */
  setSubStatus(stepno: number, childkey: number, status: string): string {
    const step = steps.find((one) => one.stepno === stepno);
    if (step?.screen !== STEP_SCREEN.backup || childkey !== 1) return `子步骤不存在：${stepno}-${childkey}`;
    const standing = this.standing(stepno, childkey);
    const isKnown = standing.state === WORK_STATE.running || standing.status === FINISH_FLAG.done;
    if (!isKnown) standing.status = status;
    return '';
  }

  backupRows(): TradeRow[] {
    return this.kept.map(({ bringBack: _, ...row }) => row).reverse();
  }

  /** With the number of a step it is that step's. */
  backUp(asked: { kind: number; path: string; stepno: number }, user: Worker, funcid: number): Begun {
    const { kind, path, stepno } = asked;
    if (kind !== TRADE_DATABASE) return `不支持的数据库类型：${kind}`;
    if (!['qsq', 'qsh', 'temp'].includes(path)) return `备份路径类型有误：${path}`;
    if (this.isBusy()) return '有步骤正在执行，请等待其完成';
    const standing = this.standing(stepno, 1);
    return this.work(
      funcid,
      ['开始备份交易库', '账户与持仓已备份', '指令、委托与成交已备份', '备份完成'],
      standing,
      () => {
        const { date, time } = momentAt(this.host.clock.now());
        const backupid = this.kept.length + 1;
        if (this.times.has(stepno)) this.times.get(stepno)!.endtime = time;
        const [standings, times] = structuredClone([this.standings, this.times] as const);
        const bringBack = this.host.exchange.keep();
        this.kept.push({
          ...{ backupid, kind, pathkind: path, path: `/backup/${path}/trd_${date}_${time}.bak` },
          ...{ backupdate: date, backuptime: time, username: user.name },
          bringBack: () => {
            bringBack();
            this.turn++;
            [this.standings, this.times] = structuredClone([standings, times]);
          },
        });
      },
    );
  }

  /** Everything is again as it was then. Everybody logs in anew, and loads that. */
  recover(backupid: number, funcid: number): Begun {
    const backup = this.kept.find((one) => one.backupid === backupid);
    if (!backup) return `备份不存在：${backupid}`;
    if (backup['backupdate'] !== this.host.clock.today) return '只能恢复当前交易日的备份';
    if (this.isBusy()) return '有步骤正在执行，请等待其完成';
    return this.work(funcid, ['备份文件校验通过', '交易库已恢复', '恢复完成，请重新登录'], this.standing(0, 2), () => {
      backup.bringBack();
      backup['recovertime'] = this.time;
      this.host.clock.after(FAREWELL, () => this.host.beginAnew());
    });
  }

  /** Work with lines, the last of which is its end. A fault ends it halfway. */
  work(funcid: number, said: readonly string[], standing: Standing, done: () => void): readonly WorkPart[] {
    const { turn } = this;
    const lines = said.length ? said : ['处理完成'];
    const broken = this.host.faults.take('fail', { funcid });
    const percentOf = (index: number) => Math.floor(((index + 1) / lines.length) * 100);
    const rows: TradeRow[] = lines.map((msg, index) => ({
      ...{ percent: percentOf(index), code: PERCENT_CODE.PERCENT_DETAIL, level: 110, msg },
    }));
    if (broken) {
      const half = Math.floor(lines.length / 2);
      const percent = half ? percentOf(half - 1) : 0;
      const msg = broken.text ?? '处理失败';
      rows.splice(half, rows.length, { percent, code: PERCENT_CODE.PERCENT_DETAIL_ERROR, level: 120, msg });
    }
    Object.assign(standing, { status: FINISH_FLAG.open, state: WORK_STATE.running, percent: 0, remark: '' });
    const reach = (row: TradeRow) => {
      if (turn !== this.turn || standing.state !== WORK_STATE.running) return;
      standing.percent = Number(row['percent']);
      if (row !== rows.at(-1)) return;
      standing.status = broken ? FINISH_FLAG.failed : FINISH_FLAG.done;
      standing.state = broken ? WORK_STATE.failed : WORK_STATE.done;
      this.underWay.delete(end);
      if (broken) standing.remark = String(row['msg']);
      else done();
    };
    const end = () => reach(rows.at(-1)!);
    this.underWay.add(end);
    return rows.map((row, index) => ({
      ...{ sets: [[row]], late: this.pace * (index + 1), afterwards: () => reach(row) },
    }));
  }

  /** What is under way comes to its end at once. */
  finish(): void {
    for (const end of [...this.underWay]) end();
  }

  private standing(stepno: number, childkey: number): Standing {
    const key = `${stepno}-${childkey}`;
    const known = this.standings.get(key) ?? { status: FINISH_FLAG.open };
    this.standings.set(key, known);
    return known;
  }

  private standingsOf({ stepno, subs }: Step): Standing[] {
    return subs.map((_, index) => this.standing(stepno, index + 1));
  }

  private isDone(step: Step): boolean {
    return this.standingsOf(step).every(({ status }) => status === FINISH_FLAG.done);
  }

  /** The first step that isn't done, and the one before it where that may be repeated. */
  private canBegin(step: Step): boolean {
    const next = steps[steps.indexOf(step) + 1];
    if (this.isDone(step)) return Boolean(step.isRepeatable && next && !this.isDone(next));
    return steps.every((before) => before.stepno >= step.stepno || this.isDone(before));
  }

  /** Tables are archived beside each other; everything else waits for what is running. */
  private isBusy(beside?: { stepno: number; childkey: number }): boolean {
    return [...this.standings].some(([key, { state }]) => {
      if (state !== WORK_STATE.running) return false;
      return !beside || !key.startsWith(`${beside.stepno}-`) || key === `${beside.stepno}-${beside.childkey}`;
    });
  }

  private get time(): number {
    return momentAt(this.host.clock.now()).time;
  }

  private note(stepno: number, user: Worker): void {
    const { time } = this;
    this.begun ??= { uid: user.uid, name: user.name, time };
    if (!this.times.has(stepno)) this.times.set(stepno, { begintime: time });
  }
}
