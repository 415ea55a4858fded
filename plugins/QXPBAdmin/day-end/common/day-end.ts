import { ADMIN_PAGE_LBM, STEP_SCREEN, type TradeRow, textOf, WORK_STATE } from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { archiveRunner } from './archive';
import { DataBackupStep } from './backups';
import { canDoStep, type DayEndHost, type DayEndStepBase, isStepDone, type StepInfo } from './steps';
import { HandlerForSubStep } from './sub-steps';

type StepClass = new (host: DayEndHost, stepInfo: StepInfo) => DayEndStepBase;
const screens: Readonly<Record<string, StepClass>> = {
  [STEP_SCREEN.backup]: DataBackupStep,
  [STEP_SCREEN.archive]: archiveRunner,
};

/** The day's run: which steps there are, how far it is, and what is done with each. Steps run one after another. */
export class DayEnd {
  run: TradeRow = {};
  steps: readonly StepInfo[] = [];
  /** The one that is shown. */
  shownNo = 0;
  isRunning = false;
  /** The step that runs is the last one. */
  isStopping = false;
  isLoading = false;
  stale = '';
  private readonly components = new Map<string, DayEndStepBase>();
  private asked = 0;
  /** The latest question that was answered. */
  private answered = 0;
  private latest = Promise.resolve();

  constructor(private readonly host: DayEndHost) {
    makeObservable(this, {
      ...{ run: observableRef, steps: observableRef, shownNo: observableRef, isRunning: observableRef },
      ...{ isStopping: observableRef, isLoading: observableRef, stale: observableRef },
    });
  }

  /** The first one that isn't done. */
  get current(): StepInfo | undefined {
    return this.steps.find((step) => !isStepDone(step));
  }
  get shown(): StepInfo | undefined {
    return this.steps.find(({ stepno }) => stepno === this.shownNo) ?? this.current ?? this.steps.at(-1);
  }
  /** Somebody else runs it, or this terminal did before it was closed. */
  get isBusyElsewhere(): boolean {
    return !this.isRunning && this.isUnderWay;
  }
  private get isUnderWay(): boolean {
    return this.steps.some(({ state }) => state === WORK_STATE.running);
  }

  show(stepno: number): void {
    runInAction(() => (this.shownNo = stepno));
    void this.componentOf(this.shown)?.refresh();
  }

  /** One for each step of a run. */
  componentOf(step: StepInfo | undefined): DayEndStepBase | undefined {
    if (!step) return undefined;
    const key = keyOf(step);
    const known = this.components.get(key) ?? new (screens[step.screen] ?? HandlerForSubStep)(this.host, step);
    this.components.set(key, known);
    return known;
  }

  /** What is asked later has the newer state, and whoever waits gets that. */
  async refresh(isQuiet = false): Promise<void> {
    this.latest = this.load(isQuiet);
    for (let own: Promise<void> | undefined; own !== this.latest; ) {
      own = this.latest;
      await own;
    }
  }

  private async load(isQuiet: boolean): Promise<void> {
    const turn = ++this.asked;
    if (!isQuiet) runInAction(() => (this.isLoading = true));
    const options = { tryUpOneDataset: false, keepDatasetWithEmpty: true, isQuery: true, alertErr: false };
    const { errcode, data } = await this.host.call(ADMIN_PAGE_LBM.DAY_END_QUERY, {}, options);
    if (turn !== this.asked) return;
    this.answered = turn;
    const [[run = {}] = [], steps = []] = data as unknown as TradeRow[][];
    const isNew = !errcode && run['batchno'] !== this.run['batchno'];
    runInAction(() => {
      this.isLoading = false;
      this.stale = errcode ? '日终步骤查询失败，显示的可能不是最新状态' : '';
      if (errcode) return;
      this.run = run;
      const { businessdate, nextdate } = run;
      this.steps = steps.map((row) => ({ ...row, businessdate, nextdate, stepno: Number(row['stepno']) }) as StepInfo);
      if (isNew) this.shownNo = 0;
    });
    if (isNew) this.components.clear();
    for (const step of errcode ? [] : this.steps) {
      const component = this.components.get(keyOf(step));
      if (component && !component.isTaskRun) component.stepInfo = step;
    }
    if (!errcode) await this.componentOf(this.shown)?.refresh(isQuiet && !isNew);
  }

