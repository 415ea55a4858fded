import { ADMIN_PAGE_LBM, type TradeRow, textOf, WORK_STATE } from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { SelectOption } from '../../forms/common/definitions';
import { type RowCodes, type RowEvent, rowsAfter, standingOf } from './progress-rows';
import { type DayEndHost, keyOf, rowsFrom, type Ticks } from './steps';
import { TaskLog } from './task-log';

/** "0" where its file is missing, "1" when it can be loaded. */
export const FILE_STATE = { missing: '0', ready: '1', done: '2', failed: '3', running: '4' } as const;
const codes: RowCodes = { waiting: FILE_STATE.ready, running: FILE_STATE.running };
const { done, failed } = FILE_STATE;
const PASSED = { yes: '0', no: '1', failed: '2' } as const;
/** The firm takes the file that it is sent, or the one that it has. */
const INIT_MODE = { sent: '3', kept: '0' } as const;

export interface SecuInitHost extends DayEndHost {
  /** By code. */
  markets(): readonly SelectOption[];
  /** Those of these files that are on this machine. */
  existing(paths: readonly string[]): Promise<readonly string[]>;
  /** In base64. */
  read(path: string): Promise<string>;
}

interface Kind extends SelectOption {
  readonly market: string;
}

/** Loads the firm's securities from the files of the exchanges, as far as markets and kinds are ticked. */
export class SecuInit {
  allPathidOptions: readonly Kind[] = [];
  checkedListMarket: readonly string[] = [];
  checkedListPathid: readonly string[] = [];
  private all: readonly TradeRow[] = [];
  isTaskRun = false;
  isLoading = false;
  stale = '';
  /** The row that something has happened to last, by its key. */
  currentKid = '';
  readonly ticks: Ticks;
  readonly log: TaskLog;

  constructor(private readonly host: SecuInitHost) {
    this.ticks = host.newTicks();
    this.log = new TaskLog(host);
    makeObservable<this, 'all'>(this, {
      ...{ allPathidOptions: observableRef, checkedListMarket: observableRef, checkedListPathid: observableRef },
      ...{
        all: observableRef,
        isTaskRun: observableRef,
        isLoading: observableRef,
        stale: observableRef,
        currentKid: observableRef,
      },
      ...{ checkMarkets: action, checkPathids: action, handlerForTableData: action },
      ...{ tableData: computed, pathidOptions: computed },
    });
  }

  get marketOptions(): readonly SelectOption[] {
    return this.host.markets();
  }
  /** Of the markets that are ticked, each once. */
  get pathidOptions(): readonly Kind[] {
    const known = new Set<string>();
    return this.allPathidOptions.filter(({ value, market }) => {
      if (!this.checkedListMarket.includes(market) || known.has(value)) return false;
      known.add(value);
      return true;
    });
  }
  get tableData(): readonly TradeRow[] {
    return this.all.filter((row) => {
      const market = this.kindOf(row)?.market;
      // several markets may have a kind in common
      const isWanted = market === undefined || this.checkedListMarket.includes(market);
      return isWanted && this.checkedListPathid.includes(textOf(row['pathid']));
    });
  }

  /** What a file is for. */
  kindOf({ market, pathid }: TradeRow): Kind | undefined {
    const kinds = this.allPathidOptions.filter(({ value }) => value === textOf(pathid));
    return kinds.find((kind) => kind.market === textOf(market)) ?? (kinds.length > 1 ? undefined : kinds[0]);
  }

  /** Kinds come and go with their markets. */
  checkMarkets(markets: readonly string[]): void {
    const before = new Set(this.pathidOptions.map(({ value }) => value));
    this.checkedListMarket = markets;
    const offered = this.pathidOptions.map(({ value }) => value);
    this.checkPathids(offered.filter((value) => !before.has(value) || this.checkedListPathid.includes(value)));
  }

  checkPathids(pathids: readonly string[]): void {
    this.checkedListPathid = pathids;
  }

