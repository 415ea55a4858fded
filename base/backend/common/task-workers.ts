import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import type { ServerClock } from '../../core/common/server-clock';
import { isRecord, textOf } from '../../core/common/trade/row';
import { WK_SUBTOPIC } from './envelope';
import type { StartedWorker } from './worker-channels';

export interface TaskWorkerPlan {
  readonly program: string;
  /** What the log calls it. */
  readonly description: string;
}

interface Running extends StartedWorker {
  isReady: boolean;
  waiting: { subTopic: string; data: unknown }[];
}

/**
 * A page's end of the workers that stand on `WorkerBase`, by their names. Each is started by the first message that is
 * meant for it. What they push comes under its subtopic, from whichever it was.
 */
export class TaskWorkers<Name extends string> implements Disposable {
  private readonly running = new Map<Name, Running>();
  private readonly pushes = new Map<string, Emitter<unknown>>();
  private readonly lost = new Emitter<Name>();
  /** A worker ended by itself, with all that it was told. The next message starts another one. */
  readonly onLost = this.lost.event;
  private readonly failed = new Emitter<Name>();
  /** It ended before it could be told anything. Said once, however often it is tried again, until it has started. */
  readonly onFailed = this.failed.event;
  private readonly failing = new Set<Name>();

  constructor(
    private readonly plans: Readonly<Record<Name, TaskWorkerPlan>>,
    private readonly startWorker: (program: string) => StartedWorker,
    private readonly server: Pick<ServerClock, 'timeDiff' | 'onTold'>,
  ) {
    server.onTold(() => {
      for (const [name, worker] of this.running) if (worker.isReady) this.tellTime(name);
    });
  }

  send(name: Name, subTopic: string, data: unknown): void {
    const worker = this.running.get(name) ?? this.start(name);
    if (worker.isReady) worker.port.postMessage({ type: 'REQUEST', payload: { subTopic, data } });
    else worker.waiting.push({ subTopic, data });
  }

  on<T>(subTopic: string, listener: (data: T) => void): Disposable {
    const emitter = this.pushes.get(subTopic) ?? new Emitter<unknown>();
    this.pushes.set(subTopic, emitter);
    return emitter.event(listener as (data: unknown) => void);
  }

  /** Ends them all. */
  dispose(): void {
    const workers = [...this.running.values()];
    this.running.clear();
    for (const worker of workers) worker.terminate();
  }

  private start(name: Name): Running {
    const { program, description } = this.plans[name];
    const { port, terminate } = this.startWorker(program);
    const worker: Running = { port, terminate, isReady: false, waiting: [] };
    this.running.set(name, worker);
    port.onMessage((message) => {
      if (this.running.get(name) !== worker || !isRecord(message)) return;
      if (message['topic'] === 'READY') this.init(name, worker, description);
      else this.pushes.get(textOf(message['subTopic']))?.fire(message['data']);
    });
    port.onClose(() => {
      if (this.running.get(name) !== worker) return;
      this.running.delete(name);
      processLog.error(`[${name}] ended by itself`);
      this.lost.fire(name);
      if (worker.isReady || this.failing.has(name)) return;
      this.failing.add(name);
      this.failed.fire(name);
    });
    return worker;
  }

  private tellTime(name: Name): void {
    this.send(name, WK_SUBTOPIC.WKBaseInfo.TimeDiff, { timeDiff: this.server.timeDiff });
  }

  private init(name: Name, worker: Running, description: string): void {
    worker.isReady = true;
    this.failing.delete(name);
    this.tellTime(name);
    this.send(name, WK_SUBTOPIC.WKInit, { description });
    for (const { subTopic, data } of worker.waiting.splice(0)) this.send(name, subTopic, data);
  }
}
