import { accountNameOf, type Disposable, type Event, type TradeRow, textOf } from '@ob/trade';
import type { AccountLoadsHost } from './account-loads';
import type { PidDataReloader } from './pid-data-reloader';
import type { TradeCacheStore } from './trade-cache-store';

/** Of accounts that are taken away together. */
const MOST_NAMED = 3;
const TRIES = 3;

export interface OwnAccountsHost {
  readonly cache: TradeCacheStore;
  /** The day's records. */
  readonly loads: {
    readonly onUnheard: Event<readonly string[]>;
    loadProjects(projects: readonly string[]): Promise<boolean>;
  };
  readonly reloader: Pick<PidDataReloader, 'miss' | 'reloadMsgData' | 'forget'>;
  /** Those that the user may order for. */
  traded(): readonly unknown[];
  /** Others now, and views hear of them. */
  setTraded(projects: readonly unknown[]): void;
  /** He may trade the same as before, and has others, or one of them was frozen or activated. */
  tellViews(): void;
  tellTrouble(text: string): void;
}

/** What follows when the firm gives a user accounts, takes them from him or bars him from trading them. */
export class OwnAccounts implements Pick<AccountLoadsHost, 'addAccounts' | 'loseAccounts' | 'barAccounts'> {
  constructor(private readonly host: OwnAccountsHost) {}

  /** An account that the firm has stopped telling of is told of again. */
  start(): Disposable {
    const { cache, loads, reloader } = this.host;
    return loads.onUnheard((projects) => {
      const own = projects.filter((projectid) => cache.asset(projectid));
      // when they don't come their user decides
      if (own.length) void this.load(own, () => reloader.miss(own));
    });
  }

  /** The records of these alone. `missing` hears when they don't come. */
  load(projects: readonly string[], missing = () => {}): Promise<void> {
    const { cache, loads } = this.host;
    return cache.loadApart(projects, async () => {
      for (let tries = 0; tries < TRIES; tries++) {
        if (await loads.loadProjects(projects)) return true;
        // that brings them as well
        if (cache.isLoading) return false;
      }
      missing();
      return false;
    });
  }

  readonly addAccounts = (accounts: readonly TradeRow[]): void => {
    const { cache, reloader, traded, setTraded, tellViews } = this.host;
    const known = new Set(traded().map(textOf));
    const isNew = ({ projectid, operflag }: TradeRow) => textOf(operflag) === '1' && !known.has(textOf(projectid));
    const more = cache.getAsset().filter(isNew);
    if (more.length) setTraded([...traded(), ...more.map(({ projectid }) => projectid)]);
    else tellViews();
    if (!accounts.length) return;
    const given = accounts.map(({ projectid }) => textOf(projectid));
    // what is there of one that was taken away for a while is from before that
    for (const projectid of given) cache.forgetHoldings(projectid);
    reloader.miss(given);
    reloader.reloadMsgData();
  };

  readonly loseAccounts = (accounts: readonly TradeRow[]): void => {
    const { cache, reloader, tellTrouble } = this.host;
    this.endTrade(accounts);
    const lost = accounts.map(({ projectid }) => textOf(projectid));
    cache.loseRecords(lost);
    reloader.forget(lost);
    tellTrouble(
      `您已没有${namesOf(accounts)}的权限，其指令、委托、成交、持仓和条件单不再显示，但可能仍在后台执行。如需处理请联系有权限的人员。`,
    );
  };

  readonly barAccounts = (accounts: readonly TradeRow[]): void => {
    this.endTrade(accounts);
    this.host.tellTrouble(
      `您已没有${namesOf(accounts)}的交易权限，只能查看。其委托、算法和条件单可能仍在后台执行，如需处理请联系有权限的人员。`,
    );
  };

  /** None of these is offered for an order any more: he may have one back only to look at it. */
  private endTrade(accounts: readonly TradeRow[]): void {
    const { traded, setTraded } = this.host;
    const ended = new Set(accounts.map(({ projectid }) => textOf(projectid)));
    setTraded(traded().filter((projectid) => !ended.has(textOf(projectid))));
  }
}

function namesOf(accounts: readonly TradeRow[]): string {
  const names = accounts.slice(0, MOST_NAMED).map(accountNameOf).join('、');
  return accounts.length > MOST_NAMED ? `${names}等${accounts.length}个账户` : names;
}
