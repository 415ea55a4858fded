import { processLog } from '@ob/trade';
import { makeAutoObservable, runInAction } from 'mobx';

export interface ExecSwitchHost {
  readonly requests: { queryExecInstr(): Promise<string>; changeExecInstr(text: string): Promise<void> };
  /** What the firm said last. */
  remember(text: string): void;
}

/**
 * Whether the user carries out instructions now, as the firm keeps it: every page that shows or changes it has this one.
 * What isn't known yet is neither on nor off.
 */
export class ExecSwitch {
  /** Its first character is the switch, the rest is kept as it came. */
  isExecutingStr = '';
  isBusy = false;
  private asked = 0;

  constructor(private readonly host: ExecSwitchHost) {
    makeAutoObservable<this, 'host' | 'asked'>(this, { host: false, asked: false });
  }

  get isExecuting(): boolean {
    return this.isExecutingStr.startsWith('1');
  }

  async queryExecInstr(): Promise<boolean> {
    const asked = ++this.asked;
    try {
      const text = await this.host.requests.queryExecInstr();
      if (asked !== this.asked) return true;
      runInAction(() => {
        this.isExecutingStr = text;
      });
      this.host.remember(text);
      return true;
    } catch (error) {
      processLog.info('[指令执行] [queryExecInstr] ', error);
      return false;
    }
  }

  /** Why it stays as it is, or ''. */
  async changeExecInstr(): Promise<string> {
    if (this.isBusy) return '';
    this.isBusy = true;
    try {
      await this.host.requests.changeExecInstr(`${this.isExecuting ? '0' : '1'}${this.isExecutingStr.slice(1)}`);
      return (await this.queryExecInstr()) ? '' : '已发送，最新状态未能查询';
    } catch (error) {
      processLog.info('[指令执行] [changeExecInstr] ', error);
      return error instanceof Error && error.message ? error.message : '没有应答';
    } finally {
      runInAction(() => {
        this.isBusy = false;
      });
    }
  }
}
