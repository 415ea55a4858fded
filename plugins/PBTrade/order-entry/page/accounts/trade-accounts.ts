import { host, User } from '@ob/renderer';
import {
  accountBusiFlag,
  add,
  asset_path_type,
  type Disposable,
  DisposableStore,
  Emitter,
  PBDicts as F,
  numberOf,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import { confirm, GridData, type GridRow, type GridSearch, GridSelected } from '@ob/ui';
import { action, computed, makeObservable, observable, observableRef, runInAction } from 'mobx';
import { tellOfCompliance } from '../../../confirm-popups/page/compliance-popups';
import { FundActivePopup } from '../../../confirm-popups/page/fund-active-popup';
import type { Asset } from '../../../data/common/account';
import { tradeCacheStore } from '../../../data/page/trade-data';
import type { SelectedAccount } from '../../../rules/common/order-form';
import { canTrade, frozenQuestion, isFrozen, judge, laymenNotice, type TickRules } from '../../common/account-ticks';
import type { AccountSelection } from '../../common/contracts';
import { showNotice } from './notice';

const TICKED = 'ObTradeFundSelectedAccount';
/** In ms. */
const ADD_UP_EVERY = 250;
const balances = [F.FN_T1INSASSETAVL, F.EXT_FETCH_BALANCE, F.FN_NETASSET, F.FN_FULLASSET];
const searchable = [F.FN_Ft_PROJECTNAME, F.FN_FUNDNAME, F.FN_EX_FUNDACCT, F.FN_PROJECTID];

export interface TradeAccountsOptions {
  /** The kinds of accounts that are listed. Without: those for shares and on credit. */
  readonly serving?: readonly string[] | undefined;
  isForProfessionals?(): boolean;
}
const forShares = [accountBusiFlag.stock, accountBusiFlag.credit];

/**
 * The accounts of an order page, and those of them that its orders are for. An account is one of these once its user has
 * answered what there is to ask, not before: keys may send an order while a question is open.
 */
export class TradeAccounts implements AccountSelection, Disposable {
  readonly rows = new GridData();
  private readonly ticks = new GridSelected();
  /** For the grid. */
  readonly map = { selected: this.ticks };
  /** Parts of a shared quantity by account. */
  readonly rates = observable.map<string, string>();
  accounts: readonly SelectedAccount[] = [];
  searched = '';
  /** How many there are to choose from. */
  count = 0;
  private pushes = 0;
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;
  private listed: ReadonlyMap<string, Asset> = new Map();
  private readonly settings;
  private readonly owned = new DisposableStore();

  /** Pages of the same `catalog` remember the same ticks. */
  constructor(
    readonly catalog: string,
    private readonly options: TradeAccountsOptions = {},
  ) {
    makeObservable<this, 'publish' | 'ids' | 'pushes'>(this, {
      ...{ accounts: observableRef, searched: observableRef, count: observableRef, pushes: observableRef },
      ...{ ids: computed, filter: computed, hidden: computed, available: computed, publish: action },
    });
    this.settings = host.configs.getInstance(`${catalog}_TradeFund`, true, 'ObPlugin');
    this.load();
    const stored = this.settings.get(TICKED);
    this.tick(Array.isArray(stored) ? stored.map(textOf) : []);
    this.publish();
    this.owned.add(tradeCacheStore.on(storeEvent.AssetChange, () => this.reload()));
    const addUp = throttle(() => runInAction(() => this.pushes++), systemClock, ADD_UP_EVERY);
    this.owned.add(
      tradeCacheStore.on<TradeRow[]>(storeEvent.FundProjectCombChange, (changed) => {
        const accounts = changed.flatMap((balance) => this.listed.get(textOf(balance[F.FN_PROJECTID])) ?? []);
        this.rows.push(accounts.map(rowOf));
        addUp();
      }),
    );
  }

  untick(projectids: readonly unknown[]): void {
    this.ticks.removeRows(projectids.map(textOf));
    this.save();
  }

  isSelected(projectid: unknown): boolean {
    return this.ids.has(textOf(projectid));
  }

  setRate(projectid: string, rate: string): void {
    runInAction(() => this.rates.set(projectid, rate));
    this.publish();
  }

  canTrade(projectid: unknown): boolean {
    return canTrade(this.listed.get(textOf(projectid)), this.rules);
  }

  /** The user has ticked or unticked an account, or all of them. */
  async toggled(isAll = false): Promise<void> {
    const added = this.ticked().filter((account) => !this.isSelected(account.projectid));
    const { frozen, inactive, laymen } = judge(added, this.rules);
    this.untick([...frozen, ...inactive, ...laymen].map(keyOf));
    if (laymen.length) await showNotice(laymenNotice(laymen, isAll));
    if (inactive.length) await FundActivePopup.showWithGuide({ fundArr: inactive.map(keyOf) });
    if (frozen.length) {
      if (await confirm({ message: frozenQuestion(frozen.length, isAll) })) this.tick(frozen.map(keyOf));
      else if (isAll) this.ticks.clear();
      this.save();
    }
    tellOfCompliance(this.accounts.map(({ asset }) => asset.projectid));
  }

  /** Ticks this account alone. False when it isn't there, or can't trade: then none is ticked. */
  choose(projectid: unknown): boolean {
    this.ticks.clear();
    this.save();
    if (!this.canTrade(projectid)) return false;
    this.search('');
    this.tick([textOf(projectid)]);
    void this.toggled();
    return true;
  }

  /** Lists the accounts that have this text in their names or numbers. The others stay ticked, or not. */
  search(text: string): void {
    runInAction(() => {
      this.searched = text;
    });
  }

  /** For the grid. */
  get filter(): GridSearch | undefined {
    const text = this.searched.trim().toLowerCase();
    const isFound = (row: GridRow) => searchable.some((field) => textOf(row[field]).toLowerCase().includes(text));
    return text ? { onFilter: isFound } : undefined;
  }

  /** Ticked accounts that the list doesn't show. */
  get hidden(): number {
    const { filter, accounts } = this;
    return filter ? accounts.filter(({ asset }) => !filter.onFilter?.(rowOf(asset as Asset))).length : 0;
  }

  /** What the ticked accounts can spend. */
  get available(): number {
    void this.pushes;
    return add(0, ...this.accounts.map(({ asset }) => numberOf(asset.detail?.[F.FN_T1INSASSETAVL]) || 0));
  }

  dispose(): void {
    this.owned.dispose();
  }

  private get ids(): ReadonlySet<string> {
    return new Set(this.accounts.map(({ asset }) => keyOf(asset)));
  }

  private get rules(): TickRules {
    return { isAgency: User.isFreeAccoutUser(), isForProfessionals: this.options.isForProfessionals?.() ?? false };
  }

  private tick(ids: readonly string[]): void {
    const able = ids.filter((id) => this.canTrade(id));
    // whether the list shows them or not
    this.ticks.removeRows(able);
    this.ticks.addRows(able, true);
  }

  private ticked(): Asset[] {
    return [...this.listed.values()].filter((account) => this.ticks.isTicked(keyOf(account)));
  }

  /** An account may be gone, or may not trade any more. */
  private reload(): void {
    this.load();
    const unable = this.ticked().filter((account) => !canTrade(account, this.rules));
    this.ticks.removeRows(unable.map(keyOf));
    this.publish();
  }

  private load(): void {
    const mayTrade = new Set(User.PB_CANTRADEPID.map(textOf));
    const { serving = forShares } = this.options;
    const accounts = tradeCacheStore
      .getAsset()
      .filter((account) => serving.includes(account.busiflag) && mayTrade.has(keyOf(account)));
    this.listed = new Map(accounts.map((account) => [keyOf(account), account]));
    runInAction(() => {
      this.count = accounts.length;
    });
    this.rows.replace(accounts.map(rowOf));
  }

  private save(): void {
    this.publish();
    this.settings.set(
      TICKED,
      this.accounts.map(({ asset }) => keyOf(asset)),
      true,
    );
  }

  private publish(): void {
    this.accounts = this.ticked().map((asset) => ({ asset, rate: this.rates.get(keyOf(asset)) }));
    this.changed.fire();
  }
}

const keyOf = ({ projectid }: { projectid?: unknown }): string => textOf(projectid);
const counters = new Map<string, string>(
  Object.entries(asset_path_type).map(([name, code]) => [code, name.toUpperCase()]),
);

function rowOf(account: Asset): GridRow {
  const { projectid, projectname, fundname, exfundacct, fundacctstatus, pathtype, schemeNum, detail } = account;
  return {
    ...{ kid: keyOf(account), [F.FN_PROJECTID]: projectid, [F.FN_Ft_PROJECTNAME]: projectname },
    ...{ [F.FN_FUNDNAME]: fundname, [F.FN_EX_FUNDACCT]: exfundacct, [F.FN_EX_SCHEME_COUNT]: schemeNum },
    ...{ isFrozen: isFrozen(account), isCredit: account.isCreditAsset() },
    ...{ [F.FN_EX_ACCOUNT_STATUS]: fundacctstatus, [F.FN_TRADEDESK]: counters.get(pathtype) ?? pathtype },
    // unknown is not 0
    ...Object.fromEntries(balances.map((field) => [field, detail && (numberOf(detail[field]) || 0)])),
  };
}
