import { createContext, useContext, useEffect, useReducer } from 'react';
import type { MsgManager } from '../../../backend/common/msg-manager';
import type { SessionRecord } from '../../../backend/common/session-record';
import type { Disposable, Event } from '../../../core/common/lifecycle';
import type { windowRequests } from '../../../core/common/window-requests';
import type { Host } from '../../../host/page/host';
import type { Connections } from './connections';

/** What the main window's frame draws and does things with. */
export interface MainServices {
  readonly host: Host;
  readonly user: SessionRecord;
  readonly messages: MsgManager;
  readonly window: ReturnType<typeof windowRequests>;
  /** By the server's clock. */
  now(): Date;
  /** Of the data centre that the trade connection uses, "" before there is one. */
  centreName(): string;
  /** Whether calls get through to the firm now. */
  isConnected(): boolean;
  /** The site that they go to says something. */
  isAnswering(): boolean;
  /** The firm doesn't serve this login any more. */
  isSessionOver(): boolean;
  readonly onConnectionChange: Event<unknown>;
  readonly connections: Connections;
  /** Whether views are to be made before they are opened. */
  needPreload(): boolean;
  /** The page that serves a menu of the user in a view of its own. */
  entryOf(menuId: number): Promise<{ entry?: string; bizId?: string | number; errmsg: string }>;
  openExternal(url: string): void;
  quit(): void;
}

const Services = createContext<MainServices | undefined>(undefined);
export const ServicesProvider = Services.Provider;

export function useServices(): MainServices {
  const services = useContext(Services);
  if (!services) throw new Error('The main window is not set up');
  return services;
}

/** Draws the component again whenever one of these fires. */
export function useEvents(...events: ((listener: () => void) => Disposable)[]): void {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  // the events of a service are the same for as long as it lives
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const listening = events.map((event) => event(draw));
    return () => {
      for (const one of listening) one.dispose();
    };
  }, []);
}
