import { type Disposable, DisposableStore, textOf } from '@ob/trade';

export interface ConnectionLogHost {
  /** The line to the firm is there, or lost. */
  onLine(listener: (isThere: boolean) => void): Disposable;
  /** Records of these receivers are missing, or there again. */
  onRecordsLost(listener: (receivers: readonly unknown[]) => void): Disposable;
  onRecordsBack(listener: (receivers: readonly unknown[]) => void): Disposable;
  /** To the "error.log" of a folder. */
  write(folder: string, text: string): void;
  /** To the firm's log of this client. */
  writeErrorLogToDB(text: string): void;
}

/** Tells those who drop files into a folder that the terminal has no line to the firm. */
export class ConnectionLog {
  private folder = '';
  private isFaulty = false;
  private owned: DisposableStore | undefined;

  constructor(private readonly host: ConnectionLogHost) {}

  init(folder: string): void {
    this.close();
    this.folder = folder;
    const { host } = this;
    const tellRecords = (end: string) => (receivers: readonly unknown[]) => {
      if (!receivers.length) return;
      const text = `交易终端数据[${receivers.map(textOf).join(',')}]${end}`;
      this.write(text);
      host.writeErrorLogToDB(text);
    };
    this.owned = new DisposableStore();
    this.owned.add(host.onLine((isThere) => this.tellLine(isThere)));
    this.owned.add(host.onRecordsLost(tellRecords('存在缺失')));
    this.owned.add(host.onRecordsBack(tellRecords('恢复成功')));
  }

  setLogPath(folder: string): void {
    this.folder = folder;
  }

  close(): void {
    this.owned?.dispose();
    this.owned = undefined;
  }

  private tellLine(isThere: boolean): void {
    if (isThere !== this.isFaulty) return;
    this.isFaulty = !isThere;
    this.write(isThere ? '[00000001]网络连接恢复' : '[99999999]网络连接断开');
  }

  private write(text: string): void {
    if (this.folder) this.host.write(this.folder, text);
  }
}
