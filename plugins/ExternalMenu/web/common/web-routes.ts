import { isRecord, numberOf, type TradeRow, textOf } from '@ob/trade';

/** Where in the web terminal a menu is to lead: the page's own menu, and what it is told. */
export interface WebPlace {
  menuid: number;
  params: TradeRow;
}

interface Route {
  readonly pathname: string;
  readonly paths: readonly string[];
  readonly params: unknown;
}

/** Where the menus of the web terminal were left, for as long as the window lives. */
export class WebRoutes {
  private readonly cache = new Map<number, { cachePathname: string; targetUrl: string }>();

  /** A route that doesn't name the menu leads to where it was left. */
  placeOf(menuid: number, { pathname, paths, params }: Route): WebPlace {
    const isNamed = paths.includes(String(menuid));
    const known = this.cache.get(menuid);
    if (!isNamed && !known) return { menuid, params: {} };
    const given = isNamed && isRecord(params) ? params : {};
    const { cachePathname, targetUrl } = isNamed
      ? { cachePathname: pathname, targetUrl: textOf(given['targetUrl']) }
      : known!;
    this.cache.set(menuid, { cachePathname, targetUrl });
    const last = numberOf(cachePathname.split('/').at(-1)) || menuid;
    return { menuid: last, params: isNamed ? given : targetUrl ? { targetUrl } : {} };
  }
}
