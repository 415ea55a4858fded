import type { Port } from '../../../shell/common/types';
import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import type { ServerClock } from '../../core/common/server-clock';
import { isRecord, textOf } from '../../core/common/trade/row';
import type { ClientLogRow } from './client-log';
import { FEED_LOST, makeWorkerEnvelope, WK_SUBTOPIC, WK_TOPIC } from './envelope';
import type { PushSide } from './push-sides';
import type { StartedWorker } from './worker-channels';

export interface TaskWorkerPlan {
  readonly program: string;
  /** What the log calls it. */
  readonly description: string;
  /** It is sent the firm's new records of these topics; see `RowFeed`. */
  readonly topics?: () => readonly string[];
}

interface Running extends StartedWorker {
  isReady: boolean;
  readonly waiting: unknown[];
  /** What was asked of it, until it answers. */
  readonly asked: Map<string, (answer: unknown) => void>;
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
    private readonly openFeed?: (side: PushSide, topics: readonly string[]) => Port,
  ) {
    server.onTold(() => {
      for (const [name, worker] of this.running) if (worker.isReady) this.tellTime(name);
    });
  }

  send(name: Name, subTopic: string, data: unknown): void {
    post(this.running.get(name) ?? this.start(name), { type: 'REQUEST', payload: { subTopic, data } });
  }

  /**
   * What the worker's handler gives back; it has to be something. Nothing when the worker ended before it answered: nobody
   * knows then how far it came.
   */
  ask<T>(name: Name, subTopic: string, data: unknown): Promise<T | undefined> {
    const request = makeWorkerEnvelope({ topic: WK_TOPIC.Req.main_to_wk, subTopic, data });
    return new Promise((resolve) => {
      const worker = this.running.get(name) ?? this.start(name);
      worker.asked.set(request.msgID, (answer) => resolve(answer as T | undefined));
      post(worker, request);
    });
  }

  on<T>(subTopic: string, listener: (data: T) => void): Disposable {
    const emitter = this.pushes.get(subTopic) ?? new Emitter<unknown>();
    this.pushes.set(subTopic, emitter);
    return emitter.event(listener as (data: unknown) => void);
  }

  /** What they have for the firm's log of this client: rows, or the text of an error. */
  onLogRows(write: (rows: string | ClientLogRow[]) => void): void {
    this.on<string>(WK_SUBTOPIC.writeErrorLogToDB, write);
    this.on<ClientLogRow>(WK_SUBTOPIC.writeOBLog, (row) => write([row]));
    this.on<ClientLogRow[]>(WK_SUBTOPIC.writeOBLogBatch, write);
  }

  /** Ends them all. */
  dispose(): void {
    const workers = [...this.running.values()];
    this.running.clear();
    for (const worker of workers) {
      worker.terminate();
      giveUp(worker);
    }
  }

  private start(name: Name): Running {
    const { program, description, topics } = this.plans[name];
    const { port, terminate } = this.startWorker(program);
    const worker: Running = { port, terminate, isReady: false, waiting: [], asked: new Map() };
    this.running.set(name, worker);
    port.onMessage((message) => {
      if (this.running.get(name) !== worker || !isRecord(message)) return;
      if (message['topic'] === 'READY') this.init(name, worker, description);
      else if (message['subTopic'] === FEED_LOST) this.feed(worker, message['data'] as PushSide, topics);
      else if (message['topic'] === WK_TOPIC.Ans.main_to_wk) {
        const id = textOf(message['msgID']);
        worker.asked.get(id)?.(message['data']);
        worker.asked.delete(id);
      } else this.pushes.get(textOf(message['subTopic']))?.fire(message['data']);
    });
    port.onClose(() => {
      if (this.running.get(name) !== worker) return;
      this.running.delete(name);
      processLog.error(`[${name}] ended by itself`);
      giveUp(worker);
      this.lost.fire(name);
      if (worker.isReady || this.failing.has(name)) return;
      this.failing.add(name);
      this.failed.fire(name);
    });
    return worker;
  }

  private feed({ port }: Running, side: PushSide, topics: TaskWorkerPlan['topics']): void {
    if (topics && this.openFeed)
      port.postMessage({ type: 'ADD_CHANNEL', payload: side }, [this.openFeed(side, topics())]);
  }

  private tellTime(name: Name): void {
    this.send(name, WK_SUBTOPIC.WKBaseInfo.TimeDiff, { timeDiff: this.server.timeDiff });
  }

  private init(name: Name, worker: Running, description: string): void {
    worker.isReady = true;
    this.failing.delete(name);
    this.tellTime(name);
    this.send(name, WK_SUBTOPIC.WKInit, { description });
    for (const side of ['thread', 'process'] as const) this.feed(worker, side, this.plans[name].topics);
    for (const message of worker.waiting.splice(0)) worker.port.postMessage(message);
  }
}

function post(worker: Running, message: unknown): void {
  if (worker.isReady) worker.port.postMessage(message);
  else worker.waiting.push(message);
}

function giveUp({ asked }: Running): void {
  for (const answer of asked.values()) answer(undefined);
  asked.clear();
}
