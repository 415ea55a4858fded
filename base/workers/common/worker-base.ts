import type { Channel, Port } from '../../../shell/common/types';
import {
  FEED_LOST,
  makeWorkerEnvelope,
  newMessageId,
  PUSH_CHANNELS,
  WK_SUBTOPIC,
  WK_TOPIC,
  type WorkerEnvelope,
} from '../../backend/common/envelope';
import type { Clock } from '../../core/common/clock';
import { type Disposable, Emitter, type Event } from '../../core/common/lifecycle';
import { IntervalTimer } from '../../core/common/log/interval-timer';
import { textOf as logText } from '../../core/common/log/line';
import { processLog } from '../../core/common/process-log';
import { ServerClock } from '../../core/common/server-clock';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';
import { PB_TOPIC } from '../../core/common/vocabulary/function-ids';

export interface WorkerBaseHost {
  readonly clock: Clock;
  /** To the page that started the worker. */
  readonly port: Port;
  channel(name: string): Channel;
}

/** What a page tells a worker at its start, beside its own parameters. */
export interface WorkerInit {
  WKInitParams?: unknown;
  description?: string;
}

type Handler = (data: unknown) => unknown;

/** An answer to `getMainMsg` or `getWorkerMsg`. */
const CALL_BACK = 'runCallBackMap';
const FEED_AGAIN = 1000;
const TIME_DIFF = WK_SUBTOPIC.WKBaseInfo.TimeDiff;

/**
 * What every task worker runs on: it hears events by name from its page, from other workers and from the push side, and
 * answers or asks in envelopes. One a thread.
 */
export class WorkerBase {
  /** What the page shares with all workers, by its subtopic. */
  readonly baseinfo = new Map<string, unknown>([[TIME_DIFF, { timeDiff: 0 }]]);
  WKInitParams: unknown;
  private isInited = false;
  private handshake: unknown;
  private readonly events = new Map<string, Emitter<unknown>>();
  private readonly callbacks = new Map<string, (value: unknown) => void>();
  private readonly server: ServerClock;

  /** The page is gone or wants no more of this. The thread has a moment left. */
  readonly onClose: Event<void>;

  constructor(
    readonly name: string,
    private readonly host: WorkerBaseHost,
  ) {
    this.onClose = host.port.onClose;
    this.server = new ServerClock(host.clock);
    processLog.log(`[${name}][WorkerBase] webWorker created`);
    this.on(CALL_BACK, (value) => {
      const { msgID, ret } = recordOf(value);
      const callback = this.callbacks.get(textOf(msgID));
      this.callbacks.delete(textOf(msgID));
      callback?.(ret);
    });
    host.channel(PUSH_CHANNELS.agent).onMessage((message) => {
      const { type, payload } = recordOf(message);
      if (type === 'READY') this.emit('CACHE', recordOf(payload)['CACHE']);
    });
    host.port.onMessage((message, ports) => this.receive(recordOf(message), ports));
    new IntervalTimer(name, host.clock, processLog).start();
  }

  on(event: string, listener: (value: unknown) => void): Disposable {
    const emitter = this.events.get(event) ?? new Emitter<unknown>();
    this.events.set(event, emitter);
    return emitter.event(listener);
  }

  emit(event: string, value?: unknown): void {
    this.events.get(event)?.fire(value);
  }

  /** Tells the page that the worker runs, and waits for its parameters. */
  init(): Promise<WorkerInit> {
    const started = new Promise<WorkerInit>((resolve) => {
      this.onSend(WK_SUBTOPIC.WKInit, (value) => {
        const start = recordOf(value) as WorkerInit;
        this.WKInitParams = start.WKInitParams;
        processLog.log(`[${this.name}][WKInit][${start.description}]WebWorker 初始化, data:`, start);
        resolve(start);
      });
    });
    this.host.port.postMessage({ topic: 'READY' });
    return started;
  }

  /** The worker is set up. A handshake of the push side that came earlier is delivered now. */
  constructorInited(): void {
    processLog.log(`[${this.name}][WorkerBase] webWorker constructorInited`);
    this.isInited = true;
    const handshake = this.handshake;
    this.handshake = undefined;
    if (handshake) this.emit('BACKEND', handshake);
  }

  /** Handles what is sent under a subtopic. What the handler of a request returns is its answer; nothing is none. */
  onSend(subTopic: string, handler: Handler): Disposable {
    return this.on(subTopic, (value) => {
      const { topic, caller, msgID, data } = recordOf(value);
      if (!textOf(topic).includes('Req.')) return handler(value);
      const answer = async () => {
        const result = await handler(data);
        if (!result) return;
        const kind = textOf(topic).split('Req.')[1];
        this.post({ topic: `Ans.${kind}`, caller: textOf(caller), msgID: textOf(msgID), data: result });
      };
      answer().catch((error) => processLog.error(`[${this.name}] request failed`, subTopic, error));
    });
  }