  async start(): Promise<void> {
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.SECU_INIT_PATHID_QUERY, { flag: 0 });
    const isFirst = !this.allPathidOptions.length;
    runInAction(() => {
      if (!rows) return;
      this.allPathidOptions = rows.map(({ pathid, xh, pathid_s, market }) => ({
        ...{ value: textOf(pathid), label: `${textOf(xh)} - ${textOf(pathid_s)}`, market: textOf(market) },
      }));
    });
    if (isFirst) this.checkMarkets(this.marketOptions.map(({ value }) => value));
    await this.refresh();
  }

  async refresh(): Promise<void> {
    if (this.isTaskRun || this.isLoading) return;
    runInAction(() => (this.isLoading = true));
    const rows = await this.ask(true);
    const before = new Map(this.all.map((row) => [keyOf(row), row]));
    // a file that the user has chosen stays his
    const files = (rows ?? []).map((row) => ({ ...row, ...chosenFile(before.get(keyOf(row))?.['ownpath']) }));
    const here = await this.here(files);
    runInAction(() => {
      this.isLoading = false;
      this.stale = rows ? '' : '文件设置查询失败，显示的可能不是最新状态';
      if (rows) this.all = files.map((row) => begin(row, here));
    });
    // what the user has ticked stays, unless the row is in another state now
    this.tickReady(this.all.filter((row) => before.get(keyOf(row))?.['state'] !== row['state']));
  }

  /** Another file for a row, of this machine. */
  async choose(row: TradeRow, path: string): Promise<void> {
    const chosen = { ...row, ...chosenFile(path), percent: 0 };
    const here = await this.here([chosen]);
    runInAction(() => {
      this.all = this.all.map((one) => (keyOf(one) === keyOf(row) ? begin(chosen, here) : one));
    });
    this.tickReady(this.all.filter((one) => keyOf(one) === keyOf(row)));
  }

  /** Runs what is ticked, or lets nothing further begin. */
  async run(): Promise<void> {
    if (this.isTaskRun) return this.stop();
    if (this.isLoading) return;
    const chosen = new Set(this.ticks.keys);
    const rows = this.tableData.filter((row) => chosen.has(keyOf(row)) && row['state'] !== FILE_STATE.missing);
    if (!rows.length) return this.host.notice('没有选择可运行的业务');
    runInAction(() => Object.assign(this, { isTaskRun: true, isLoading: true }));
    this.handlerForTableData('ready', rows);
    await this.log.doInBatch({
      ...{ title: '证券初始化', rows, isHeld: () => !this.isTaskRun },
      titleOf: (row) => this.kindOf(row)?.label ?? textOf(row['pathid']),
      workOf: (row) => this.secuInitRunner(row),
      changed: (event, { kid }, isSuccess, percent) =>
        this.handlerForTableData(event, [{ kid, ...(percent && { percent }) }], isSuccess),
    });
    runInAction(() => Object.assign(this, { isTaskRun: false, isLoading: false }));
  }

  private stop(): void {
    runInAction(() => {
      this.isTaskRun = false;
    });
  }

  handlerForTableData(event: RowEvent, changed: readonly TradeRow[], isSuccess = true): void {
    const keys = new Set(changed.map(keyOf));
    if (event === 'start') this.currentKid = changed.map(keyOf).at(-1) ?? '';
    this.all = rowsAfter(codes, event, this.all, changed, isSuccess).map((row) => {
      if (!keys.has(keyOf(row))) return row;
      const passflag = { [done]: PASSED.yes, [failed]: PASSED.failed }[textOf(row['state'])] ?? PASSED.no;
      return { ...row, passflag };
    });
    if (event === 'done' && isSuccess) this.ticks.setAll(keys, false);
  }

  /** The file goes along when it is here; else the firm takes its own, unless the user has chosen one. */
  private async secuInitRunner(row: TradeRow) {
    const path = textOf(row['path']);
    const isHere = path !== '' && (await this.here([row])).has(path);
    const filecontent = isHere ? await this.host.read(path) : '';
    // the firm's own would be another one than the user has chosen
    if (row['ownpath'] && !filecontent) throw new Error(`所选文件已不存在或为空，未执行：${path}`);
    const { market, pathid } = row;
    const initmode = filecontent ? INIT_MODE.sent : INIT_MODE.kept;
    return {
      funcid: ADMIN_PAGE_LBM.SECU_INIT_RUN,
      params: { market, pathid, path, filecontent, filelen: filecontent.length, initmode },
      ask: async (hasBegun: boolean) => {
        const told = (await this.ask(false))?.find((one) => keyOf(one) === keyOf(row));
        return told && standingOf(asWork(told), 'status', asWork(row), hasBegun);
      },
    };
  }

  private async here(rows: readonly TradeRow[]): Promise<ReadonlySet<string>> {
    return new Set(await this.host.existing(rows.map(({ path }) => textOf(path)).filter(Boolean)));
  }

  private tickReady(rows: readonly TradeRow[]): void {
    const isReady = (row: TradeRow) => row['state'] === FILE_STATE.ready;
    for (const state of [true, false]) {
      this.ticks.setAll(rows.filter((row) => isReady(row) === state).map(keyOf), state);
    }
  }

  private async ask(alertErr: boolean): Promise<readonly TradeRow[] | undefined> {
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.SECU_INIT_FILE_QUERY, {}, { alertErr });
    return rows?.map((row) => ({ ...row, kid: `${textOf(row['market'])}:${textOf(row['pathid'])}` }));
  }
}

/** The firm has no such file. */
const chosenFile = (path: unknown): TradeRow => (path ? { path, ownpath: path, valid: '0' } : {});

function begin(row: TradeRow, here: ReadonlySet<string>): TradeRow {
  const percent = Number(row['percent']) || 0;
  const path = textOf(row['path']);
  const isThere = !path || textOf(row['valid']) === '1' || here.has(path);
  const { missing, ready, running } = FILE_STATE;
  if (textOf(row['isrunning']) === '1') return { ...row, percent, state: running };
  return { ...row, percent, state: percent === 100 ? done : isThere ? ready : missing };
}

function asWork(row: TradeRow): TradeRow {
  const { isrunning, passflag } = row;
  const status = { [PASSED.yes]: '1', [PASSED.failed]: '2' }[textOf(passflag)] ?? '0';
  // not every firm tells what runs
  const state = isrunning === undefined ? undefined : textOf(isrunning) === '1' ? WORK_STATE.running : '';
  return { ...row, status, state };
}
