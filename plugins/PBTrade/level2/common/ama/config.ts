import type { AmaStart } from '@ob/quotes';
import { isRecord, type TradeRow } from '@ob/trade';

export interface AmaConfig extends Record<string, unknown> {
  /** How many trades of a security are kept. */
  tickSize?: number;
  initConfig: AmaStart;
  /** Before the warnings about records that can't be read. */
  logPrefix: string;
}

export interface AmaConfigHost {
  /** Tells the terminals of one machine apart. */
  readonly startNumber?: string | undefined;
  makeFolder(path: string): void;
}

/** The one configuration of a worker. */
export function amaConfig(host: AmaConfigHost) {
  const kept: AmaConfig = { initConfig: { UMSInfo: [], LogPath: '' }, logPrefix: '[ama]' };

  /** With overrides, members that there are get new values; those that are records get new members. */
  return function getAmaL2Config(isKept = true, overrides?: TradeRow): AmaConfig {
    if (isKept && kept.tickSize) return kept;
    kept.tickSize ??= 20;
    for (const name of Object.keys(kept)) {
      const value = overrides?.[name];
      if (value === undefined) continue;
      const known = kept[name];
      kept[name] = isRecord(value) && isRecord(known) ? { ...known, ...value } : value;
    }
    const { initConfig } = kept;
    for (const server of initConfig.UMSInfo) server.ServerPort = Number(server.ServerPort);
    const { startNumber, makeFolder } = host;
    if (initConfig.LogPath) {
      if (startNumber && !initConfig.LogPath.includes(startNumber)) {
        initConfig.LogPath = initConfig.LogPath.replace('.log', `-${startNumber}.log`);
      }
      makeFolder(initConfig.LogPath.replace(/[\\/][^\\/]*$/, ''));
    }
    return kept;
  };
}
