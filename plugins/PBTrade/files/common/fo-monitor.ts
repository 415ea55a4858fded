import { FoType, fileModeType, type TradeRow } from '@ob/trade';
import { commonVailAuthProjectId } from './file-accounts';
import { orderDesk } from './file-desks';
import { FileMonitor, type FileMonitorHost, type FileSender, titleOf } from './file-monitor';
import type { FileRecord, InstrData } from './file-orders';
import { type CancelRow, cancelRowOf, rowsIn } from './file-requests';
import { FileSending, type SendingHost } from './file-sending';
import { leftRows } from './left-files';
import { isAmong } from './placed-rows';
import type { FileRow, RowResult } from './row-results';
import type { Tell } from './row-sending';
import { sendTexts } from './text-sending';

export interface FoMonitorHost extends FileMonitorHost, SendingHost {
  /** Accounts that may order by files, by themselves or when their user says so. */
  allowedAccounts(isAutomatic: boolean): ReadonlySet<string>;
}

/** Files of instructions and cancels. */
export class AutoFoMonitor extends FileMonitor {
  constructor(host: FoMonitorHost) {
    super(orderDesk, host, new OrderSender(host));
  }
}

class OrderSender implements FileSender {
  private readonly sending: FileSending;
  /** Whether a cancel means one of the instructions of a file. Made when the first one comes. */
  private readonly meant = new WeakMap<FileRecord, (row: CancelRow) => boolean>();

  constructor(private readonly host: FoMonitorHost) {
    this.sending = new FileSending(host);
  }

  room(): Promise<number> {
    return this.sending.room();
  }

  stop(): void {
    this.sending.stop();
  }

  async send(file: FileRecord, isAutomatic: boolean, tell: Tell): Promise<void> {
    const { host } = this;
    if (file.minModeData) return sendTexts(host, file, tell);
    const action = isAutomatic ? '自动执行' : '执行';
    const refused = commonVailAuthProjectId(file, host.allowedAccounts(isAutomatic), action);
    if (refused.length) tell(refused);
    for (const text of new Set(file.vaildAuthErrorMsg)) host.log(file, `${titleOf(file)}文件 ${text}`, true);
    await this.sending.send(file, tell);
  }

  /** Cancels don't wait behind new instructions, unless they mean one of them. */
  isUrgent(file: FileRecord, others: readonly FileRecord[]): boolean {
    if (file.type !== FoType.cancel || file.minModeData) return false;
    const rows = ((file.data ?? []) as TradeRow[]).map(cancelRowOf);
    return !others.some((other) => {
      if (other.type === FoType.cancel) return false;
      const isMeantBy = this.meant.get(other) ?? isAmong(rowsIn(other.data as InstrData));
      this.meant.set(other, isMeantBy);
      return rows.some(isMeantBy);
    });
  }

  leftRows(file: FileRecord, rows: readonly TradeRow[]): FileRow[] {
    return leftRows(file, rows);
  }

  lookUp(file: FileRecord, rows: readonly FileRow[]): Promise<RowResult[]> {
    const { sending } = this;
    if (file.type === FoType.instr) return sending.checkOrderStatus(file, rows);
    return sending.checkCancelStatus(file, rows as readonly CancelRow[]);
  }

  /** Who has thousands of them sees those with a failure. */
  isLeftOut(): boolean {
    return this.host.mode() !== fileModeType.normalMode;
  }
}
