import type { Clock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { DisposableStore } from '../../base/core/common/lifecycle';
import type { Log } from '../../base/core/common/process-log';
import type { ContentsId, Port } from '../../shell/common/types';
import type { ProcessOptions, Shell, ShellProcess } from '../../shell/node/shell';

const maxRestarts = 20;

export interface UtilityProcessOptions {
  /** The program to run, by its name in the build. */
  url: string;
  name?: string;
  /** The channel on which pages post their ports. */
  portEvent?: string;
  logger: Log;
  isLog?: boolean;
  process?: ProcessOptions;
}

export interface UtilityProcess {
  readonly portEvent: string;
  readonly process: ShellProcess;
  readonly isRunning: boolean;
  kill(): boolean;
}

/** Utility processes find each other here, by name. */
const registry = new Map<string, UtilityProcess>();

type Starter = Pick<Shell, 'startProcess' | 'ipc' | 'contentsOf'>;

/**
 * Keeps a utility process alive and hands it the ports that pages post. A port that comes while no process runs waits
 * for the next one.
 */
export function createUtilityProcess(shell: Starter, clock: Clock, options: UtilityProcessOptions): UtilityProcess {
  const { url, name = '', portEvent = IPC_EVENTS.request.port, logger, isLog = true } = options;
  const tag = `[UtilityProcess][${name}]`;
  const pages = new Set<ContentsId>();
  const listening = new DisposableStore();
  let pending: Port[] = [];
  let restarts = 0;
  let isAlive = true;
  let isSpawned = false;
  let current: ShellProcess;

  const tellPages = (channel: string, value: unknown) => {
    for (const id of pages) {
      const page = shell.contentsOf(id);
      if (page && !page.isDestroyed && !page.isCrashed) page.send(channel, value);
    }
  };
  const handOver = (port: Port) => current.sendPort({ type: 'port' }, port);

  const start = () => {
    current = shell.startProcess(name || url, url, options.process);
    const child = current.process;
    child.on('spawn', () => {
      logger.info(`${tag} onSpawn`, `pid:${child.pid}`);
      isSpawned = true;
      for (const port of pending.reverse()) handOver(port);
      pending = [];
    });
    current.onMessage((message) => connectTo(current, message));
    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      if (isLog) logger.info(`[stdout][${name}]`, trimEnd(text));
    });
    child.stderr?.setEncoding('utf8').on('data', (text: string) => logger.error(`[stderr][${name}]`, trimEnd(text)));
    let isOver = false;
    const over = (code: number | null) => {
      if (isOver) return;
      isOver = true;
      isSpawned = false;
      logger.info(`${tag} path:${url} exit:${code}`);
      tellPages(IPC_EVENTS.broadcast.utilityProcessExit, code);
      if (isAlive && restarts < maxRestarts) clock.after(0, restart);
      else release();
    };
    child.on('exit', over);
    // it never came to run
    child.on('error', () => over(null));
  };

  const restart = () => {
    if (!isAlive) return;
    restarts++;
    start();
    tellPages(IPC_EVENTS.broadcast.utilityProcessRestart, {});
  };

  /** The process wants a line of its own to another one: each end comes with the message that asked for it. */
  const connectTo = (asker: ShellProcess, message: unknown) => {
    const { type, data } = Object(message) as { type?: unknown; data?: { to?: unknown } };
    const other = type === 'transfer' ? registry.get(String(data?.to)) : undefined;
    if (!other?.isRunning) return;
    const [one, end] = shell.ipc.createPorts();
    asker.sendPort(message, one);
    other.process.sendPort(message, end);
  };

  const release = () => {
    listening.dispose();
    for (const port of pending) port.close();
    pending = [];
  };

  listening.add(
    shell.ipc.on(portEvent, ({ senderId, ports: [port] }) => {
      if (!port) return;
      pages.add(senderId);
      if (isSpawned) handOver(port);
      else pending.push(port);
    }),
  );
  start();

  const handle: UtilityProcess = {
    portEvent,
    get isRunning() {
      return isSpawned;
    },
    get process() {
      return current;
    },
    kill() {
      isAlive = false;
      const killed = current.kill();
      logger.info(`${tag} kill:${killed}`);
      return killed;
    },
  };
  if (name) registry.set(name, handle);
  return handle;
}

function trimEnd(text: string): string {
  return text.replace(/[\r\n]+$/, '');
}
