import type { Port } from '../../../shell/common/types';
import type { Clock } from '../../core/common/clock';
import { formatDate } from '../../core/common/date';
import { Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isBackOffice } from '../../core/common/user-modes';
import { SYS_PARAMS } from '../../core/common/vocabulary/sys-params';
import type { ToWorker, WorkerStart } from './envelope';

export interface StartedWorker {
  readonly port: Port;
  terminate(): void;
}

export interface WorkerChannelHost {
  readonly clock: Pick<Clock, 'now'>;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly paths: { readonly userData: string; readonly logToday: string };
  startWorker(program: string): StartedWorker;
  /** Who is logged in. */
  uid(): number | string;
  /** The value of a system parameter, once they are loaded. */
  sysParam(id: number): unknown;
}

/**
 * A page's channel to one worker thread. A lazy one starts its worker with the first message; one without a program has
 * no worker, and what is posted to it is dropped.
 */
export class WorkerChannel {
  private worker: StartedWorker | undefined;
  private readonly messages = new Emitter<unknown>();
  private readonly lost = new Emitter<void>();
  readonly onMessage = this.messages.event;
  /** The worker ended without being told to. It stays away until it is started or written to. */
  readonly onLost = this.lost.event;

  constructor(
    private readonly program: string,
    private readonly startOf: (extra: Record<string, unknown>) => WorkerStart,
    private readonly startWorker: (program: string) => StartedWorker,
  ) {}

  get isRunning(): boolean {
    return this.worker !== undefined;
  }

  /** `extra` replaces members of what the worker is told at its start. */
  start(restart = false, extra: Record<string, unknown> = {}): void {
    if (!this.program || (this.worker && !restart)) return;
    this.stop();
    const worker = this.startWorker(this.program);
    this.worker = worker;
    worker.port.onMessage((message) => {
      if (this.worker === worker) this.messages.fire(message);
    });
    worker.port.onClose(() => {
      if (this.worker !== worker) return;
      this.worker = undefined;
      processLog.error('[channel][worker][error]', this.program, 'ended');
      this.lost.fire();
    });
    this.post({ type: 'READY', payload: this.startOf(extra) });
  }

  stop(): void {
    const { worker } = this;
    if (!worker) return;
    this.worker = undefined;
    worker.terminate();
    processLog.info('[channel][worker][stop]', this.program);
  }

  postMessage(payload: unknown, ports?: Port[]): void {
    if (!this.program) return processLog.error('[channel] this page has no such worker');
    this.start();
    this.post({ type: 'REQUEST', payload }, ports);
  }

  private post(message: ToWorker, ports?: Port[]): void {
    this.worker?.port.postMessage(message, ports);
  }
}

export type ChannelName = 'log' | 'backend' | 'quote' | 'ftquote' | 'l2quote' | 'amaL2Quote';
export type Channels = Readonly<Record<ChannelName, WorkerChannel>>;

interface WorkerProgram {
  program: string;
  /** Instead of it, in the firm's back office. */
  backOffice?: string;
  atOnce?: boolean;
  /** What it is told besides what all are. */
  told?(host: WorkerChannelHost): Record<string, unknown>;
}

/** The programs of the workers, and which of them run from the page's start. */
const programs: Record<ChannelName, WorkerProgram> = {
  // the run's own log has a thread already; this one writes the files that users keep
  log: { program: 'log', told: () => ({ logPath: '' }) },
  backend: { program: 'backend', backOffice: 'admin-backend', atOnce: true },
  quote: { program: 'quote', told: ({ sysParam }) => ({ cloudSiteAddress: sysParam(SYS_PARAMS.CloudSiteAddress) }) },
  ftquote: { program: 'ftquote', atOnce: true },
  l2quote: { program: 'l2quote' },
  amaL2Quote: { program: 'ama-l2quote' },
};

/** The trading window's workers. The login window has the same channels, and no workers. */
export function createChannels(host: WorkerChannelHost, isLoginWindow = false): Channels {
  const startOf = workerStart(host);
  const channels = Object.fromEntries(
    Object.entries(programs).map(([name, { program: usual, backOffice = usual, atOnce, told }]) => {
      const program = isBackOffice(host.env) ? backOffice : usual;
      const tell = (extra: Record<string, unknown>) => startOf({ ...told?.(host), ...extra });
      const channel = new WorkerChannel(isLoginWindow ? '' : program, tell, host.startWorker);
      if (atOnce) channel.start();
      return [name, channel];
    }),
  );
  return channels as Record<ChannelName, WorkerChannel>;
}

function workerStart({ clock, env, paths, uid }: WorkerChannelHost) {
  const { userData, logToday } = paths;
  const join = (...parts: string[]) => parts.join(userData.includes('\\') ? '\\' : '/');
  // made once: all workers of a page write to one file
  const logPath = join(logToday, `${formatDate('hhmmss', clock.now())}-${env['APP_START_SN'] ?? ''}.log`);
  const settings = Object.entries(env).filter(([name]) => name.startsWith('OB_') || name.includes('NOVRA_'));
  return (extra: Record<string, unknown>): WorkerStart => ({
    codeListUpdatePath: join(userData, 'update', 'codelist.json'),
    logPath,
    logLevel: env['OB_GENERAL_DEBUG'] ?? 'log',
    userDataPath: userData,
    uid: uid(),
    ...extra,
    ...Object.fromEntries(settings),
  });
}
