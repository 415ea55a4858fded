import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { type Log, processLog } from '../../core/common/process-log';
import { appPaths } from '../../core/node/env';
import { SIDE } from '../common/push/agent';
import type { Recorder, RecorderEvents, RecorderMessage } from '../common/push/recorder';

/** To the thread: pushed frames one behind the other, and where each ends; or anything else that a recorder is told. */
export type ToRecordThread = { frames: Uint8Array; ends: number[] } | RecorderMessage;

/**
 * What the thread says: it has read these frames, a topic has new records, or the disk takes none of it, pushes up to these numbers are stored,
 * records are missing, the tables hold what came before a mark, or a line for the log.
 */
export type FromRecordThread =
  | { read: Uint8Array }
  | { written: string }
  | { refused: string }
  | { stored: unknown }
  | { incomplete: true }
  | { marked: number }
  | { log: keyof Log; text: string };

const FRAMES_BYTES = 0x40000;
const COLLECT_MS = 10;
const RESTART_MS = 1000;

/**
 * The keeper of the local tables in `folder`, in a thread of its own. One that dies is replaced, and all records are asked
 * for again. One that `waits` begins with the first session or push: of the two push sides only one gets any.
 */
export function startRecordThread(folder: string, events: RecorderEvents, waits = false): Recorder {
  let thread: Worker | undefined;
  let frames: FramesForThread;
  /** What the next thread must know of this session: the last message of each kind. */
  const known = new Map<string, RecorderMessage>();
  const start = () => {
    const own = new Worker(join(appPaths.appPath, 'node', 'record-writer.js'), { workerData: { folder } });
    thread = own;
    const ownFrames = new FramesForThread((message, buffer) => own.postMessage(message, [buffer]));
    frames = ownFrames;
    own.on('message', (message: FromRecordThread) => {
      if ('read' in message) ownFrames.takeBack(message.read);
      else if ('written' in message) events.onWritten(message.written);
      else if ('refused' in message) events.onRefused(message.refused);
      else if ('stored' in message) events.onStored(message.stored);
      else if ('incomplete' in message) events.onIncomplete();
      else if ('marked' in message) events.onMarked(message.marked);
      else processLog[message.log](message.text);
    });
    own.on('error', (error) => processLog.error('[record-writer] failed:', error));
    for (const message of known.values()) own.postMessage(message);
    own.on('exit', (code) => {
      processLog.error('[record-writer] ended, and is started again:', code);
      setTimeout(() => {
        start();
        events.onIncomplete();
      }, RESTART_MS);
    });
  };
  if (!waits) start();
  return {
    receive(message) {
      if (!thread && !beginsWork(message)) return remember(known, message);
      if (!thread) start();
      if (message.data instanceof Uint8Array) return frames.add(message.data);
      if (message.type !== 'push') remember(known, message);
      frames.post();
      thread?.postMessage(message);
    },
  };
}

/** Also a side that was made again, and learns that the session is its own. */
function beginsWork({ type, data }: RecorderMessage): boolean {
  if (type === 'agent') return Object(data).type === SIDE.known && Object(data).payload?.hasSession === true;
  return type !== 'user' && type !== 'line';
}

/** A login begins anew, and of what the window says only READY lasts. */
function remember(known: Map<string, RecorderMessage>, message: RecorderMessage): void {
  const { type, data } = message;
  if (type === 'login') known.clear();
  if (type !== 'agent' || Object(data).type === 'READY') known.set(type, message);
}

/** Waking a thread and touching new memory cost more than a push does: frames go together, in memory that comes back. */
class FramesForThread {
  private frames: Uint8Array = new Uint8Array(FRAMES_BYTES);
  private ends: number[] = [];
  private spare: Uint8Array | undefined;

  constructor(private readonly send: (message: ToRecordThread, buffer: ArrayBuffer) => void) {}

  add(frame: Uint8Array): void {
    let begin = this.ends.at(-1) ?? 0;
    if (begin + frame.length > this.frames.length) {
      this.post();
      begin = 0;
      if (frame.length > this.frames.length) this.frames = new Uint8Array(frame.length);
    }
    if (!begin) setTimeout(() => this.post(), COLLECT_MS);
    this.frames.set(frame, begin);
    this.ends.push(begin + frame.length);
  }

  post(): void {
    if (!this.ends.length) return;
    const { frames, ends } = this;
    this.frames = this.spare ?? new Uint8Array(FRAMES_BYTES);
    this.spare = undefined;
    this.ends = [];
    this.send({ frames, ends }, frames.buffer as ArrayBuffer);
  }

  takeBack(frames: Uint8Array): void {
    this.spare = frames;
  }
}
