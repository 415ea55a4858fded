/*
 * Runs the programs of one simulated terminal as plain functions and joins them by a test bus.
 * Each place on the bus stands for one process. A page's request for a port goes to the main
 * place, which hands the port on to the place that serves it, while a 'start' message to the
 * worker place runs a function from a table of names. They share the world's clock, its sockets
 * and one folder. The caller plays the page, starts workers through it, and has to await `stop`
 * before another terminal opens the same folder.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { errorText, FileCodeConditionOrderEvent, FileCodeEvent, formatDate, type Port, toDisposable } from '@ob/trade';
import { pack, quoteCodec } from '@ob/workers';
import { createRecorder, type RecorderEvents } from '../../../../base/backend/common/push/recorder';
import { serveSockets } from '../../../../base/backend/common/socket-relay';
import { serveFiles } from '../../../../base/backend/node/base-info/file-thread';
import { FirmWire } from '../../../../base/backend/node/firm-wire';
import { encryptLoginSecret } from '../../../../base/backend/node/login-cipher';
import { IPC_EVENTS } from '../../../../base/core/common/ipc-events';
import { runBackendWorker } from '../../../../base/workers/common/backend-worker';
import type { SheetRequest } from '../../../../base/workers/common/sheets';
import { WorkerBase } from '../../../../base/workers/common/worker-base';
import { readSheets } from '../../../../base/workers/node/sheets';
import { runReceiveProcess } from '../../../../receive-process/common/receive-process';
import { testBus } from '../../../../shared/common/bus.testing';
import { PortSocketServer } from '../../../../shared/common/procedure-server';
import type { Ipc } from '../../../../shell/common/types';
import { orderDesk, taskDesk } from '../../files/common/file-desks';
import { serveFiles as serveOrderFiles } from '../../files/node/file-worker';
import { runBasisMonitor, runHedgeManager } from '../../hedges/common/hedge-workers';
import { runFuturesWorker } from '../../quote-workers/common/futures-worker';
import { runQuoteWorker } from '../../quote-workers/common/quote-worker';
import type { FileJob } from '../../strategies/common/platform';
import { carryFiles } from './strategy-files.testing';
import type { World } from './world.testing';

/** No gateway runs. */
export const GATEWAY = 99;

export type Programs = Awaited<ReturnType<typeof startPrograms>>;

/**
 * All of a terminal but its pages, on the world's lines and in its time: the main process as far as pages ask it, the processes for
 * settings, tables and pushes, and workers. What they keep is in the folder.
 */
