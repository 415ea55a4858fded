import { CacheStore, host, isWebAddress, messageHub, webTerminal } from '@ob/renderer';
import { SYS_PARAMS } from '@ob/trade';
import { makeAutoObservable, observable, observableRef } from 'mobx';
import { WebTabs } from '../common/web-tabs';

/** Sites that live on behind the one that is seen. */
const maxInstance = 10;

/** The web pages of the menus: which of them are kept, and which were loaded anew. */
class ExternalMenuLoader {
  /** The latest first. */
  private visited: readonly number[] = [];
  private readonly turns = observable.map<number, number>();

  constructor() {
    makeAutoObservable<this, 'visited'>(this, { visited: observableRef });
  }

  visit(menuid: number): void {
    this.visited = [menuid, ...this.visited.filter((one) => one !== menuid)].slice(0, maxInstance);
  }

  isKept(menuid: number): boolean {
    return this.visited.includes(menuid);
  }

  /** Loads the page of a menu from its beginning. */
  reload(menuid: number): void {
    this.turns.set(menuid, this.turnOf(menuid) + 1);
  }

  turnOf(menuid: number): number {
    return this.turns.get(menuid) ?? 0;
  }

  postMessage(message: unknown, menuid: number): boolean {
    return messageHub.postMessage(message, menuid);
  }

  /** Pages of one host that the firm names are one application: they share a frame, which keeps what it has loaded. */
  isShared(url: string): boolean {
    const shared = CacheStore.sysParamValue(SYS_PARAMS.UQ_HOST);
    return (
      Boolean(shared) && CacheStore.sysParamValue(SYS_PARAMS.IS_USE_SINGLE_UQ) !== '0' && decode(url).includes(shared!)
    );
  }
}

export const externalMenuLoader = new ExternalMenuLoader();

export const webTabs = new WebTabs({
  ...{ terminal: webTerminal, isWebAddress },
  menuOf: (menuid) => host.menus.find(menuid),
  navigateTo: (menuid, params) => void host.router.navigateTo(menuid, { params }),
});

function decode(url: string): string {
  try {
    return decodeURIComponent(url);
  } catch {
    return url;
  }
}
