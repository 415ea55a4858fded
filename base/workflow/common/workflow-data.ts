import { action, makeObservable, observableRef } from 'mobx';
import type { BaseCache } from '../../backend/common/base-info/cache';
import type { CallLbm } from '../../backend/common/base-info/host';
import type { Clock } from '../../core/common/clock';
import { type Disposable, DisposableStore, Emitter, type Event } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isRecord, numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import {
  type Instructed,
  type Workflow,
  WorkflowMode,
  Workflows,
  type WorkflowUser,
} from '../../core/common/trade/workflow';
import { isLastFlow } from '../../core/common/trade/workflow-users';

export interface WorkflowHost {
  readonly clock: Clock;
  readonly cache: Pick<BaseCache, 'data'> & { queryWorkflowInfo(): Promise<boolean> };
  readonly callLBM: CallLbm;
  /** Of the logged-in user. */
  uid(): unknown;
  /** Whom the user has chosen: an id for each workflow's key. Other pages may change it too. */
  readonly choices: { read(): unknown; write(choices: TradeRow): void; readonly onChange: Event<void> };
  /** The firm says that some of its data has changed. */
  readonly onDataChange: Event<readonly TradeRow[]>;
  /** It may have said so to nobody. */
  readonly onLineBack: Event<void>;
}

/** A workflow, and whom the user has chosen for it. */
export type ChosenWorkflow = Workflow & {
  readonly next?: number | undefined;
  /** Who comes after the user where he hands on what others have placed. */
  readonly isLater?: boolean;
};

/** Ends the key of such a choice, where it isn't the one for what he places himself. */
const LATER = ':later';

/** Who opens the popup again within this time, in ms, sees what was loaded before. */
const FRESH = 3000;
const changes = new Set<unknown>(['fundworkflow', 'refresh_work_flow']);

/**
 * Who handles an instruction next. All that is told comes from what the firm said last and the user chose last: what was
 * asked before one of them changed is asked again, also when its answer was still on its way.
 */
export class WorkflowData implements Disposable {
  /** Changes with everything that is told here, so that screens that read it are drawn again. */
  version = 0;
  /** The firm has changed workflows, and they could not be loaded. */
  isStale = false;
  private workflows = new Workflows();
  private source: unknown;
  /** The choices that listeners know. */
  private told = new Map<string, number | undefined>();
  /** What was asked of the firm, by what it was asked for. Another map begins with every change. */
  protected processors = new Map<string, Promise<string | undefined>>();
  protected loading: Promise<boolean> | undefined;
  private loadedAt = Number.NEGATIVE_INFINITY;
  private readonly selected = new Emitter<ChosenWorkflow>();
  /** Somebody else was chosen, here or in another page. */
  readonly onSelectChange = this.selected.event;
  private readonly news = new Emitter<void>();
  /** Another may come next now, as the user has chosen or as the firm's workflows have changed. */
  readonly onNextChange = this.news.event;
  private readonly stockChosen = new Emitter<void>();
  /** A security was chosen in an order form: who types it has to click nowhere. */
  readonly onStockChange = this.stockChosen.event;
  private readonly owned = new DisposableStore();

  constructor(protected readonly host: WorkflowHost) {
    makeObservable<this, 'changed'>(this, { version: observableRef, isStale: observableRef, changed: action });
    this.owned.add(host.onDataChange((rows) => this.hear(rows)));
    this.owned.add(host.onLineBack(() => void this.lookAnew()));
    this.owned.add(host.choices.onChange(() => this.compareLocalConfig()));
  }

  dispose(): void {
    this.owned.dispose();
  }

  /** All workflows of the user's products. */
  get allWorkflowData(): readonly Workflow[] {
    return this.current().all;
  }

  /** Those in which the user takes part and chooses who comes next. */
  get workflowData(): ChosenWorkflow[] {
    const uid = numberOf(this.host.uid());
    const choices = this.choices();
    return this.allWorkflowData
      .filter(({ mode, worklist }) => mode === WorkflowMode.manual && worklist.some(({ userid }) => userid === uid))
      .map((workflow) => withChoice(workflow, workflow.worklist, choices));
  }

  /** The firm's own rows: one for each user of a node. */
  get workflow(): readonly TradeRow[] {
    return this.host.cache.data.workflow.nodes;
  }

  /** Loads what the firm knows now. False leaves what was there, and `isStale` says so. */
  refreshData(): Promise<boolean> {
    const load: Promise<boolean> = this.host.cache.queryWorkflowInfo().then((isLoaded) => {
      if (this.loading !== load) return this.loading ?? isLoaded;
      this.loading = undefined;
      if (isLoaded) this.loadedAt = this.host.clock.passed();
      else processLog.error('[WorkflowStore] the workflows could not be loaded, the old ones stay');
      this.changed(!isLoaded);
      return isLoaded;
    });
    this.loading = load;
    return load;
  }

  /** For a screen that is opened: whether users are there changes all the time. */
  async refreshWorkflowInfo(): Promise<void> {
    if (this.loading) await this.loading;
    else if (this.isStale || this.host.clock.passed() - this.loadedAt > FRESH) await this.refreshData();
  }

  /** Resolves when a change that the firm has told of is here: whether it could be loaded. */
  async settled(): Promise<boolean> {
    if (this.loading) return this.loading;
    return this.isStale ? this.refreshData() : true;
  }

  /** The way of an instruction that the user places, or that another has placed. */
  getWorkflow({ firstUser = this.host.uid(), ...of }: Partial<Instructed>): Workflow | undefined {
    return this.current().find({ ...of, projectid: of.projectid, firstUser });
  }

