import { entryOf, type LoadReport, loadCaption, statusMapping } from '../../../core/common/vocabulary/base-cache';

/** Tells the login window how far a load is, and remembers what failed. */
export class LoadingList {
  private readonly failures = new Map<string, LoadReport>();

  constructor(private readonly show: (report: LoadReport) => void) {}

  /** What could not be loaded, by the names that the user knows. */
  get failed(): string[] {
    return [...this.failures.values()].map((report) => loadCaption(entryOf(report)));
  }

  send(funcid: number, status: statusMapping, market?: string): void {
    const report = { funcid, status, market };
    const key = `${funcid}:${market}`;
    if (status === statusMapping.fail) this.failures.set(key, report);
    else this.failures.delete(key);
    this.show(report);
  }

  /** Items that have a name of their own. */
  customize(payload: NonNullable<LoadReport['payload']>): void {
    this.show({ type: 'customize', payload });
  }

  /** Shows a load from its begin to its end. `hasLoaded` reads its result. */
  async during<T>(
    isShown: boolean,
    funcid: number,
    load: Promise<T>,
    hasLoaded: (result: T, market?: string) => boolean,
    markets: readonly (string | undefined)[] = [undefined],
  ): Promise<T> {
    if (!isShown) return load;
    for (const market of markets) this.send(funcid, statusMapping.progressing, market);
    const show = (hasLoadedMarket: (market?: string) => boolean) => {
      for (const market of markets) {
        this.send(funcid, hasLoadedMarket(market) ? statusMapping.success : statusMapping.fail, market);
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
