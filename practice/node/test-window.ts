/*
 * Builds a trading window's backend with its worker and receiving process in one process, joined
 * by a test bus instead of real windows. Calls made on `backend` pass through the bus to the
 * worker program that `startWorker` names, and from there over a socket to the practice firm. The
 * worker and the receiver share one `FirmWire` and one way of opening sockets. All listeners are
 * set up before the backend is created, and `logIn` must have succeeded before calls that need a
 * session.
 */
import { join } from 'node:path';
import { type Backend, createBackend } from '../../base/backend/common/backend';
import { readLoginAnswer } from '../../base/backend/common/login-answer';
import type { PushSideHost } from '../../base/backend/common/push/side';
import { serveSockets } from '../../base/backend/common/socket-relay';
import { FirmWire } from '../../base/backend/node/firm-wire';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import { type Clock, systemClock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import type { OpenSocket } from '../../base/core/common/socket';
import { UnityLoginBroadcastChannelName } from '../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { TradeSites } from '../../base/core/common/vocabulary/trade-sites';
import { openSocket as openRealSocket } from '../../base/core/node/socket';
import { runBackendWorker } from '../../base/workers/common/backend-worker';
import { runReceiveProcess } from '../../receive-process/common/receive-process';
import { testBus } from '../../shared/common/bus.testing';
import type { Ipc, Port } from '../../shell/common/types';
import { PRACTICE_PASSWORD } from '../common/seed-users';
import type { Practice } from './practice';

export interface TestWindow {
  readonly backend: Backend;
  /** The page's end of the bus. */
  readonly ipc: Ipc;
  /** What the login window was told. */
  readonly toldLogin: readonly unknown[];
  readonly sites: TradeSites;
  /** As the login window encrypts what nobody may read. */
  secret(text: string): string;
  logIn(account: string): Promise<void>;
  dispose(): void;
}

export interface TestWindowParts {
  /** Who keeps the local tables; nobody without it. */
  openRecorder?(wire: FirmWire): PushSideHost['openRecorder'];
  readonly clock?: Clock;
  readonly openSocket?: OpenSocket;
}

/**
 * The trading window's whole way to the firm, over real sockets to the practice servers. Only the places that the parts
 * run in are one here.
 */
export async function openTestWindow(
  practice: Practice,
  folder: string,
  {
    openRecorder = () => () => ({ receive() {} }),
    clock = systemClock,
    openSocket = openRealSocket,
  }: TestWindowParts = {},
): Promise<TestWindow> {
  const secret = (text: string) => encryptLoginSecret(text, practice.loginKey);
  const toldLogin: unknown[] = [];

  const bus = testBus();
  // Four places on one bus, named by position: main, page, worker and receiver. Messages find
  // their way by these ids.
  const places = [0, 1, 2, 3].map((id) => bus.place(id));
  const [main, page, worker, receiver] = places.map(({ ipc }) => ipc) as [Ipc, Ipc, Ipc, Ipc];
  const common = { clock, openSocket };
  const wire = new FirmWire(join(folder, 'cache'), clock);
  // The page doesn't know where the receiver is; it asks main for the id.
  main.handle(IPC_EVENTS.invoke.getReceiveWinId, () => receiver.id);
  // Main only passes this on: the ports that came with the message go to the receiver, which can
  // then talk to their other ends directly.
  main.on(IPC_EVENTS.pb.createMsgChannelPort, ({ ports }, message) =>
    main.postMessage(IPC_EVENTS.pb.createMsgChannelPort, message, ports, receiver.id),
  );
  // What a worker can run, by the name that `startWorker` is given.
  const programs: Record<string, (port: Port) => void> = {
    backend: (port) =>
      runBackendWorker({
        ...common,
        port,
        channel: (name) => worker.channel(name),
        // The wire is the one that the receiver below uses too, not a new one for each worker.
        open: () => ({ wire, openRecorder: openRecorder(wire) }),
      }),
    'site-sockets': (port) => serveSockets(port, openSocket),
  };
  // The first port sent with the message is the worker's end. A name that isn't in `programs`
  // starts nothing and raises no error.
  worker.on('start', ({ ports: [port] }, program) => programs[String(program)]?.(port!));
  runReceiveProcess({ ...common, ipc: receiver, wire, openRecorder: openRecorder(wire) });
  main.channel(UnityLoginBroadcastChannelName).onMessage((message) => toldLogin.push(message));
  // Directs the backend to the ports on which this practice firm listens.
  const sites = new TradeSites({ environment: 'practice', practice: practice.sites });
  const backend = createBackend({
    clock,
    ipc: page,
    env: {},
    paths: { userData: folder, logToday: folder },
    sites,
    isWindows: false,
    startWorker(program) {
      // One end stays with the backend and the other goes to the worker's place. As the program
      // runs in this same process, terminating it means no more than closing the port.
      const [port, theirs] = page.createPorts();
      page.postMessage('start', program, [theirs], worker.id);
      return { port, terminate: () => port.close() };
    },
    showMessage() {},
    sysParam: () => undefined,
    // Follows the window's clock, so with a manual clock the server's time stands still as well.
    serverTime: () => clock.now(),
  });
  return {
    ...{ backend, ipc: page, toldLogin, sites, secret },
    // Goes through the backend's own api, as a login window would, and throws the firm's code and
    // message on refusal. The session is bound only after success, so a failed login leaves the
    // old parameters in place.
    async logIn(account) {
      const { api, messages } = backend;
      const params = {
        ...{ ucode: account, checkflags: '0', qsid: '', version: '' },
        ...{ pwd: secret(PRACTICE_PASSWORD), mac: secret('02-00'), hdd: secret('disk') },
      };
      const { errcode, errmsg, jdata } = await api.callLBMAsync(PB_LBM.USER_LOGIN, params);
      if (errcode) throw new Error(`${errcode} ${errmsg}`);
      messages.bindPBGParams(readLoginAnswer(jdata!).session);
    },
    dispose() {
      // The push sides are disconnected while the backend still exists, and the places leave the
      // bus last, so that closing messages still have a way to go.
      backend.pushSides.disconnect();
      backend.dispose();
      for (const place of places) place.leave();
    },
  };
}
