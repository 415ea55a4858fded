import { type Clock, type Disposable, DisposableStore, type Event, ExportSource } from '@ob/trade';
import { type Closing, ClosingRuns } from './closing-times';
import { isLive, isTimed } from './export-settings';
import type { ExportSettings } from './live-exports';
import type { ExportTask } from './queried-exports';

export interface Scheduled {
  /** Milliseconds between two runs in real time; 0 for one that runs when `onChange` says so. */
  every(): number;
  readonly onChange?: Event<void>;
  /** Why there is no new file, for the user, or ''. */
  export(task: ExportTask): Promise<string>;
}

export interface SchedulerHost {
  readonly clock: Clock;
  readonly files: readonly Scheduled[];
  /** The server's time of day. */
  serverTime(): Date;
  /** A burst of changes is over after so many milliseconds. */
  delay(): number;
  warn(text: string): void;
}

/** The firm has answered with an error, or not at all: it isn't asked again at once. */
const AGAIN = 30_000;

/** When the firm is asked for export files: in real time at intervals, at the closing times, and when the user wants all. */
export class ExportScheduler implements Disposable {
  private running = new DisposableStore();
  private readonly faults = new Map<Scheduled, string>();

  constructor(private readonly host: SchedulerHost) {}

  dispose(): void {
    this.running.dispose();
  }

  /** Takes the place of what ran before. What was changed holds from the next run on. */
  start(settings: ExportSettings): void {
    this.running.dispose();
    this.running = new DisposableStore();
    if (!settings.exportConfig.filePath) return;
    if (isLive(settings)) this.runLive(settings);
    if (isTimed(settings)) this.runAtTimes(settings);
  }

  /** Every file once, or those that a closing time still lacks. What wasn't written, or ''. */
  async exportAll({ exportUserConfig }: ExportSettings, closing?: Closing): Promise<string> {
    const exportSource = closing ? ExportSource.after : ExportSource.full;
    const task = { exportSource, exportUserConfig, isLate: closing?.isLate === true };
    const write = async (file: Scheduled) => {
      const fault = await file.export(task);
      if (!fault) closing?.done.add(file);
      return fault;
    };
    const files = this.host.files.filter((file) => !closing?.done.has(file));
    return (await Promise.all(files.map(write))).filter(Boolean).join('；');
  }

  private runLive({ exportUserConfig }: ExportSettings): void {
    const { clock, files, delay } = this.host;
    const { running } = this;
    const task = { exportSource: ExportSource.realTime, exportUserConfig };
    for (const file of files) {
      let isBusy = false;
      let isBehind = false;
      const run = async (hasChanged = false): Promise<void> => {
        isBehind ||= hasChanged;
        if (isBusy) return;
        isBusy = true;
        isBehind = false;
        const fault = await file.export(task);
        isBusy = false;
        if (running !== this.running) return;
        this.tell(file, fault);
        // what changed meanwhile isn't in the file
        if (isBehind) await run();
        else if (fault && !file.every()) running.add(clock.after(AGAIN, () => void run()));
      };
      void run();
      if (file.every()) running.add(clock.every(file.every(), () => void run()));
      if (!file.onChange) continue;
      let waiting: Disposable | undefined;
      running.add({ dispose: () => waiting?.dispose() });
      running.add(
        file.onChange(() => {
          waiting?.dispose();
          waiting = clock.after(delay(), () => void run(true));
        }),
      );
    }
  }

  private runAtTimes(settings: ExportSettings): void {
    const { clock, serverTime, warn } = this.host;
    let told = '';
    this.running.add(
      new ClosingRuns({
        ...{ clock, times: settings.exportConfig.closeMarketTime!, every: settings.exportStore.exportTime.after.time },
        ...{ pause: AGAIN, now: serverTime, write: (closing) => this.exportAll(settings, closing) },
        tell(fault) {
          if (fault && fault !== told) warn(`定时导出：${fault}`);
          if (!fault && told) warn('定时导出：此前缺少的文件已写出');
          told = fault;
        },
      }),
    );
  }

  /** Once for each trouble, not with every try. */
  private tell(file: Scheduled, fault: string): void {
    if (fault && fault !== this.faults.get(file)) this.host.warn(`实时导出：${fault}`);
    this.faults.set(file, fault);
  }
}
