import { type Ask, type Clock, type Disposable, processLog, textOf } from '@ob/trade';
import { makeAutoObservable } from 'mobx';

// Has the firm fetch anew what an account may trade on credit. There is one of it in the window, so that all its buttons
// count down together and nobody asks twice.

export const idle = '同步标的';
export const running = '证券标的数据同步中...';
export const succeeded = '证券标的数据同步成功！';
export const failed = '证券标的数据同步失败！';
const LOG = ['[OPERATION]', 'SyncSubjectData'];

const SECONDS = 10;
const SECOND = 1000;

export interface SubjectSyncHost {
  readonly clock: Clock;
  /** Has the firm fetch the account's lists. */
  request(projectid: string): ReturnType<Ask>;
  /** The firm has them: loads them from there. False when they didn't come. */
  reload(projectid: string): Promise<boolean>;
}

export class SubjectSync {
  tip = '';
  fundname = '';
  private left = 0;
  private asked = 0;
  private timer: Disposable | undefined;

  constructor(private readonly host: SubjectSyncHost) {
    makeAutoObservable<this, 'host' | 'timer' | 'asked'>(this, { host: false, timer: false, asked: false });
  }

  get caption(): string {
    return this.left ? `${this.left}s` : idle;
  }

  get isIdle(): boolean {
    return this.left === 0;
  }

  /** False while one is on its way. */
  choose(fundname: string): boolean {
    if (!this.isIdle) return false;
    this.tip = '';
    this.fundname = fundname;
    return true;
  }

  async start(projectid: string): Promise<void> {
    if (!this.isIdle) return;
    const own = ++this.asked;
    this.tip = running;
    this.left = SECONDS;
    this.timer = this.host.clock.every(SECOND, () => this.count());
    const { errcode, errmsg } = await this.host.request(projectid);
    if (errcode !== 0) {
      processLog.info(...LOG, '[标的证券同步失败]', 'errno:', textOf(errcode), errmsg);
      if (own === this.asked) this.fail();
      return;
    }
    processLog.info(...LOG, '[标的证券同步成功]');
    const isLoaded = await this.host.reload(projectid);
    if (own !== this.asked) return;
    if (isLoaded) this.succeed();
    else this.fail();
  }

  private count(): void {
    this.left--;
    if (this.left) return;
    this.timer?.dispose();
    this.tip = this.tip === running ? failed : '';
  }

  private fail(): void {
    this.timer?.dispose();
    this.left = 0;
    this.tip = failed;
  }

  private succeed(): void {
    this.tip = succeeded;
    this.host.clock.after(SECOND, () => this.forget());
  }

  private forget(): void {
    if (this.tip === succeeded) this.tip = '';
  }
}
