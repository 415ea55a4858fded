import { host, User } from '@ob/renderer';
import {
  type Account,
  accountBusiFlag,
  add,
  asset_path_type,
  balanceForBuying,
  canTrade,
  type Disposable,
  DisposableStore,
  Emitter,
  PBDicts as F,
  isFrozen,
  nameOfBalance,
  numberOf,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import {
  type AccountChoice,
  accountChoices,
  confirm,
  type GridColumn,
  GridData,
  type GridRow,
  type GridSearch,
  GridSelected,
} from '@ob/ui';
import { action, computed, makeObservable, observable, observableRef, runInAction } from 'mobx';
import { tellOfCompliance } from '../../../confirm-popups/page/compliance-popups';
import { FundActivePopup } from '../../../confirm-popups/page/fund-active-popup';
import type { Asset } from '../../../data/common/account';
import { tradeCacheStore } from '../../../data/page/trade-data';
import { tradedAccounts } from '../../../data/page/traded-accounts';
import type { SelectedAccount, ShareholderCard } from '../../../rules/common/order-form';
import {
  ALL_ACCOUNTS,
  agencyStatus,
  chosenAccounts,
  frozenQuestion,
  judge,
  laymenNotice,
  type TickRules,
  tickKeyOf,
} from '../../common/account-ticks';
import type { AccountSelection } from '../../common/contracts';
import { showNotice } from './notice';

const OWN = 'ObTradeFundList';
const TICKED = 'ObTradeFundSelectedAccount';
const TICKED_CARDS = 'TradeFundSelectedAccount';
/** In ms. */
const ADD_UP_EVERY = 250;
const balances = [
  ...[F.FN_T1INSASSETAVL, F.EXT_FETCH_BALANCE, F.FN_NETASSET, F.FN_FULLASSET],
  ...[F.FN_EXT_FROZEN_BALANCE, F.FN_LONG_MKTVALUE],
];
const searchable = [F.FN_Ft_PROJECTNAME, F.FN_FUNDNAME, F.FN_EX_FUNDACCT, F.FN_PROJECTID, F.FN_SECUID];

export interface TradeAccountsOptions {
  /** The kinds of accounts that are listed. Without: those for shares and on credit. */
  readonly serving?: readonly string[] | undefined;
  /** Of these accounts, those that are listed. */
  admits?(account: Asset): boolean;
  /** Orders go to shareholder cards: each of an account's has a tick of its own. */
  cardsOf?(account: Asset): readonly AccountCard[];
  /** Whether it is ticked again the next time. */
  keepsTick?(account: Asset): boolean;
  isForProfessionals?(): boolean;
  /** Its page is for one account, whose name stands there: that is chosen again when its user has it back. */
  readonly isForOne?: boolean;
  /** Fields of their balances that are told where no order form says what each gets. */
  readonly figures?: readonly GridColumn[];
}

export interface AccountCard extends ShareholderCard {
  readonly accounttype?: unknown;
}

/** What can be ticked. */
interface Listed {
  readonly key: string;
  readonly asset: Asset;
  readonly card?: AccountCard;
}

const noFigures: readonly GridColumn[] = [];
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
  /** All accounts, for who works with some of them only: the others are neither listed nor ticked. */
  offered: readonly AccountChoice[] = [];
  private own: ReadonlySet<string> | undefined = undefined;
  private hasBegun = false;
  private pushes = 0;
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;
  private listed: ReadonlyMap<string, Listed> = new Map();
  private byProject: ReadonlyMap<string, readonly Listed[]> = new Map();
  private readonly settings;
  private readonly owned = new DisposableStore();

  /** Pages of the same `catalog` remember the same ticks. */
  constructor(
    readonly catalog: string,
    private readonly options: TradeAccountsOptions = {},
  ) {
    makeObservable<this, 'publish' | 'ids' | 'pushes' | 'own'>(this, {
      ...{ offered: observableRef, own: observableRef },
      ...{ accounts: observableRef, searched: observableRef, count: observableRef, pushes: observableRef },
      ...{ ids: computed, filter: computed, hidden: computed, publish: action },
    });
    this.settings = host.configs.getInstance(`${catalog}_TradeFund`, true, 'ObPlugin');
    this.begin();
    this.publish();
    for (const change of [storeEvent.AssetChange, storeEvent.StkholderChange])
      this.owned.add(tradeCacheStore.on(change, () => this.reload()));
    const addUp = throttle(() => runInAction(() => this.pushes++), systemClock, ADD_UP_EVERY);
    this.owned.add(
      tradeCacheStore.on<TradeRow[]>(storeEvent.FundProjectCombChange, (changed) => {
        const all = changed.flatMap((balance) => this.byProject.get(textOf(balance[F.FN_PROJECTID])) ?? []);
        this.rows.push(all.map(this.rowOf));
        addUp();
      }),
    );
  }

  untick(keys: readonly string[]): void {
    this.ticks.removeRows(keys);
    this.save();
  }

  isSelected(key: string): boolean {
    return this.ids.has(key);
  }

  setRate(key: string, rate: string): void {
    runInAction(() => this.rates.set(key, rate));
    this.publish();
  }

  canTrade(key: string): boolean {
    return canTrade(this.listed.get(key)?.asset, who());
  }

  /** An account with all its cards. */
  private keysOf = (accounts: readonly { projectid?: unknown }[]): string[] =>
    accounts.flatMap(({ projectid }) => (this.byProject.get(textOf(projectid)) ?? []).map(({ key }) => key));

  /** The user has ticked or unticked an account, or all of them. */
  async toggled(isAll = false): Promise<void> {
    const added = this.ticked().filter(({ key }) => !this.isSelected(key));
    const { frozen, inactive, laymen } = judge([...new Set(added.map(({ asset }) => asset))], this.rules);
    this.untick(this.keysOf([...frozen, ...inactive, ...laymen]));
    if (laymen.length) await showNotice(laymenNotice(laymen, isAll));
    if (inactive.length) await FundActivePopup.showWithGuide({ fundArr: inactive.map(idOf) });
    if (frozen.length) {
      const asked = added.filter(({ asset }) => frozen.includes(asset)).map(({ key }) => key);
      if (await confirm({ message: frozenQuestion(frozen.length, isAll) })) this.tick(asked);
      else if (isAll) this.ticks.clear();
      this.save();
    }
    tellOfCompliance(this.accounts.map(({ asset }) => asset.projectid));
  }

  /** Ticks this one alone. False when it isn't there, or can't trade: then none is ticked, but cards keep their ticks. */
  choose(wanted: unknown): boolean {
    const key = textOf(wanted);
    if (this.options.cardsOf && !this.canTrade(key)) return false;
    this.ticks.clear();
    this.save();
    if (!this.canTrade(key)) return false;
    this.search('');
    this.tick([key]);
    void this.toggled();
    return true;
  }

  isOwn(projectid: unknown): boolean {
    return this.own?.has(textOf(projectid)) ?? true;
  }

  /** The user works with these accounts alone. Who leaves none begins with all again the next time. */
  limitTo(ids: readonly string[]): void {
    const isAll = ids.length === this.offered.length;
    runInAction(() => (this.own = isAll ? undefined : new Set(ids)));
    this.settings.set(OWN, isAll || !ids.length ? ALL_ACCOUNTS : ids, true);
    this.load();
    this.save();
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
    const shows = (one: SelectedAccount) => filter?.onFilter?.(this.rowOf(this.listed.get(keyOf(one))!));
    return filter ? accounts.filter((one) => !shows(one)).length : 0;
  }

  /**
   * What these accounts can spend on securities of a market, and what that is called. Without a market it is the ordinary balance: by that
   * go baskets, new issues and what the firm describes.
   */
  moneyOf(chosen: readonly SelectedAccount[], market?: string): { readonly caption: string; readonly sum: number } {
    void this.pushes;
    const assets = [...new Set(chosen.map(({ asset }) => asset))];
    const fieldOf = (asset: Account) => (market ? balanceForBuying(asset, market) : F.FN_T1INSASSETAVL);
    const sum = add(0, ...assets.map((asset) => numberOf(asset.detail?.[fieldOf(asset)]) || 0));
    const [field = F.FN_T1INSASSETAVL, ...others] = new Set(assets.map(fieldOf));
    return { caption: others.length || field === F.FN_T1INSASSETAVL ? '可用' : nameOfBalance(field), sum };
  }

  dispose(): void {
    this.owned.dispose();
  }

  private get ids(): ReadonlySet<string> {
    return new Set(this.accounts.map(keyOf));
  }

  /** Asked only when the user ticks: forms read their accounts while they are made. */
  private get rules(): TickRules {
    return { ...who(), isForProfessionals: this.options.isForProfessionals?.() ?? false };
  }

  private tick(ids: readonly string[]): void {
    const able = ids.filter((id) => this.canTrade(id));
    // whether the list shows them or not
    this.ticks.removeRows(able);
    this.ticks.addRows(able, true);
  }

  private ticked(): Listed[] {
    return [...this.listed.values()].filter(({ key }) => this.ticks.isTicked(key));
  }

  /** As its user has left it. */
  private begin(): void {
    this.load((ids) => chosenAccounts(this.settings.get(OWN), ids));
    this.hasBegun = this.listed.size > 0;
    const stored = this.settings.get(this.storedAs);
    const { keepsTick = () => true } = this.options;
    const isKept = (key: string) => {
      const known = this.listed.get(key);
      return known !== undefined && keepsTick(known.asset);
    };
    this.tick((Array.isArray(stored) ? stored.map(textOf) : []).filter(isKept));
  }

  /**
   * An account may be gone, or may not trade any more. Where none was there yet, as cards come after the login, it begins only now. Who
   * has lost all of them finds none ticked when he has them again.
   */
  private reload(): void {
    if (this.hasBegun) this.load();
    else this.begin();
    const unable = this.ticked().filter(({ asset }) => !canTrade(asset, who()));
    this.ticks.removeRows(unable.map(({ key }) => key));
    this.publish();
  }

  private load(ownOf = (_ids: readonly string[]) => this.own): void {
    const { serving = forShares, admits = () => true, cardsOf } = this.options;
    const able = tradedAccounts().filter((account) => serving.includes(account.busiflag) && admits(account));
    const own = ownOf(able.map(idOf));
    runInAction(() => {
      this.own = own;
      // as in the list below it
      this.offered = accountChoices(able).sort((a, b) => Number(b.value) - Number(a.value));
    });
    const accounts = own ? able.filter((account) => own.has(idOf(account))) : able;
    const all = accounts.flatMap((asset): Listed[] =>
      cardsOf
        ? cardsOf(asset).map((card) => ({ key: tickKeyOf({ ...card, projectid: asset.projectid }), asset, card }))
        : [{ key: idOf(asset), asset }],
    );
    const before = [...this.listed.keys()];
    this.listed = new Map(all.map((one) => [one.key, one]));
    if (!this.options.isForOne) this.ticks.removeRows(before.filter((key) => !this.listed.has(key)));
    const byProject = new Map<string, Listed[]>();
    for (const one of all) byProject.set(idOf(one.asset), [...(byProject.get(idOf(one.asset)) ?? []), one]);
    this.byProject = byProject;
    runInAction(() => {
      this.count = all.length;
    });
    this.rows.replace(all.map(this.rowOf));
  }

  /** What is unknown stays so: it is no 0. */
  private rowOf = (one: Listed): GridRow => ({
    ...rowOf(one),
    ...Object.fromEntries(this.figures.map(({ title }) => [title, one.asset.detail?.[title]])),
  });

  get figures(): readonly GridColumn[] {
    return this.options.figures ?? noFigures;
  }

  private get storedAs(): string {
    return this.options.cardsOf ? TICKED_CARDS : TICKED;
  }

  private save(): void {
    this.publish();
    this.settings.set(this.storedAs, this.accounts.map(keyOf), true);
  }

  private publish(): void {
    this.accounts = this.ticked().map(({ key, asset, card }) => ({
      ...{ asset, rate: this.rates.get(key) },
      ...(card && { secuidInfo: card }),
    }));
    this.changed.fire();
  }
}

