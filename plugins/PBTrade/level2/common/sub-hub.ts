/*
 * Spreads Level 2 subscriptions over the sources and keeps them beyond a logout. `sub` chooses a
 * source, waits for its login if it isn't ready, and then subscribes with its message centre,
 * whose id is kept in `cache`. Each later login of that source goes through the kept ids and
 * subscribes them anew. Until there is an id, a request stands in `waiting`, where `unsub` can
 * find it by its callback.
 */
import type {
  Level2Hub,
  Level2Status,
  Level2SubRequest,
  Level2SubResult,
  OnLevel2Data,
  OnLevel2Status,
} from '@ob/trade';
import { fixMarket, processLog } from '@ob/trade';
import { isPassing } from './faults';
import type { Level2MsgCenter } from './msg-center';

export interface HubHost {
  /** The sources, by their names. */
  readonly groups: Readonly<
    Record<string, Pick<Level2MsgCenter, 'isReady' | 'sub' | 'unsub' | 'resub' | 'onLogin'> | undefined>
  >;
  choose(request: Level2SubRequest): string;
  /** Settles when the attempt has ended, whatever came of it. */
  login(source: string): Promise<unknown>;
  showError(text: string): void;
}

export interface SourceSettings {
  szL2Source: string;
  shL2Source: string;
}

/** What a request says counts, but the cloud serves Shenzhen unless the settings give it Shanghai, too. */
export function chooseSource({ market, sourceType }: Level2SubRequest, settings: SourceSettings): string {
  const isShenzhen = fixMarket(market) === 'sz';
  // A source other than "plus" is taken as it is, whatever the market or the settings.
  if (sourceType && sourceType !== 'plus') return sourceType;
  if (sourceType && !isShenzhen) return settings.shL2Source || 'ama';
  // Without a wish, Shanghai gets "ama" even if its setting says "plus"; that setting counts only
  // when "plus" was asked for.
  return sourceType || (isShenzhen && settings.szL2Source === 'plus' ? 'plus' : 'ama');
}

interface Waiting {
  readonly onData: OnLevel2Data;
  hasLeft: boolean;
}

export class L2QuoteSub implements Level2Hub {
  /** By source and subscription. They outlive a logout: the next login brings them back. */
  private readonly cache = new Map<string, Map<string, OnLevel2Data>>();
  private readonly waiting = new Set<Waiting>();

  constructor(private readonly host: HubHost) {
    for (const [source, center] of Object.entries(host.groups)) {
      const group = new Map<string, OnLevel2Data>();
      this.cache.set(source, group);
      // Registered once for each source, so the handler reads the group as it is at that login.
      center?.onLogin(() => {
        if (group.size) processLog.info(`[L2QuoteSub][${source}][onLogin][resub]`, group.size);
        for (const subId of group.keys()) center.resub(subId);
      });
    }
  }

  async sub(request: Level2SubRequest, onData: OnLevel2Data, onStatus?: OnLevel2Status): Promise<Level2SubResult> {
    const type = this.host.choose(request);
    const center = this.host.groups[type];
    if (!center) {
      processLog.warn('[L2QuoteSub]unknown sourceType:', type);
      return { subId: '', type };
    }
    // Written into the caller's own object, which therefore has a type afterwards.
    request.type ||= 'all';
    if (!center.isReady) {
      const waiting = { onData, hasLeft: false };
      this.waiting.add(waiting);
      await this.host.login(type);
      this.waiting.delete(waiting);
      // Whoever left during the login gets an empty id, and nothing is sent to the source.
      if (waiting.hasLeft) return { subId: '', type };
    }
    const market = fixMarket(request.market);
    const subId = center.sub({ ...request, market }, onData, (status) => {
      onStatus?.(status);
      this.tell(`[${type}][${request.code}.${market}]`, status);
    });
    if (subId) this.cache.get(type)?.set(subId, onData);
    return { subId, type };
  }

  unsub(which: string | OnLevel2Data): boolean {
    if (!which) return false;
    for (const [source, group] of this.cache) {
      for (const [subId, onData] of group) {
        // Matches an id or a callback. Only the first match is ended, so a callback used for two
        // subscriptions needs two calls.
        if (which !== subId && which !== onData) continue;
        group.delete(subId);
        return this.host.groups[source]?.unsub(subId) ?? false;
      }
    }
    // Those marked already are passed over, so a second call with the same callback finds another
    // waiting request or gives false.
    const early = [...this.waiting].find(({ onData, hasLeft }) => onData === which && !hasLeft);
    if (early) early.hasLeft = true;
    return early !== undefined;
  }

  unSubAll(source?: string): void {
    for (const [name, group] of this.cache) {
      // Goes through a copy of the ids, because `unsub` deletes from the same map.
      if (source === undefined || source === name) for (const subId of [...group.keys()]) this.unsub(subId);
    }
  }

  /** An old book says so itself. */
  private tell(about: string, { errno, errmsg }: Level2Status): void {
    if (errno && !isPassing(errno)) this.host.showError(`${about}[${errno}]${errmsg}`);
  }
}
