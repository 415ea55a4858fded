import { makeObservable, observable, runInAction } from 'mobx';
import { answerFault } from '../../backend/common/ask';
import { processLog } from '../../core/common/process-log';
import { textOf } from '../../core/common/trade/row';
import { type FundAccount, isSynced, type OverviewHost } from './fund-info';

const SECOND = 1000;
/** Counters that take longer aren't waited for. */
const LONGEST = 10 * SECOND;
/** From the counters' word until the firm has counted with it. */
const SETTLING = 3 * SECOND;

type RefreshHost = Pick<OverviewHost, 'clock' | 'sync' | 'serverGroupOf' | 'user' | 'refreshInterval'>;

/** Has the counters tell the firm how accounts stand, then asks the firm. Not again at once, whichever button is pressed. */
export class AccountRefresh {
  /** Seconds until somebody may ask again. */
  waitTime = 0;

  constructor(private readonly host: RefreshHost) {
    makeObservable(this, { waitTime: observable });
  }

  /** Gives why a counter refused, or ''. */
  async run(assets: readonly FundAccount[], refresh: () => void): Promise<string> {
    if (this.waitTime) return '';
    const { clock, sync, serverGroupOf, user, refreshInterval } = this.host;
    this.countDown(clock.passed() + refreshInterval() * SECOND);
    if (!isSynced(user())) {
      refresh();
      return '';
    }
    const late = clock.after(LONGEST, refresh);
    for (const { projectid, fundid, fundacct } of assets) {
      const servergroup = serverGroupOf(projectid);
      if (servergroup === undefined) continue;
      const { errcode, errmsg } = await sync({ fundid, fundacct, servergroup });
      if (!errcode) continue;
      // the firm is asked all the same, when it is time
      processLog.warn('[AccountRefresh] not synchronised:', textOf(fundacct), errcode, errmsg);
      return answerFault({ errcode, errmsg });
    }
    late.dispose();
    clock.after(SETTLING, refresh);
    return '';
  }

  private countDown(end: number): void {
    const { clock } = this.host;
    runInAction(() => {
      this.waitTime = Math.max(0, Math.ceil((end - clock.passed()) / SECOND));
    });
    if (this.waitTime) clock.after(SECOND, () => this.countDown(end));
  }
}
