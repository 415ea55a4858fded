/*
 * Keeps the panel stores behind a screen of books and fits them to the saved settings. A page
 * takes its wall from plusWall or amaWall, calls show and pause as it comes and goes, and hands
 * changed settings on through change. Stores are made when first asked for, and reach quotes, the
 * clock and the preferences through the object that hostOf builds. Settings are read from the
 * preferences again, so they must be saved there before change is called.
 */
import { api, CacheStore, host, StockRealtime, serverClock } from '@ob/renderer';
import type { Level2Hub, Level2Login } from '@ob/trade';
import {
  ActionTypes,
  cachedQuoteOf,
  fixMarket,
  isRecord,
  marketType,
  type QuoteRecord,
  systemClock,
  type TradeRow,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { tradeCacheStore } from '../../data/page/trade-data';
import { perUser } from '../../data/page/user';
import { type BookScreen, bookScreens, type PanelSettings, panelSettings } from '../common/panel-settings';
import { type KnownPicture, Level2PanelStore, type PanelHost, type ShownStock } from '../common/panel-store';
import { amaL2QuoteSub, isOpeningAuction, l2QuoteSub, level2AmaLogin, level2Login } from './level2';

// The panels of each screen of books, with what the user has set for them.

const { sh, sz } = marketType;

export class BookWall {
  settings: PanelSettings;
  private isShown = false;
  private readonly stores = new Map<string, Level2PanelStore>();
  /**
   * One map for the whole wall: the stores share it through hostOf, and clearInstance leaves it
   * alone.
   */
  private readonly known = new Map<string, KnownPicture>();

  constructor(
    readonly screen: BookScreen,
    readonly hub: Level2Hub,
    readonly login: Level2Login,
  ) {
    this.settings = this.read();
    // Only replacing the object is observed, so settings must be swapped whole, as change does,
    // and not altered in place.
    makeObservable(this, { settings: observableRef });
  }

  /** What the action says that changes them. */
  get action(): ActionTypes {
    return this.screen.isPlus ? ActionTypes.CHANGE_L2PLUS_PANELINFO : ActionTypes.CHANGE_LV2_PANELINFO;
  }

  /** In their order, each with the security that it had before. */
  get panels(): readonly Level2PanelStore[] {
    // Reading this makes the stores that are still missing. With num at 3 the ids end in 0, 1 and
    // 2.
    return Array.from({ length: this.settings.num }, (_, at) => this.getInstance(`${this.screen.panelId}${at}`));
  }

  getInstance(panelId: string): Level2PanelStore {
    const known = this.stores.get(panelId);
    if (known) return known;
    const store = new Level2PanelStore(panelId, this.screen, this.hostOf());
    const stocks = this.stored['everyPanelStock'];
    const stock = isRecord(stocks) ? stocks[panelId] : undefined;
    // The store isn't in the map yet, so a keep that is called meanwhile doesn't write back what
    // was just read.
    if (isShownStock(stock)) store.initPbStock(stock);
    this.stores.set(panelId, store);
    return store;
  }

  /** Changed settings hold for all of them at once. */
  change({ isNeedResub }: TradeRow): void {
    runInAction(() => {
      this.settings = this.read();
    });
    // This makes the added panels; what the map holds beyond the wanted ones is cleared. From 6
    // panels to 4, those ending in 4 and 5 go. A Map allows deleting while it is iterated.
    const wanted = new Set(this.panels);
    for (const [panelId, store] of this.stores) {
      if (wanted.has(store)) {
        if (isNeedResub) store.subAction();
      } else this.clearInstance(panelId);
    }
    if (this.isShown) this.show();
  }

  clearInstance(panelId: string): void {
    this.stores.get(panelId)?.dispose();
    this.stores.delete(panelId);
  }

  /** For as long as somebody looks at them. */
  show(): void {
    this.isShown = true;
    for (const store of this.panels) store.resume();
  }

  pause(): void {
    this.isShown = false;
    // Goes over the map and not over panels, which would make stores just to pause them.
    for (const store of this.stores.values()) store.pause();
  }

  clear(): void {
    for (const panelId of [...this.stores.keys()]) this.clearInstance(panelId);
  }

  private get stored(): TradeRow {
    return host.prefs.getPref(this.screen.preference);
  }

  private read(): PanelSettings {
    return panelSettings(this.stored, this.screen);
  }

  private hostOf(): PanelHost {
    const { hub, known, screen } = this;
    // Inside the getter below, this would be the host object. Through the getter, stores see
    // settings that change has replaced since.
    const wall = this;
    return {
      ...{ clock: systemClock, hub, known },
      get settings() {
        return wall.settings;
      },
      now: () => serverClock.now().getTime(),
      securityOf: async ({ market, stkcode }) => (await CacheStore.getStocksAsync([{ market, stkcode }]))[0],
      quoteOf({ market, stkcode }) {
        const quote = tradeCacheStore.quotes.get(market, stkcode);
        return quote?.isOld ? undefined : quote;
      },
      watchQuote({ market, stkcode }, onQuote, onFault) {
        const watch = new StockRealtime();
        watch.onUpdate((quote) => onQuote(cachedQuoteOf(market, quote as QuoteRecord)));
        watch.onFailure((failure) => failure && onFault(failure.text));
        watch.set(fixMarket(market), stkcode);
        return watch;
      },
      queryQuote: async (stock) => (await api.queryQuote([stock]))[0],
      isOpeningAuction,
      keep(panelId, stock) {
        // what a panel begins with was read from there
        if (!wall.stores.has(panelId)) return;
        // null stands for no stock: isShownStock refuses it, so such a panel begins without one.
        host.prefs.savePart(screen.preference, ['everyPanelStock', panelId], stock ?? null);
      },
    };
  }
}

function isShownStock(value: unknown): value is ShownStock {
  return isRecord(value) && [sh, sz].includes(String(value['market']) as typeof sh) && Boolean(value['stkcode']);
}

const wallOf = (screen: BookScreen, hub: Level2Hub, login: Level2Login) =>
  perUser(
    () => new BookWall(screen, hub, login),
    (wall) => wall.clear(),
  );

export const plusWall = wallOf(bookScreens.plus, l2QuoteSub, level2Login);
export const amaWall = wallOf(bookScreens.ama, amaL2QuoteSub, level2AmaLogin);
