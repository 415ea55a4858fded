import { type Disposable, DisposableStore, Emitter, fileModeType } from '@ob/trade';
import type { FileConfig, ScanStart } from './file-orders';
import type { FileMode } from './file-requests';
import type { WorkerTaskBridge } from './worker-task-bridge';

/** What the user has set for the folder of his order files. */
export interface FoScanConfig {
  filePath: string;
  /** Milliseconds, as it was typed. */
  scanInterval: string;
  handle: 'start' | 'cease' | 'manual';
  fileConfig?: FileConfig;
  enableProcessLog?: boolean;
  /** In speed mode: one file that grows all day, in place of many. */
  isSingleFile?: boolean;
  /** Accounts whose records don't come are asked for again without the user. */
  isAutoReload?: boolean;
}

export interface ScanHost {
  readonly bridge: Pick<
    WorkerTaskBridge,
    | ('readFileOrderStart' | 'readFileOrderManualStart' | 'readFileOrderStop')
    | ('onScanState' | 'onScanError' | 'onLost' | 'onInit' | 'desk')
  >;
  mode(): FileMode;
  isTradeDate(): boolean;
  /** What the thread is told of the user's accounts when it begins to read. */
  accounts(): readonly unknown[];
  /** Accounts whose files may be read without their user. */
  autoScanProjectIds(): readonly string[];
  /** Bytes for one request of a growing file. */
  maxReadSize(): number;
  userName(): string;
  log(text: string): void;
  /** For the firm's statistics. */
  report(action: 'autoScanStart' | 'manualScanStart', mode: FileMode): void;
  /** Something that the user has to look at. */
  warn(text: string): void;
}

/** "starting" and "stopping" until the thread has confirmed it. */
export type ScanStatus = 'cease' | 'starting' | 'start' | 'stopping';
const lost = (caption: string) =>
  `${caption}线程意外中断，自动扫描已停止。已读取的文件继续处理，新文件不再读取，请重新启动扫描。`;

/** Whether the folder is scanned. What the page shows is what the thread has said. */
export class ScanControl implements Disposable {
  status: ScanStatus = 'cease';
  /** What the user has to see to before files are read, or written, again. */
  fault = '';
  /** Why the thread can't begin, which another try may change. */
  private initFault = '';
  /** The last one that goes on by itself. */
  private scan: ScanStart | undefined;
  /** The accounts that the thread takes rows of. */
  private accounts = '';
  private readonly owned = new DisposableStore();
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;

  constructor(private readonly host: ScanHost) {
    const { bridge, warn } = host;
    const { caption } = bridge.desk;
    this.owned.add(bridge.onScanState(({ status }) => this.set({ status })));
    this.owned.add(
      bridge.onScanError(({ FoScanError: fault }) => {
        if (fault && fault !== this.fault) warn(`${caption}：${fault}`);
        this.set({ fault });
      }),
    );
    this.owned.add(
      bridge.onInit(({ errmsg }) => {
        if (errmsg || this.fault === this.initFault) this.set({ fault: errmsg });
        this.initFault = errmsg;
      }),
    );
    this.owned.add(
      bridge.onLost(() => {
        if (this.status === 'cease') return;
        this.set({ status: 'cease', fault: lost(caption) });
        warn(lost(caption));
      }),
    );
  }

  dispose(): void {
    this.owned.dispose();
  }

  get isRunning(): boolean {
    return this.status !== 'cease';
  }

  /** Starts, ends or runs a scan, as `handle` says. */
  async fileOrderScanControl(config: FoScanConfig): Promise<void> {
    const { host } = this;
    const { bridge } = host;
    const { caption } = bridge.desk;
    const who = host.userName();
    if (config.handle === 'cease') {
      host.log(`${who}用户停止${caption}自动扫描`);
      if (this.isRunning) this.set({ status: 'stopping' });
      return bridge.readFileOrderStop();
    }
    const mode = host.mode();
    const isSingleFileMode = mode === fileModeType.singleFileMode;
    const scan: ScanStart = {
      ...{ filePath: config.filePath, scanInterval: Number(config.scanInterval) || 0, fileConfig: config.fileConfig! },
      ...{ isSpeedMode: mode !== fileModeType.normalMode, isSingleFileMode, isTradeDate: host.isTradeDate() },
      ...(isSingleFileMode && { maxReadSize: host.maxReadSize() }),
    };
    const isAutomatic = config.handle === 'start';
    host.log(`${who}用户启动${caption}${isAutomatic ? '自动' : '手动'}扫描`);
    host.report(isAutomatic ? 'autoScanStart' : 'manualScanStart', mode);
    if (isAutomatic) this.set({ status: 'starting', fault: '' });
    if (isAutomatic) this.scan = scan;
    const fault = isAutomatic ? await this.goOn(scan) : await bridge.readFileOrderManualStart(scan);
    if (fault) this.set({ status: 'cease', fault });
  }

  /** The user may have other accounts than when the scan began, or may do more with them: their rows would be refused until its end. */
  async knowAccounts(): Promise<void> {
    const { scan, status } = this;
    if (!scan || (status !== 'start' && status !== 'starting') || this.accounts === this.accountsNow()) return;
    const fault = await this.goOn(scan);
    if (fault) this.set({ status: 'cease', fault });
  }

  private accountsNow(): string {
    return JSON.stringify([this.host.accounts(), this.host.autoScanProjectIds()]);
  }

  private goOn(scan: ScanStart): Promise<string> {
    const { bridge, autoScanProjectIds } = this.host;
    this.accounts = this.accountsNow();
    return bridge.readFileOrderStart({ ...scan, autoScanProjectIds: autoScanProjectIds() });
  }

  private set(state: { status?: ScanStatus; fault?: string }): void {
    Object.assign(this, state);
    this.changed.fire();
  }
}

/** Why these settings can't be scanned with, or ''. */
export function scanFault({ filePath, scanInterval }: FoScanConfig, shortest: number): string {
  if (!filePath.trim()) return '请输入合法的文件导入路径';
  return Number(scanInterval) >= shortest ? '' : `扫描间隔小于最小间隔${shortest}毫秒`;
}

/** Why speed mode can't be had. `lacking` are the accounts whose products don't permit it. */
export function speedModeRefusal(lacking: readonly string[]): string {
  if (!lacking.length) return '该用户未开通极速模式，请联系您的客户经理。';
  const ids = lacking.join('、');
  return `极速模式需所有产品进行授权才能启动，以下产品projectid = ${ids}，需开通授权，请联系您的客户经理。`;
}