  push(subTopic: string, data: unknown): void {
    this.post({ topic: WK_TOPIC.Push.all, subTopic, data });
  }

  pushMainMsg(subTopic: string, data: unknown): void {
    this.post({ topic: WK_TOPIC.Push.wk_to_main, subTopic, data });
  }

  pushWksToMain(subTopic: string, data: unknown, wkRespCount = 1): void {
    this.post({ topic: WK_TOPIC.Push.wks_to_main, subTopic, data, wkRespCount });
  }

  pushWorkerMsg(message: { subTopic: string; data: unknown; toWk: string }): void {
    this.post({ topic: WK_TOPIC.Push.wk_to_wk, ...message });
  }

  /** Asks the page. Nobody waits for the answer: the callback runs when it comes. */
  getMainMsg(subTopic: string, data: unknown, callback: (value: unknown) => void): void {
    this.ask({ topic: WK_TOPIC.Req.wk_to_main, subTopic, data }, callback);
  }

  getWorkerMsg({ callBack, ...message }: { subTopic: string; toWk: string; data: unknown; callBack: Handler }): void {
    this.ask({ topic: WK_TOPIC.Req.wk_to_wk, ...message }, callBack);
  }

  getLocalTime(): Date {
    return new Date(this.host.clock.now());
  }

  /** By the server's clock, once its difference is known. */
  getRemoteTime(): Date {
    return this.server.now();
  }

  writeOBLog(row: unknown): void {
    this.pushMainMsg(WK_SUBTOPIC.writeOBLog, row);
  }

  writeOBLogBatch(rows: unknown): void {
    this.pushMainMsg(WK_SUBTOPIC.writeOBLogBatch, rows);
  }

  writeErrorLogToDB(text: unknown): void {
    this.pushMainMsg(WK_SUBTOPIC.writeErrorLogToDB, text);
  }

  /** An error that nobody handled. The thread goes on. */
  reportError(src: string, error: unknown): void {
    processLog.error(`[${this.name}]`, src, error);
    this.writeErrorLogToDB(JSON.stringify({ src, message: logText(error) }));
  }

  private ask(parts: Partial<WorkerEnvelope>, callback: (value: unknown) => void): void {
    const msgID = newMessageId();
    this.callbacks.set(msgID, callback);
    this.post({ ...parts, msgID });
  }

  private post(parts: Partial<WorkerEnvelope>): void {
    this.host.port.postMessage(makeWorkerEnvelope({ caller: this.name }, parts));
  }

  private receive(message: TradeRow, ports: readonly Port[]): void {
    const { type, payload, subTopic, data } = message;
    switch (type) {
      case 'READY':
        return this.emit('READY', payload);
      case 'ADD_CHANNEL':
        return this.listen(ports, payload);
      case 'GLOBAL_ARG':
        return void Object.assign(globalThis, payload);
      case 'REQUEST': {
        const request = recordOf(payload);
        const name = textOf(request['subTopic']);
        if (name.includes('WKBaseInfo.')) this.baseinfo.set(name, request['data']);
        if (name === TIME_DIFF) this.server.timeDiff = Number(recordOf(request['data'])['timeDiff']) || 0;
        return this.emit(name, request['data']);
      }
      default:
        // a request is handled by what its envelope says, anything else by what it carries
        this.emit(textOf(subTopic), textOf(message['topic']).includes('Req.') ? message : data);
    }
  }

  /** What comes while the side is made again is in the tables. */
  private listen(ports: readonly Port[], side: unknown): void {
    for (const port of ports) {
      port.onMessage((pushed) => this.receivePushed(pushed));
      if (side) port.onClose(() => this.host.clock.after(FEED_AGAIN, () => this.pushMainMsg(FEED_LOST, side)));
    }
  }

  private receivePushed(message: unknown): void {
    const isHandshake = recordOf(message)['type'] === PB_TOPIC.SHAKEHANDPORT;
    if (isHandshake) {
      processLog.log(`[${this.name}][WorkerBase] 收到握手消息，webWorker 初始化${this.isInited ? '已' : '未'}完成`);
    }
    if (isHandshake && !this.isInited) this.handshake = message;
    else this.emit('BACKEND', message);
  }
}

function recordOf(value: unknown): TradeRow {
  return isRecord(value) ? value : {};
}
