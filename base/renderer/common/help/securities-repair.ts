import { makeAutoObservable } from 'mobx';
import type { KeptSecurities } from '../../../backend/common/base-info/window-info';
import type { Clock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';

export interface SecuritiesRepairHost {
  readonly clock: Clock;
  readonly base: Pick<KeptSecurities, 'isNeeded' | 'rewrite'> | undefined;
  /** Loads all securities anew. Answers the markets that failed. */
  reload(): Promise<readonly string[]>;
  /** For the statistics of use. */
  report(takeTime: number): void;
}

/** Builds the local table of securities anew, from what the firm says now. It goes on when nobody looks. */
export class SecuritiesRepair {
  isRestoring = false;
  infoRestoreTips = '';
  isFailed = false;

  constructor(private readonly host: SecuritiesRepairHost) {
    makeAutoObservable<this, 'host'>(this, { host: false }, { autoBind: true });
  }

  /** Other users' windows keep all in their own memory. */
  isNeeded(): boolean {
    return this.host.base?.isNeeded() ?? false;
  }

  clearTips(): void {
    if (!this.isRestoring) this.tell('');
  }

  async restoreStkInfo(): Promise<void> {
    if (this.isRestoring) return;
    const { clock, reload, base, report } = this.host;
    processLog.info('[sdb] 开始手动修复证券信息');
    const begin = clock.passed();
    this.begin();
    const fault = await reload().then(
      async (failed) => {
        // what is there is better than a part
        if (failed.length) return '部分市场的证券信息未能取得，本地证券信息表未改动，请稍后重试';
        return (await base?.rewrite()) ? '' : '其他Ombrel客户端正在写入证券信息，请稍后重试';
      },
      (error) => {
        processLog.error('[sdb][InfoRestoreUtils]', error);
        return '证券信息修复失败，请稍后重试';
      },
    );
    const took = Math.round(clock.passed() - begin);
    processLog.info('[sdb][InfoRestoreUtils][手动修复stkInfo], 耗时: ', took);
    report(took);
    this.tell(fault || '证券信息修复完成', fault !== '');
  }

  private begin(): void {
    this.isRestoring = true;
    this.infoRestoreTips = '';
  }

  private tell(tips: string, isFailed = false): void {
    this.isRestoring = false;
    this.infoRestoreTips = tips;
    this.isFailed = isFailed;
  }
}
