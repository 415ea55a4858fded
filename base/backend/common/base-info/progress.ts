import { entryOf, type LoadReport, loadCaption, statusMapping } from '../../../core/common/vocabulary/base-cache';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';

/** Names of loads that the login window does not list. Their failures are told all the same. */
const unlisted = new Map<number, string>([
  [PB_LBM.QUERY_RISKREITS, 'REITs风险证券'],
  [PB_LBM.MONITOR_STOCK_QUERY, '重点监控证券'],
  [PB_LBM.ORDER_MONITOR_STOCK_QUERY, '下单重点证券'],
  [PB_LBM.PELLMAR_RISK_QUERY, '合规风险证券'],
  [PB_LBM.ORDER_SPLIT_PARAMS_QUERY, '拆单设置'],
]);

/** What only the pages of traders read. */
const forTraders = new Set<number | undefined>([
  ...[PB_LBM.QUERY_WORK_FLOW_ONLINE, PB_LBM.CONTINUOUS_AUCTION_TIME, PB_LBM.ORDER_SPLIT_PARAMS_QUERY],
  ...[PB_LBM.QUERY_RISKREITS, PB_LBM.MONITOR_STOCK_QUERY, PB_LBM.ORDER_MONITOR_STOCK_QUERY, PB_LBM.PELLMAR_RISK_QUERY],
]);

/** Whether a load is shown from its begin to its end, or only told when it fails. */
export type Shown = boolean | 'failure';

/** Tells the login window how far a load is, and remembers what failed. */
export class LoadingList {
  private readonly failures = new Map<string, LoadReport>();

  constructor(
    private readonly show: (report: LoadReport) => void,
    private readonly isBackOffice = false,
  ) {}

  /** What could not be loaded, by the names that the user knows. The back office misses nothing that is for traders. */
  get failed(): string[] {
    return [...this.failures.values()]
      .filter(({ funcid }) => !(this.isBackOffice && forTraders.has(funcid)))
      .map((report) => unlisted.get(Number(report.funcid)) ?? loadCaption(entryOf(report)));
  }

  send(funcid: number, status: statusMapping, market?: string, isShown: Shown = true): void {
    const report = { funcid, status, market };
    const key = `${funcid}:${market}`;
    if (status === statusMapping.fail) this.failures.set(key, report);
    else this.failures.delete(key);
    if (isShown === true) this.show(report);
  }

  /** Items that have a name of their own. */
  customize(payload: NonNullable<LoadReport['payload']>): void {
    this.show({ type: 'customize', payload });
  }

  /** Shows a load from its begin to its end. `hasLoaded` reads its result. */
  async during<T>(
    isShown: Shown,
    funcid: number,
    load: Promise<T>,
    hasLoaded: (result: T, market?: string) => boolean,
    markets: readonly (string | undefined)[] = [undefined],
  ): Promise<T> {
    if (!isShown) return load;
    for (const market of markets) this.send(funcid, statusMapping.progressing, market, isShown);
    const show = (hasLoadedMarket: (market?: string) => boolean) => {
      for (const market of markets) {
        this.send(funcid, hasLoadedMarket(market) ? statusMapping.success : statusMapping.fail, market, isShown);
      }
    };
    try {
      const result = await load;
      show((market) => hasLoaded(result, market));
      return result;
    } catch (error) {
      show(() => false);
      throw error;
    }
  }
}
