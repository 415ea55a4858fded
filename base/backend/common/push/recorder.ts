import type { Channel } from '../../../../shell/common/types';
import type { Clock } from '../../../core/common/clock';
import { getKeyValue } from '../../../core/common/dataset';
import { numberOf } from '../../../core/common/trade/row';
import { RECORDS_COMPLETE } from '../envelope';
import type { TransportHost } from '../transport';
import { type AnswerMessage, PBAgent, type PushHandler, SIDE } from './agent';
import { completeRows } from './instr-fields';
import { type RecordStore, RecordWriter, recordKinds } from './record-writer';
import { Securities } from './securities';
import { type TopicMessage, TopicRows } from './topic-rows';

/** What the keeper of the local tables is told. It judges for itself which records are new. */
export type RecorderMessage =
  /** A push as it came: the bytes of its frame, or a record. */
  | { type: 'push'; data: unknown }
  /** The firm is connected anew: loads that were under way never end. */
  | { type: 'line'; data: undefined }
  /** The answer of a successful login. */
  | { type: 'login'; data: AnswerMessage }
  /** What the trading window said on the agent channel. */
  | { type: 'agent'; data: unknown }
  | { type: 'user'; data: unknown }
  /** Somebody waits for the tables to hold all that has come until now, the login's load included. */
  | { type: 'mark'; data: number };

export interface Recorder {
  receive(message: RecorderMessage): void;
}

export interface RecorderEvents {
  onWritten(topic: string): void;
  /** The disk takes nothing of the topic: until it was written, its table is old. */
  onRefused(topic: string): void;
  /** All pushes up to these numbers, by receiver, are in the tables. */
  onStored(numbers: unknown): void;
  /** Records are missing in the tables, which only the whole load can bring. */
  onIncomplete(): void;
  /** The tables hold what came before this mark, and before all earlier ones. */
  onMarked(mark: number): void;
}

export interface RecorderHost extends RecorderEvents {
  readonly clock: Clock;
  readonly store: RecordStore;
  readonly readFrame: TransportHost['readFrame'];
}

const TELL_MS = 5000;

/**
 * Keeps the local tables of trade records. Storing a record costs many times what passing it on does, so this runs in a
 * thread of its own and gets the firm's messages themselves, which are smaller than anything made of them.
 */
export function createRecorder({ clock, store, readFrame, ...events }: RecorderHost): Recorder {
  const rows = new TopicRows();
  const securities = new Securities();
  const recovered = () => {
    records.hasLost = false;
    hasLoaded = false;
    // what comes now is stored, however often it came before
    rows.clear();
    events.onIncomplete();
  };
  const records = new RecordWriter(clock, store, events.onWritten, recovered, events.onRefused);
  const nothing = () => {};
  /** Numbers alone would say that everything before them is there. */
  let hasLoaded = false;
  let [marked, told] = [0, 0];
  const answerMarks = () => {
    if (!hasLoaded || records.hasLost || marked === told) return;
    const mark = marked;
    records.whenStored(() => {
      if (!hasLoaded || records.hasLost || mark <= told) return;
      told = mark;
      events.onMarked(mark);
    });
  };
  const handler: PushHandler = {
    answer: nothing,
    take: () => false,
    pass: nothing,
    hear(type, payload) {
      securities.hear(type, payload);
      if (type !== SIDE.known) return;
      records.uid ||= payload['uid'];
      hasLoaded ||= Boolean(payload['numbers']);
      answerMarks();
    },
    send(message: TopicMessage) {
      const { topic } = message;
      if (recordKinds[topic]) {
        const newer = completeRows(topic, rows.take(topic, message), securities);
        // who reads the tables, and hears of what is pushed, knows by it which of the two is newer
        for (const row of newer) row['mid'] = numberOf(message.mid);
        records.add(topic, newer);
      } else if (topic === RECORDS_COMPLETE) {
        hasLoaded = true;
        records.complete();
        answerMarks();
      }
    },
  };
  let hear: (message: unknown) => void = nothing;
  const channel: Channel = {
    name: '',
    postMessage: nothing,
    close: nothing,
    onMessage(listener) {
      hear = listener;
      return { dispose: nothing };
    },
  };
  const agent = new PBAgent({
    clock,
    rows,
    handler,
    channel,
    holdsUntilLoaded: false,
    onLoading() {
      hasLoaded = false;
    },
    onLogin: (answer) => {
      hasLoaded = false;
      records.begin(getKeyValue(answer, 0, 0, 'g_userid'));
    },
  });
  // What was stored since is sent again when this is made again, and the window sees it pass once more: old states first.
  clock.every(TELL_MS, () => {
    const { numbers, hasPassedAll } = agent;
    // the push side is ahead of this: that it has come to the end of all loads says nothing here
    if (hasLoaded && hasPassedAll && numbers)
      records.whenStored(() => hasLoaded && !records.hasLost && events.onStored(numbers));
  });
  return {
    receive({ type, data }) {
      if (type === 'agent') hear(data);
      else if (type === 'line') agent.connected();
      else if (type === 'user') records.uid = data;
      else if (type === 'mark') {
        marked = Number(data);
        answerMarks();
      } else if (type === 'login') agent.receiveAnswer(data as AnswerMessage);
      else if (data instanceof Uint8Array) readFrame(data, (message) => agent.receivePush(message.data));
      else agent.receivePush(data);
    },
  };
}