const who = () => ({ isAgency: User.isFreeAccoutUser() });
const idOf = ({ projectid }: { projectid?: unknown }): string => textOf(projectid);
const keyOf = ({ asset, secuidInfo }: SelectedAccount): string =>
  tickKeyOf({ projectid: asset.projectid, secuid: secuidInfo?.secuid });
const counters = new Map<string, string>(
  Object.entries(asset_path_type).map(([name, code]) => [code, name.toUpperCase()]),
);

function rowOf({ key, asset: account, card }: Listed): GridRow {
  const { projectid, projectname, fundname, exfundacct, fundacctstatus, pathtype, schemeNum, detail } = account;
  return {
    ...(card && { [F.FN_SECUID]: card.secuid, [F.FN_MARKET]: card.market, [F.FN_EX_ACCOUNTTYPE]: card.accounttype }),
    ...{ prof_flag: account['prof_flag'], kid: key, [F.FN_PROJECTID]: projectid, [F.FN_Ft_PROJECTNAME]: projectname },
    ...{ [F.FN_FUNDNAME]: fundname, [F.FN_EX_FUNDACCT]: exfundacct, [F.FN_EX_SCHEME_COUNT]: schemeNum },
    ...{ mm_status: agencyStatus(account), isFrozen: isFrozen(account), isCredit: account.isCreditAsset() },
    ...{ [F.FN_EX_ACCOUNT_STATUS]: fundacctstatus, [F.FN_TRADEDESK]: counters.get(pathtype) ?? pathtype },
    // unknown is not 0
    ...Object.fromEntries(balances.map((field) => [field, detail && (numberOf(detail[field]) || 0)])),
  };
}
