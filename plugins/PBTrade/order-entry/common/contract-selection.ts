import {
  type Account,
  add,
  asset_path_type,
  CashType,
  type Clock,
  contractCellClass,
  contractColumns,
  contractOrders,
  contractType,
  contractValues,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  GridSelected,
  type ListDescription,
  ListPage,
  type ListSource,
  numberOf,
  opTypeConst,
  type RowHost,
  type SourceTarget,
  storeEvent,
  Throttler,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';
import type { SearchFilterCatalog, SearchFilterKey } from '../../lists/common/filters';
import { isUnpaid } from '../../rules/common/credit-calc';

// The contracts that an order can give back, and those of them that its user has ticked. A ticked contract is one only
// while it is in the list: what left it comes back without its tick.

export interface ContractHost {
  readonly clock: Clock;
  readonly cache: Pick<TradeCacheStore, 'getCreditContract' | 'on'>;
  readonly rows: RowHost;
  catalog(name: string): SearchFilterCatalog;
  /** Contracts that a counter keeps to itself. It throws when the counter doesn't say. */
  query(account: Account, isSecurities: boolean): Promise<readonly TradeRow[]>;
}

/** Whose contracts are meant, and of which security. */
export interface ContractWish {
  readonly accounts: readonly Account[];
  readonly market?: string | undefined;
  readonly stkcode?: string | undefined;
}

const { ContractBuy, ContractSale } = opTypeConst;
/** What each kind of order gives back. */
export const contractTypes: Readonly<Record<string, readonly string[]>> = {
  [ContractBuy]: [contractType.securities],
  [ContractSale]: [contractType.financing, contractType.other],
};
const CHECK_EVERY = 250;
/** A counter is not asked for each of many matches. */
const ASK_EVERY = 2000;

const isKept = ({ pathtype }: Account) => pathtype === asset_path_type.ATP;
const keyOf = (row: TradeRow) => textOf(row[F.FN_KID]);

export class CreditContractSelectStore implements ListSource {
  /** For the grid. */
  readonly ticks = new GridSelected();
  readonly page: ListPage;
  /** The list is open, and not only its head. */
  showFlag = true;
  private offered: ReadonlyMap<string, TradeRow> = new Map();
  /** By account. */
  private readonly queried = new Map<string, readonly TradeRow[]>();
  private wish: ContractWish = { accounts: [] };
  private target: SourceTarget | undefined;
  /** Counts the questions; and which of them has told an account's. */
  private asked = 0;
  private readonly toldBy = new Map<string, number>();
  private questions = new Throttler();
  private chosenType = '';

  constructor(
    readonly businessType: string,
    readonly opType: string,
    private readonly host: ContractHost,
  ) {
    const name = `${businessType}_${opType}`;
    const catalog = host.catalog(name);
    this.page = new ListPage(this.describe(name), catalog);
    this.chosenType = this.filteredType;
    makeObservable<this, 'offered' | 'chosenType'>(this, {
      ...{ offered: observableRef, showFlag: observableRef, chosenType: observableRef },
      ...{ selected: computed, unrepaidContractQty: computed, totalUnrepaidContractAmt: computed },
    });
    catalog.event.on('update', () => runInAction(() => (this.chosenType = this.filteredType)));
  }

  get isBuy(): boolean {
    return this.opType === ContractBuy;
  }

  /** The ticked contracts that the filters let through. */
  get selected(): readonly TradeRow[] {
    const { offered, ticks } = this;
    return ticks.keys.map((key) => offered.get(key)).filter((row) => row !== undefined);
  }

  get unrepaidContractQty(): number {
    return sumOf(this.selected, F.FN_UNREPAID_CONTRACT_QTY);
  }

  get totalUnrepaidContractAmt(): number {
    return sumOf(this.selected, F.FN_TOTAL_UNREPAID_CONTRACT_AMT);
  }

  /** Everybody's securities, or those that were kept for the account: one order gives back one kind. */
  get cashType(): string {
    return this.chosenType || CashType.NORMAL_CASH;
  }

  toggleShow(): void {
    runInAction(() => (this.showFlag = !this.showFlag));
  }

  /** Lists the contracts of other accounts, or of another security. */
  offer(wish: ContractWish): void {
    const known = new Set(this.wish.accounts.map(({ projectid }) => textOf(projectid)));
    const isOther =
      wish.accounts.length !== known.size || wish.accounts.some((one) => !known.has(textOf(one.projectid)));
    this.wish = wish;
    this.list();
    if (isOther) void this.query(true);
  }

  /** For as long as an order with chosen contracts is seen. */
  watch(): Disposable {
    const { cache, clock } = this.host;
    const watching = new DisposableStore();
    watching.add(
      cache.on(
        storeEvent.CalcCreditContractChange,
        throttle(() => this.list(), clock, CHECK_EVERY),
      ),
    );
    watching.add(
      cache.on(
        storeEvent.CalcMatchChange,
        throttle(() => void this.query(), clock, ASK_EVERY),
      ),
    );
    void this.query();
    return watching;
  }

  /** What counters keep to themselves, as it is now: interest of another day is owed. It rejects when one doesn't say. */
  async renew(): Promise<void> {
    const fault = await this.query();
    if (fault) throw new Error(fault);
  }

  open(target: SourceTarget) {
    this.target = target;
    target.rows.replace([...this.offered.values()]);
    return { reload: () => void this.query(), dispose: () => (this.target = undefined) };
  }

  private get filteredType(): string {
    return textOf(this.page.search.getValue('designatedConstractType'));
  }

  private list(): void {
    const offered = new Map<string, TradeRow>();
    const accounts = new Map(this.wish.accounts.map((account) => [textOf(account.projectid), account]));
    for (const row of this.host.cache.getCreditContract().values()) {
      const account = accounts.get(textOf(row[F.FN_PROJECTID]));
      if (account && !isKept(account) && this.fits(row)) offered.set(keyOf(row), row);
    }
    for (const id of accounts.keys()) {
      for (const row of this.queried.get(id) ?? []) if (this.fits(row)) offered.set(keyOf(row), row);
    }
    const gone = [...this.offered.keys()].filter((key) => !offered.has(key));
    this.ticks.removeRows(gone);
    runInAction(() => (this.offered = offered));
    for (const key of gone) this.target?.rows.remove(key);
    this.target?.rows.push([...offered.values()]);
  }

  private fits(row: TradeRow): boolean {
    const { market, stkcode } = this.wish;
    if (!contractTypes[this.opType]?.includes(textOf(row[F.FN_CONTRACT_TYPE]))) return false;
    if (!isUnpaid(row)) return false;
    // a loan can be repaid by the sale of anything
    return !this.isBuy || !stkcode || (row[F.FN_STKCODE] === stkcode && row[F.FN_MARKET] === market);
  }

  /**
   * Answers why some of them are not known. Accounts trade all the time: a counter is heard before it is asked again, or a slow
   * one never would be. Those of other accounts don't wait for that.
   */
  private query(isOther = false): Promise<string> {
    if (isOther) this.questions = new Throttler();
    return this.questions.queue(() => this.ask());
  }

  private async ask(): Promise<string> {
    const asked = ++this.asked;
    const accounts = this.wish.accounts.filter(isKept);
    if (!accounts.length) {
      this.target?.tell('');
      return '';
    }
    const answers = await Promise.allSettled(accounts.map((account) => this.host.query(account, this.isBuy)));
    const failed = answers.find((answer) => answer.status === 'rejected');
    for (const [at, answer] of answers.entries()) {
      const id = textOf(accounts[at]!.projectid);
      if (answer.status === 'rejected' || (this.toldBy.get(id) ?? 0) > asked) continue;
      this.queried.set(id, answer.value);
      this.toldBy.set(id, asked);
    }
    this.list();
    const fault = failed ? `合约查询失败：${failed.reason instanceof Error ? failed.reason.message : ''}` : '';
    if (asked === this.asked) this.target?.tell(fault);
    return fault;
  }

  private describe(name: string): ListDescription<SearchFilterKey> {
    const { rows } = this.host;
    return {
      ...{
        name: `${name}_DataInfoGridEx`,
        source: this,
        columns: pickedColumns(this.isBuy),
        values: contractValues(rows),
      },
      ...{ orders: contractOrders(rows), cellClass: contractCellClass },
      filters: this.isBuy
        ? ['designatedConstractType', 'designatedConstractOpenDate']
        : ['designatedConstractOpenDate'],
      sort: { sortKey: F.FN_ORDERDATE, asc: true },
      group: (row) => ({ group: true, id: textOf(row[F.FN_FUNDID]) }),
      groupValues: ([first]) => ({ [F.FN_FUNDNAME]: textOf(rows.account(first?.[F.FN_PROJECTID])?.fundname) }),
      empty: this.isBuy ? '所选账户没有该证券的待还融券合约' : '所选账户没有待还的融资合约',
    };
  }
}

/** There is little room beside a form: what its own list says already is there for who chooses it. */
function pickedColumns(isBuy: boolean) {
  const shown = new Set<string>([
    ...[F.FN_FUNDNAME, F.FN_PROJECTNAME, F.FN_ORDERDATE, F.FN_CONTRACT_SNO, F.FN_STKCODE, F.FN_STKNAME],
    ...[F.FN_MATCHPRICE, F.FN_CONTRACT_STATUS, F.FN_END_DATE],
    isBuy ? F.FN_UNREPAID_CONTRACT_QTY : F.FN_UNREPAID_CONTRACT_AMT,
  ]);
  return contractColumns.map((column) => (shown.has(column.title) ? column : { ...column, hide: true }));
}

const sumOf = (rows: readonly TradeRow[], field: string) => add(0, ...rows.map((row) => numberOf(row[field]) || 0));
