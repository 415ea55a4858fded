import type { SystemDict } from '../../../shared/common/system-dict';
import type { BaseCache, BaseData } from '../../backend/common/base-info/cache';
import type { SessionRecord } from '../../backend/common/session-record';
import { processLog } from '../../core/common/process-log';

/** What a window tells a view when the view starts, so that it needs no login of its own. Values are JSON texts. */
export interface BaseCacheInfo {
  user: Record<string, string>;
  cache: Record<string, string>;
  dict: SystemDict['serverRawList'];
  theme: string;
  /** Between the server's clock and this machine's, in milliseconds. */
  timeDiff: number;
}

export interface BaseCacheOptions {
  /** All when left out. */
  cacheKeys?: readonly string[];
  user?: boolean;
  dict?: boolean;
}

export interface BaseCacheSource {
  readonly user: SessionRecord;
  readonly cache: Pick<BaseCache, 'getCache' | 'restore'>;
  readonly dict: Pick<SystemDict, 'serverRawList' | 'init'>;
  skin(): string;
  timeDiff(): number;
}

/** Too large to be handed to every view: views ask for the securities that they show. */
const securityKeys = new Set([
  ...['QXPBAdmin', 'stockInfo', 'futuresInfo', 'bondInfo', 'stockInfoPinyin', 'stockInfoCacheByMarket'],
]);

export function buildBaseCacheInfo(source: BaseCacheSource, options: BaseCacheOptions = {}): BaseCacheInfo {
  const cached = source.cache.getCache() as BaseData & Record<string, unknown>;
  const keys = (options.cacheKeys ?? Object.keys(cached)).filter((key) => !securityKeys.has(key));
  return {
    user: options.user === false ? {} : texts(source.user.snapshot()),
    cache: texts(Object.fromEntries(keys.map((key) => [key, cached[key]]))),
    dict: options.dict ? source.dict.serverRawList : [],
    theme: source.skin(),
    timeDiff: source.timeDiff(),
  };
}

/** A value that can't be read leaves what the view has. */
export function mergeBaseCacheInfo(info: Partial<BaseCacheInfo>, target: Omit<BaseCacheSource, 'skin' | 'timeDiff'>) {
  const { user = {}, cache = {}, dict = [] } = info;
  target.user.restore(values(user, 'user'));
  target.cache.restore(values(cache, 'cache') as Partial<BaseData>);
  if (dict.length) target.dict.init(dict);
}

function texts(record: Readonly<Record<string, unknown>>): Record<string, string> {
  const present = Object.entries(record).filter(([, value]) => value !== undefined && typeof value !== 'function');
  return Object.fromEntries(present.map(([key, value]) => [key, JSON.stringify(value)]));
}

function values(record: Readonly<Record<string, string>>, part: string): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(record).flatMap(([key, text]) => {
      try {
        return [[key, JSON.parse(text)]];
      } catch (error) {
        processLog.error(`[mergeBaseCacheInfo][${part}]error:`, key, error);
        return [];
      }
    }),
  );
}
