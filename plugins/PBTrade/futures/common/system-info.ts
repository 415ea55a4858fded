import { isRecord, processLog } from '@ob/trade';

// Futures brokers want to know from what machine their customers trade. An add-on of the exchange's own interface tells it;
// the terminal runs without.

interface SystemInfoAddon {
  InitLog(path: string): void;
  /** A JSON text. */
  GetSystemInfo(): string;
  CloseAddon?(): void;
}

export interface SystemInfoHost {
  /** Throws where the add-on isn't installed. */
  load(): unknown;
  readonly logPath: string;
  push(text: string): void;
}

export class SystemInfo {
  private addon: SystemInfoAddon | undefined;

  constructor(private readonly host: SystemInfoHost) {}

  /** A failure is logged, and the next request tries again. */
  getSystemInfo(): void {
    const { load, logPath, push } = this.host;
    try {
      if (!this.addon) {
        processLog.info('[ADDON.CTP][Worker_WKNodeCtp]Worker收到CTP信息采集请求');
        const addon = load();
        if (!isAddon(addon)) throw new Error('the add-on has no GetSystemInfo');
        addon.InitLog(logPath);
        this.addon = addon;
      }
      const info = this.addon.GetSystemInfo();
      processLog.info('[ADDON.CTP][Worker_WKNodeCtp]获取CTP上报信息成功');
      processLog.info('[ADDON.CTP][Worker_WKNodeCtp]发送上报信息给主线程');
      push(info);
    } catch (error) {
      processLog.error('[ADDON.CTP][Worker_WKNodeCtp]启动ctp采集进程失败', error);
    }
  }

  closeAddon(): void {
    processLog.info('[ADDON.CTP][Worker_WKNodeCtp]收到关闭Addon请求');
    try {
      this.addon?.CloseAddon?.();
      processLog.info('[ADDON.CTP][Worker_WKNodeCtp]关闭Addon进程成功');
    } catch (error) {
      processLog.error('[ADDON.CTP][Worker_WKNodeCtp]关闭Addon进程失败', error);
    }
    this.addon = undefined;
  }
}

const isAddon = (value: unknown): value is SystemInfoAddon =>
  isRecord(value) && typeof value['InitLog'] === 'function' && typeof value['GetSystemInfo'] === 'function';