  /** Whether the user chooses who comes next, and not the firm. */
  isManual(projectid: unknown, bsflags?: unknown, markets?: unknown, firstUser?: unknown): boolean {
    const workflow = this.getWorkflow({ projectid, bsflag: bsflags, market: markets, firstUser });
    return workflow?.mode === WorkflowMode.manual;
  }

  /** The users of the next node. Nobody comes after the last. */
  getNextWorkList(
    projectid: unknown,
    bsflags?: unknown,
    markets?: unknown,
    isFirst = true,
    firstUser?: unknown,
  ): readonly WorkflowUser[] {
    const workflow = this.getWorkflow({ projectid, bsflag: bsflags, market: markets, firstUser });
    return workflow ? this.current().nextUsers(workflow, isFirst) : [];
  }

  /**
   * Who gets the instruction next: whom the user has chosen, or else the first of the next node. Undefined where the firm
   * chooses, or nobody comes next.
   */
  getNextId(
    projectid: unknown,
    bsflag?: unknown,
    market?: unknown,
    isFirst = true,
    firstUser?: unknown,
  ): number | undefined {
    const workflow = this.getWorkflow({ projectid, bsflag, market, firstUser });
    if (workflow?.mode !== WorkflowMode.manual) return undefined;
    const users = this.current().nextUsers(workflow, isFirst);
    return withChoice(workflow, users, this.choices(), !isFirst).next ?? users[0]?.userid;
  }

  /** The place of the next node: `LAST_NODE` for the last. */
  getNextTransOrder(
    projectid: unknown,
    bsflag?: unknown,
    market?: unknown,
    isFirst = true,
    firstUser?: unknown,
  ): number | undefined {
    const workflow = this.getWorkflow({ projectid, bsflag, market, firstUser });
    return workflow && this.current().nextNode(workflow, isFirst);
  }

  /** The place of the user's own node; -1 at the last one, and for who has none. */
  getCurIndex(projectid: unknown, bsflag?: unknown, market?: unknown, firstUser?: unknown): number {
    const workflow = this.getWorkflow({ projectid, bsflag, market, firstUser });
    if (!workflow) return -1;
    return this.current().placeOf(workflow, true) ?? this.current().placeOf(workflow, false) ?? -1;
  }

  /** For the field in which it is chosen. */
  stockChanged(): void {
    this.stockChosen.fire();
  }

  isLastFlow(instr: TradeRow): boolean {
    return isLastFlow(instr);
  }

  getUserInfo(userid: unknown): TradeRow | undefined {
    return this.workflow.find((row) => textOf(row['userid']) === textOf(userid));
  }

  /** Chooses the `next` of each workflow. */
  saveConfig(...chosen: readonly Pick<ChosenWorkflow, 'key' | 'next' | 'isLater'>[]): void {
    const choices = Object.fromEntries(
      // nobody, and not the one who is chosen for the first node
      chosen.map(({ key, next, isLater }) => (isLater ? [key + LATER, next ?? 0] : [key, next])),
    );
    this.saveConfigMulti({ ...this.choices(), ...choices });
  }

  saveConfigMulti(choices: TradeRow): void {
    // what was chosen before today nobody has told of
    for (const { key, next } of this.workflowData) if (!this.told.has(key)) this.told.set(key, next);
    this.host.choices.write(choices);
    this.compareLocalConfig();
  }

  /** Tells of each workflow for which somebody else is chosen than before. */
  compareLocalConfig(): void {
    const now = this.workflowData.filter(({ key, next }) => next !== this.told.get(key));
    this.changed();
    for (const workflow of now) this.told.set(workflow.key, workflow.next);
    for (const workflow of now) this.selected.fire(workflow);
  }

  private hear(rows: readonly TradeRow[]): void {
    const names = rows.map((row) => row['event_name']).filter((name) => changes.has(name));
    if (!names.length) return;
    processLog.info('[WorkflowStore.data_change_event][工作流数据更新]', ...names);
    this.changed();
    void this.refreshData();
  }

  /** What is here holds until another is: no order waits for that. */
  private async lookAnew(): Promise<void> {
    if (!this.loading && (await this.host.cache.queryWorkflowInfo())) this.changed(false);
  }

  /** Nothing that was asked before counts any more. */
  protected changed(isStale = this.isStale): void {
    this.processors = new Map();
    this.isStale = isStale;
    this.version++;
    this.news.fire();
  }

  /** The login and the window of a view put their data into the cache without a word here. */
  protected current(): Workflows {
    // who reads this while it is drawn is drawn again
    void this.version;
    const { workflow } = this.host.cache.data;
    if (workflow !== this.source) {
      this.source = workflow;
      this.workflows = new Workflows(workflow.nodes, workflow.locations);
      this.processors = new Map();
    }
    return this.workflows;
  }

  protected choices(): TradeRow {
    const choices = this.host.choices.read();
    return isRecord(choices) ? choices : {};
  }
}

/** Whoever is no longer among the users is not chosen. */
export function withChoice(
  workflow: Workflow,
  users: readonly WorkflowUser[],
  choices: TradeRow,
  isLater = false,
): ChosenWorkflow {
  const { key } = workflow;
  const choice = numberOf((isLater ? choices[key + LATER] : undefined) ?? choices[key]);
  const next = users.some(({ userid }) => userid === choice) ? choice : undefined;
  return { ...workflow, next, isLater };
}
