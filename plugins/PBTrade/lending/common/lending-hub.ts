import { concurrency, type Day, Emitter, type TradeRow, textOf } from '@ob/trade';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';
import { chunksOf, contentOf, faultOf } from './connector';
import type { DurationOption } from './durations';
import type { LendingService } from './lending-service';

// What all screens of borrowed securities share: who may borrow, rates that were asked for before, and what one of them
// tells the others.

const GROUP = 50;
const AT_ONCE = 5;

export const NOT_OPEN = '所选产品账户尚未开通Stavel服务，请联系您的客户经理';

export interface LendingAccount {
  readonly projectid: unknown;
  readonly custid?: unknown;
  readonly exfundacct?: unknown;
  readonly fundname: string;
  readonly projectname: string;
  isCreditAsset(): boolean;
}

/** A credit account to choose from. */
export interface LendingAccountOption {
  readonly value: string;
  readonly custid: string;
  readonly label: string;
  readonly exfundacct: string;
}

export interface LendingSecurity {
  readonly stkcode: string;
  readonly market: string;
  readonly name: string;
}

/** What of a source goes into the form. */
export interface LendingStock {
  readonly stock: LendingSecurity;
  readonly demandNum: unknown;
  readonly durations?: readonly DurationOption[];
  readonly clientId?: string;
  /** From when on it can be had. */
  readonly beginDate?: Day;
}

export class LendingHub {
  /** By client, security and days, joined by "-". */
  readonly rates = new Map<string, TradeRow>();
  clientWhiteList: ReadonlyMap<string, TradeRow> = new Map();
  /** Why the list of borrowers isn't whole. Observable. */
  whiteListState: 'unasked' | 'loading' | 'failed' | 'loaded' = 'unasked';
  /** Applications have changed: who shows them asks anew. */
  readonly refreshApplyDetailData = new Emitter<void>();
  readonly lendingStockCode = new Emitter<LendingStock>();
  readonly detailTabSwitchEvent = new Emitter<{ readonly tabIndex: number }>();
  private asked = 0;
  /** Of whom the lender was asked last. */
  private clients: ReadonlySet<string> = new Set();

  constructor(
    private readonly service: Pick<LendingService, 'queryBorrowerWhiteList'>,
    private readonly accounts: () => readonly LendingAccount[],
  ) {
    makeObservable(this, { clientWhiteList: observableRef, whiteListState: observableRef, isWhiteListKnown: computed });
  }

  getAssetsList(): LendingAccountOption[] {
    return this.accounts()
      .filter((account) => account.isCreditAsset())
      .map(({ projectid, custid, exfundacct, fundname, projectname }) => ({
        ...{ value: textOf(projectid), custid: textOf(custid), exfundacct: textOf(exfundacct) },
        label: `${textOf(exfundacct)} ${fundname}/${projectname}`,
      }));
  }

  get isWhiteListKnown(): boolean {
    return this.whiteListState === 'loaded';
  }

  /** Of all credit accounts. What a group that failed would have told stays unknown. */
  async fetchAllBorrowerQuery(): Promise<void> {
    const question = ++this.asked;
    const clients = [...new Set(this.getAssetsList().map(({ custid }) => custid))];
    this.clients = new Set(clients);
    runInAction(() => (this.whiteListState = 'loading'));
    const results = await concurrency(
      chunksOf(clients, GROUP).map((group) => () => this.service.queryBorrowerWhiteList({ client: group.join() })),
      AT_ONCE,
    );
    if (question !== this.asked) return;
    const records = results.flatMap((result) => (faultOf(result) ? [] : contentOf(result)));
    const known = records.map((record) => [textOf(record['clientId']), record] as const);
    const hasFailed = results.some(faultOf);
    runInAction(() => {
      this.clientWhiteList = new Map(hasFailed ? [...this.clientWhiteList, ...known] : known);
      this.whiteListState = hasFailed ? 'failed' : 'loaded';
    });
  }

  /** For a client whose account has come since, and when nobody could be asked before. */
  askAnew(clientId: string): void {
    if (this.whiteListState === 'failed' || (clientId && !this.clients.has(clientId)))
      void this.fetchAllBorrowerQuery();
  }

  clearWhiteList(): void {
    this.asked++;
    runInAction(() => {
      this.clientWhiteList = new Map();
      this.whiteListState = 'unasked';
    });
  }

  clearRates(): void {
    this.rates.clear();
  }

  setRates(key: string, record: TradeRow): void {
    this.rates.set(key, record);
  }

  /** Who hasn't signed with the lender can't borrow. While that isn't known, the lender decides. */
  isRefused(clientId: string): boolean {
    return this.isWhiteListKnown && this.clients.has(clientId) && !this.clientWhiteList.has(clientId);
  }

  checkWhiteListErrorMsg(clientId: string): string {
    if (this.clientWhiteList.has(clientId)) return '';
    if (this.whiteListState === 'loaded') return NOT_OPEN;
    if (this.whiteListState === 'failed') return '未能查询所选产品账户是否开通Stavel服务，由Stavel平台核对';
    return '正在查询所选产品账户是否开通Stavel服务...';
  }
}
