import { ADMIN_PAGE_LBM, type LbmOptions, type LbmResult, type TradeRow, textOf } from '@ob/trade';
import type { StreamHost } from './run-streamed';

/** A step of the day's end, as the firm tells it. */
export interface StepInfo extends TradeRow {
  readonly stepno: number;
  readonly stepname: string;
  readonly batchno: number;
  /** The day that ends, and the one that begins. Past midnight they are no longer today and the next one. */
  readonly businessdate?: unknown;
  readonly nextdate?: unknown;
  /** "3" begins the next trading day. */
  readonly deliverytype: string;
  readonly dealtype: string;
  /** Whether it is done ("2"), and whether anything can be done about it ("1"). */
  readonly statusActive: string;
  /** What it is done with here. */
  readonly screen: string;
}

/** In this order. The colour says it. */
export const dayEndStepLegend = [
  { statusActive: '00', text: '未完成', colour: 'gray' },
  { statusActive: '20', text: '已完成', colour: 'green' },
  { statusActive: '21', text: '已完成可操作', colour: 'blue' },
  { statusActive: '01', text: '未完成可操作', colour: 'yellow' },
] as const;

export const isStepDone = ({ statusActive }: StepInfo): boolean => statusActive.startsWith('2');
export const canDoStep = ({ statusActive }: StepInfo): boolean => statusActive.endsWith('1');

/** Which rows are ticked, by their keys. */
export interface Ticks {
  readonly keys: readonly string[];
  setAll(keys: Iterable<string>, state: boolean): void;
}

export interface DayEndHost extends StreamHost {
  /** The firm's day, and the next one that is traded on. */
  today(): string;
  nextDay(): string;
  newTicks(): Ticks;
  notice(text: string): void;
  /** Outlives the page. */
  readonly kept: { getItem(key: string): unknown; setItem(key: string, value: unknown): void };
}

/** What a step is done with. */
export abstract class DayEndStepBase {
  /** `stepInfo` is as the firm told it last, before the step began. */
  constructor(
    protected readonly host: DayEndHost,
    public stepInfo: StepInfo,
  ) {}

  /** Whether it went well. While it runs, the second call lets nothing further begin. */
  abstract doStep(): Promise<boolean>;
  /** As the firm has it now; `isQuiet`: nobody asked for it. */
  async refresh(_isQuiet = false): Promise<void> {}
  /** Goes on to its end, though it was told to stop. */
  abstract readonly isLoading: boolean;
  abstract readonly isTaskRun: boolean;
  /** What went wrong last, if anything did. */
  abstract readonly fault: StepFault | undefined;

  /** By the clock only where the firm doesn't tell them. */
  protected get day(): string {
    return textOf(this.stepInfo.businessdate || this.host.today());
  }
  protected get nextDay(): string {
    return textOf(this.stepInfo.nextdate || this.host.nextDay());
  }

  /** What every function that works for a step is told of it. */
  protected get stepParams() {
    const { deliverytype, dealtype, batchno } = this.stepInfo;
    return { deliverytype: deliverytype || 0, dealtype: dealtype || 0, batchno: batchno || 0 };
  }
}

export interface StepFault {
  readonly title: string;
  readonly reason: string;
}

/** An answer's records, or nothing where there was none. */
export async function rowsFrom(
  host: Pick<DayEndHost, 'call'>,
  funcid: number,
  params: TradeRow,
  options: LbmOptions = {},
): Promise<readonly TradeRow[] | undefined> {
  const { errcode, data } = await host.call(funcid, params, { alertErr: true, isQuery: true, ...options });
  return errcode ? undefined : data.flat();
}

/** The day that the firm works on, which may have ended by the clock. That counts where it doesn't tell. */
export async function businessDay(host: Pick<DayEndHost, 'call' | 'today'>): Promise<string> {
  const options = { alertErr: false, tryUpOneDataset: false, keepDatasetWithEmpty: true };
  const [run] = (await rowsFrom(host, ADMIN_PAGE_LBM.DAY_END_QUERY, {}, options)) ?? [];
  return textOf(run?.['businessdate']) || host.today();
}

const isTaken = ({ errcode }: LbmResult) => !errcode;

/** What the page tells the firm of its steps. What is refused is shown, and answers false. */
export const stepCalls = {
  deal: async (host: DayEndHost, stepno: number) =>
    isTaken(await host.call(ADMIN_PAGE_LBM.DAY_END_STEP_DEAL, { stepno, dealflag: '0' }, { alertErr: true })),
  setSystemState: async (host: DayEndHost, state: string) =>
    isTaken(await host.call(ADMIN_PAGE_LBM.DAY_END_SYSTEM_STATE, { state }, { alertErr: true })),
  setSubStatus: async (host: DayEndHost, stepno: number, childkey: string, status: string) =>
    isTaken(await host.call(ADMIN_PAGE_LBM.DAY_END_SUB_STATUS, { stepno, childkey, status }, { alertErr: true })),
};

export const keyOf = (row: TradeRow): string => textOf(row['kid']);
