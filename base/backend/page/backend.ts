import type { Client } from '../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../shared/common/procedures';
import type { Ipc } from '../../../shell/common/types';
import { systemClock } from '../../core/common/clock';
import type { CenterName } from '../../core/common/vocabulary/enums';
import { TradeSites } from '../../core/common/vocabulary/trade-sites';
import type { Api } from '../common/api';
import { type Backend, type BackendHost, createBackend } from '../common/backend';
import { readFirmSettings } from '../common/firm-settings';
import type { MsgManager as Messages } from '../common/msg-manager';
import type { SessionRecord } from '../common/session-record';

/** What the bridge script gives every page as `OB` and `client`. */
export interface PageBridge {
  readonly ipc: Ipc;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly appPaths: Readonly<Record<string, string>>;
  startWorker: BackendHost['startWorker'];
}

export type PageParts = Pick<BackendHost, 'showMessage' | 'sysParam' | 'serverTime' | 'loadSecurity'> & {
  /** Those that the login flow chooses the data centre with; the page's own unless given. */
  sites?: TradeSites;
};

// Screens and plugins import these. They are there as soon as the page of the trading window or of a view
// has begun.
export let api: Api;
export let MsgManager: Messages;
export let User: SessionRecord;
/** Of the trading window alone. */
export let openFeed: Backend['openFeed'];
/** The data centre through which this window trades. */
export let tradeCentre = (): CenterName => 'northCentre';

/** Once, before anything of the page is drawn. */
export function startBackend(bridge: PageBridge, client: Client<UtilityProcedures>, parts: PageParts): Backend {
  const { ipc, env, appPaths, startWorker } = bridge;
  const backend = createBackend({
    ...{ clock: systemClock, ipc, env, startWorker, mirror: client.user },
    paths: { userData: appPaths['userData'] ?? '', logToday: appPaths['logToday'] ?? '' },
    sites: new TradeSites(readFirmSettings(env).sites),
    isWindows: navigator.userAgent.includes('Windows'),
    ...parts,
  });
  offerBackend(backend);
  openFeed = backend.openFeed;
  tradeCentre = () => backend.pool.centerName;
  return backend;
}

/** Once, by the page that has them. */
export function offerBackend(parts: Pick<Backend, 'api' | 'messages' | 'user'>): void {
  api = parts.api;
  MsgManager = parts.messages;
  User = parts.user;
}