  /**
   * Runs this step; when it was the next one, those behind it too, up to the first that fails. Each is begun once, and by the
   * user alone again. Who was asked about it took his time: nothing begins unless the step still is as he saw it.
   */
  async start(step: StepInfo | undefined = this.shown): Promise<void> {
    if (!step || this.isRunning || !canDoStep(step)) return;
    const goesOn = !isStepDone(step);
    runInAction(() => Object.assign(this, { isRunning: true, isStopping: false }));
    try {
      await this.refresh(true);
      const now = this.steps.find(({ stepno, batchno }) => stepno === step.stepno && batchno === step.batchno);
      const isBusy = this.isUnderWay;
      if (this.stale || isBusy || now?.statusActive !== step.statusActive) {
        const reason = this.stale ? '日终步骤查询失败' : isBusy ? '已有步骤正在执行' : '步骤状态已变化';
        return this.host.notice(`${reason}，${step.stepname}未执行，请核对后再操作`);
      }
      let next: StepInfo | undefined = now;
      while (next) next = await this.doOne(next, now, goesOn);
    } finally {
      runInAction(() => Object.assign(this, { isRunning: false, isStopping: false }));
    }
  }

  /** Gives the step that follows, when all is well. */
  private async doOne(step: StepInfo, first: StepInfo, goesOn: boolean): Promise<StepInfo | undefined> {
    const { stepno, batchno } = step;
    const component = this.componentOf(step)!;
    runInAction(() => (this.shownNo = stepno));
    // of the first one the user has ticked what he wants
    if (step !== first) await component.refresh();
    if (this.isStopping) return undefined;
    const isDone = await component.doStep();
    const { fault } = component;
    await this.refresh(true);
    const isWhole = this.steps.some((one) => one.stepno === stepno && one.batchno === batchno && isStepDone(one));
    // a colleague has done what failed here, and nobody sees any more why nothing goes on
    if (fault && !component.fault && !isWhole) {
      this.host.notice(`${fault.title}，现已完成。${step.stepname}的其余部分未执行，请核对后再操作`);
    }
    const follows = this.steps.find((one) => one.stepno > stepno && !isStepDone(one));
    if (!isWhole || !goesOn || !follows || this.isStopping || this.stale) return undefined;
    // a colleague may be at it, too: what both begin would be done twice
    if (isDone && !this.isUnderWay) return follows;
    const reason = this.isUnderWay ? '已有步骤正在执行' : `${step.stepname}已完成，但执行中有失败`;
    this.host.notice(`${reason}，${follows.stepname}未执行，请核对后再操作`);
    return undefined;
  }

  /** How far it is, whoever runs it. A firm that takes its time isn't asked anew meanwhile: no answer would count. */
  async follow(): Promise<void> {
    if (!this.isLoading && this.answered === this.asked) await this.refresh(true);
  }

  /** What runs goes on to its end; nothing else begins. */
  stop(): void {
    if (!this.isRunning || this.isStopping) return;
    runInAction(() => (this.isStopping = true));
    const running = this.steps.map((step) => this.componentOf(step)).find((one) => one?.isTaskRun);
    void running?.doStep();
  }
}

const keyOf = ({ batchno, stepno }: StepInfo) => `${batchno}-${stepno}`;

/** 170211 as 17:02:11; "" for none. */
export const timeOfDay = (time: unknown): string =>
  Number(time)
    ? textOf(time)
        .padStart(6, '0')
        .replace(/(\d\d)(\d\d)(\d\d)/, '$1:$2:$3')
    : '';
