import type { CLogger } from '../../base/core/common/log/logger';
import type { Log } from '../../base/core/common/process-log';
import type { ContentsId, Ipc } from '../../shell/common/types';
import type { PageWorker } from '../../shell/page/page';
import type { ConfigMirror } from '../common/mirror';
import type { Client } from '../common/procedure-client';
import type { UtilityProcedures } from '../common/procedures';

// What every page knows and reaches of the terminal before its own scripts run. `app/page/bridge.ts` gives it to them.

/** Folders of the installation and the user. The same record as in Node, which a page only reads. */
export type PagePaths = Readonly<Record<string, string>>;

/** The window that the page is in and that window's own page; for an embedded view also which one it is. */
export interface PagePlace {
  readonly windowId: number;
  readonly hostId?: ContentsId;
  readonly viewId?: ContentsId;
  readonly menuId?: number | string;
}

export interface Bridge {
  readonly ipc: Ipc;
  readonly place: PagePlace;
  readonly appPaths: PagePaths;
  readonly env: Readonly<Record<string, string>>;
  readonly runEnvId: string;
  /** Settings, read and written without waiting. */
  readonly config: ConfigMirror;
  readonly logger: CLogger;
  readonly is: { readonly mainRenderer: boolean; readonly obPlugin: boolean };
  /** What the system has a program for: web addresses, files and folders. */
  readonly shell: { openExternal(url: string): void; openPath(path: string): void };
  readonly clipboard: { readText(): Promise<string>; writeText(text: string): Promise<void> };
  getLogger(tag?: string): CLogger;
  /** Where this page is, and the terminal's other ends. */
  getCtxIds(): Promise<ContextIds>;
  startWorker(name: string, data?: unknown): PageWorker;
  /** What must still be put away when the terminal closes. It has one second. */
  onQuit(save: () => void | Promise<void>): void;
}

export interface ContextIds {
  winId: number;
  viewId?: ContentsId;
  menuId?: number | string;
  webContentsId: ContentsId;
  contentsId: ContentsId;
  mainWinContentsId: ContentsId;
  receiveWinContentsId: ContentsId;
  gatewayWinContentsId: ContentsId;
}

export interface BridgeGlobals {
  OB: Bridge;
  /** The manifest of the plugins, filled by their own script. */
  plugins: Record<string, unknown>;
  logger: Log;
  client: Client<UtilityProcedures>;
}