export async function startPrograms(
  world: World,
  folder: string,
  /** What its user chooses when he is asked for files. */
  chosen: () => readonly string[] = () => [],
  isBackOffice = false,
) {
  const { clock, firm, hold, pass, tell } = world;
  const { practice } = firm;
  const openSocket = clock.socketsOf(practice.openSocket);
  const pathOf = (name: string) => join(folder, name);
  // The cast promises four strings, because `map` gives an array of unknown length; names and
  // variables are matched by position alone. The day's folder is named by the world's clock, not
  // by the computer's.
  const [userData, log, logToday, records] = [
    'user',
    'log',
    `log/${formatDate('yyyyMMdd', new Date(clock.now()))}`,
    'records',
  ].map(pathOf) as [...[string, string, string, string]];
  // `log` is missing from this list because the recursive call makes it on the way to the day's
  // folder. A folder left by an earlier terminal is no error either.
  for (const path of [userData, logToday, records]) mkdirSync(path, { recursive: true });
  // The back office key is left out altogether when the flag is false, since spreading `false`
  // adds nothing; it never stands there as '0'.
  const env = {
    ...{ NOVRA_PRACTICE: JSON.stringify(practice), APP_START_SN: '1', NOVRA_FILE_SERVICE_URL: 'http://files' },
    ...(isBackOffice && { NOVRA_BACK_OFFICE: '1' }),
  };

  const bus = testBus();
  // The id of a place is its position, and the names below are taken in the same order: main is 0,
  // page 1, worker 2, receiver 3, and login 6. `GATEWAY` lies outside these ids, so it has no
  // place here.
  const places = [0, 1, 2, 3, 4, 5, 6].map((id) => bus.place(id));
  type Ends = [Ipc, Ipc, Ipc, Ipc, Ipc, Ipc, Ipc];
  const [main, page, worker, receiver, utility, tables, login] = places.map(({ ipc }) => ipc) as Ends;

  const wire = new FirmWire(join(userData, 'cache'), clock);
  // one a process, but here one terminal follows another
  const { DbWriteTradeRecord } = await import('../../../../base/backend/node/sqlite/trade-record-writer');
  const store = new DbWriteTradeRecord(records);
  const openRecorder = (events: RecorderEvents) =>
    createRecorder({ clock, store, readFrame: wire.readFrame, ...events });
  const common = { clock, openSocket };
  const taskBase = (name: string, port: Port) =>
    new WorkerBase(name, { clock, port, channel: (channel) => worker.channel(channel) });
  // Filled by `takeFiles` and read by `stop`, which has to close them before the files can be
  // opened again.
  const threads: { close(): Promise<unknown> }[] = [];
  // The thread is noted before `init` begins, and `init` isn't awaited, so `stop` knows of the
  // thread even if the terminal ends while it is still starting.
  const takeFiles = ({ base, thread }: ReturnType<typeof serveOrderFiles>) => {
    threads.push(thread);
    void base.init();
  };
  // Keyed by the name that a 'start' message carries. A new worker needs an entry here, or its
  // starter keeps a port on which nobody answers.
  const workers: Record<string, (port: Port, data: unknown) => void> = {
    backend: (port) =>
      runBackendWorker({
        ...common,
        port,
        channel: (name) => worker.channel(name),
        open: () => ({ wire, openRecorder }),
      }),
    'admin-backend': (port) =>
      runBackendWorker({ ...common, port, channel: (name) => worker.channel(name), open: () => ({ wire }) }),
    'site-sockets': (port) => serveSockets(port, openSocket),
    // these come by a real line
    'base-info-files': (port) =>
      serveFiles({
        ...{ id: port.id, onClose: port.onClose, close: () => port.close() },
        postMessage: (data) => port.postMessage(data),
        onMessage: (listener) => port.onMessage((...message) => hold(listener(...message))),
      }),
    quote(port) {
      // Nothing is written here, so this file carries no quotes from one terminal to the next.
      const file = { written: () => undefined, read: () => '', write() {} };
      runQuoteWorker({ ...common, codec: quoteCodec, pack, port, file });
    },
    'sheet-reader': (port, request) =>
      hold(
        readSheets(request as SheetRequest).then(
          (sheets) => port.postMessage({ sheets }),
          (error) => port.postMessage({ fault: errorText(error) }),
        ),
      ),
    'strategy-files': (port, job) => carryFiles(world, port, job as FileJob),
    ftquote: (port) => runFuturesWorker({ ...common, port, env }),
    'basis-monitor': (port) => runBasisMonitor(taskBase('basis', port)),
    'file-order': (port) => takeFiles(serveOrderFiles(orderDesk, FileCodeEvent.change, taskBase('files', port), clock)),
    'condition-order': (port) =>
      takeFiles(serveOrderFiles(taskDesk, FileCodeConditionOrderEvent.change, taskBase('tasks', port), clock)),
    'hedge-manager': (port) => runHedgeManager(taskBase('hedges', port)),
    // where passwords become cipher texts
    'login-services'(port) {
      const query = async ({ password }: { password: string }) => [encryptLoginSecret(password, practice.loginKey)];
      const server = new PortSocketServer({ secrets: { query } } as never);
      // Messages on the worker's own port matter only for the ports they bring: each client is
      // joined to the one server made above, and asks there.
      port.onMessage((_message, clients) => {
        for (const client of clients) server.addPort(client);
      });
    },
  };
  // The message is the pair that `startWorker` posts, and the port is the one end it transfers. An
  // unknown name is told to the world instead of thrown, so the other programs go on.
  worker.on('start', ({ ports: [port] }, message) => {
    const [name, data] = message as [string, unknown];
    const run = workers[name];
    if (run) run(port!, data);
    else tell(`there is no worker "${name}" here`);
  });
  // This recorder drops what it gets; the trade records in `store` are written by way of the
  // backend worker, which is given the real `openRecorder`.
  runReceiveProcess({ ...common, ipc: receiver, wire, openRecorder: () => ({ receive() {} }) });

  const { invoke, request, pb } = IPC_EVENTS;
  const { startUtility } = await import('../../../../shared/node/utility');
  const { startTables } = await import('../../../../shared/node/tables');
  const saves: (() => void | Promise<void>)[] = [];
  // Makes a place look like the host that the utility and tables programs expect. Ports and plain
  // messages come as separate events, and the first port is the one that counts.
  const hostOf = (ipc: Ipc) => ({
    ipc,
    onPort: (listener: (port: Port, message: unknown) => void) =>
      ipc.on('port', ({ ports }, message) => listener(ports[0]!, message)),
    onMessage: (listener: (message: unknown) => void) => ipc.on('message', (_event, message) => listener(message)),
    onQuit(save: () => void | Promise<void>) {
      // Saves are only collected here and run in `stop`, in the order they were registered. The
      // disposable does nothing, so a save can't be withdrawn.
      saves.push(save);
      return toDisposable(() => {});
    },
  });
  startUtility(hostOf(utility), { userData, log }, clock);
  startTables(hostOf(tables), { userData, log, records }, clock);
  // The page doesn't need to know who serves it: it asks main, and main passes the port to the
  // right id. For these two the message is emptied; the one for the receiver keeps its message.
  main.on(request.port, ({ ports }) => main.postMessage('port', {}, ports, utility.id));
  main.on(request.tables, ({ ports }) => main.postMessage('port', {}, ports, tables.id));
  main.on(pb.createMsgChannelPort, ({ ports }, message) =>
    main.postMessage(pb.createMsgChannelPort, message, ports, receiver.id),
  );
  // Answers that stay the same for the whole run. The window ids are ids of places, so a page can
  // post straight to what it was told.
  const answers = {
    ...{ [invoke.getTradeWinId]: page.id, [invoke.getReceiveWinId]: receiver.id, [invoke.getGatewayWinId]: GATEWAY },
    ...{ [invoke.isMultiOpen]: { isMultiOpen: false }, [invoke.bwInfo]: undefined },
    ...{ [invoke.getWindowContentSized]: [1920, 1080], [invoke.getWindowIsMaximized]: true },
    ...{ [invoke.getPrimaryDisplay]: { workAreaSize: { width: 1920, height: 1080 } } },
  };
  for (const [name, answer] of Object.entries(answers)) main.handle(name, () => answer);
  // `chosen` is called at each question, so a test may change the choice between two dialogs.
  main.handle(invoke.dialog, () => ({ filePaths: chosen() }));

  return {
    ...{ main, page, login, env, appPaths: { userData, log, logToday, records } },
    // Keeps one end of a new channel and sends the other over the bus to the worker place.
    // `terminate` closes the kept end and does nothing else to the worker.
    startWorker(name: string, data?: unknown) {
      const [port, theirs] = page.createPorts();
      page.postMessage('start', [name, data], [theirs], worker.id);
      return { port, terminate: () => port.close() };
    },
    /** For one more page. */
    openPlace(id: number) {
      const place = bus.place(id);
      // Noted so that `stop` makes this place leave too. Ids 0 to 6 are taken above.
      places.push(place);
      return place;
    },
    /** What was changed is on the disk then, however the page has ended. */
    async stop() {
      // Saving comes first and one by one, while the places are still on the bus; only then do
      // they leave.
      for (const save of saves) await save();
      for (const place of places) place.leave();
      // what they have open is free for the next ones
      let isOver = false;
      // `allSettled` lets a failed close count as over as well. The loop below moves the world's
      // time on in steps of 50 until then, instead of awaiting with that time standing still.
      void Promise.allSettled(threads.map((thread) => thread.close())).then(() => {
        isOver = true;
      });
      while (!isOver) await pass(50);
    },
  };
}
