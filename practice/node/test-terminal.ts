/*
 * Opens one socket to a site and lets a test call functions, log in and wait for messages. Each
 * call carries a fresh request id and settles on the answer with the same id, so calls may
 * overlap. Text and binary messages go through the same set of listeners, and the session that
 * `login` receives is added to the calls after it.
 */
import { systemClock } from '../../base/core/common/clock';
import { type Answer, getRowValue } from '../../base/core/common/dataset';
import { parseExactly } from '../../base/core/common/json';
import { openSocket } from '../../base/core/node/socket';
import { type ConvertedAnswer, convertAnswer } from '../../base/schema/common/answer';
import { convertRequest } from '../../base/schema/common/convert';
import type { Row } from '../../base/schema/common/records';
import { decodeInbound, encodeRequest, type Inbound } from '../../base/schema/node/terminal';

// The least of a terminal: one line to a site, for tests that want to hear what the firm really says.

export type TestTerminal = Awaited<ReturnType<typeof connect>>;
/**
 * Text messages fill `topic` and `data`, binary ones only `inbound`.
 */
export type Heard = { topic?: string; data?: unknown; inbound?: Inbound };

/** With the common parameters of another line the new one goes on with its session. */
export async function connect(url: string, session: Row = {}) {
  const socket = openSocket(url, 'msg-novra');
  const closed = new Promise<void>((resolve) => socket.onClose(() => resolve()));
  const waiting = new Set<(message: Heard) => void>();
  let gparams = session;
  let calls = 0;

  socket.onMessage((data) => {
    const message = typeof data === 'string' ? (parseExactly(data) as Heard) : { inbound: decodeInbound(data) };
    // A listener may take itself out of the set during this loop, as `next` does; the others are
    // still reached.
    for (const hear of waiting) hear(message);
  });

  const onMessage = (hear: (message: Heard) => void) => void waiting.add(hear);

  /** The first message that fits, after `skip` others that do. */
  function next(fits: (message: Heard) => boolean, skip = 0): Promise<Heard> {
    return new Promise((resolve) => {
      const hear = (message: Heard) => {
        // Only messages that fit use up `skip`: with 1, the first that fits is passed over and the
        // second resolves. Nothing limits the wait, so without such a message the promise stays
        // pending.
        if (!fits(message) || skip-- > 0) return;
        waiting.delete(hear);
        resolve(message);
      };
      waiting.add(hear);
    });
  }

  async function call(funcid: number, jparams: object = {}, more: Row = {}): Promise<Answer> {
    const g_reqmsgid = `m${++calls}`;
    // The wait begins before the request is sent, so the answer can't slip by.
    const answer = next((message) => answerOf(message)?.reqmsgid === g_reqmsgid);
    // `more` can replace parts of the session, but not the request id or the function number,
    // which come last.
    const jgparams = { ...gparams, ...more, g_reqmsgid, g_funcid: funcid };
    socket.send(JSON.stringify({ topic: 'qxpb.http', data: { method: 'asyncSend', funcid, jgparams, jparams } }));
    return answerOf(await answer)!;
  }

  async function callBinary(funcid: number, callersParams: Row): Promise<ConvertedAnswer> {
    // Counts on with `call`, so an id is unique on the line whichever way the request goes.
    const g_reqmsgid = `m${++calls}`;
    const answer = next((message) => answerOf(message)?.reqmsgid === g_reqmsgid);
    const { params, serverGroup } = convertRequest(funcid, callersParams, { groups: [], instructionProjects: {} });
    socket.send(encodeRequest({ funcid, gparams: { ...gparams, g_reqmsgid }, params, serverGroup }, systemClock));
    return answerOf(await answer) as unknown as ConvertedAnswer;
  }

  /** Later calls carry the session. */
  async function login(params: object): Promise<Answer> {
    const answer = await call(922001, params);
    gparams = getRowValue(answer, 0, 0);
    return answer;
  }

  // A refused connection never opens, only closes; without the second promise the test would hang
  // instead of failing.
  await Promise.race([
    new Promise<void>((resolve) => socket.onOpen(resolve)),
    closed.then(() => Promise.reject(new Error(`no connection to ${url}`))),
  ]);
  return {
    // A getter, because `login` replaces `gparams`; a plain property would keep showing the value
    // from the start.
    get session() {
      return gparams;
    },
    call,
    callBinary,
    login,
    next,
    onMessage,
    closed,
    send: socket.send,
    close: socket.close,
  };
}

function answerOf({ data, inbound }: Heard): Answer | undefined {
  // Pushes give undefined here and so never match the id that a call waits for.
  if (inbound) return inbound.kind === 'answer' ? { ...convertAnswer(inbound.record) } : undefined;
  return (data as { data?: Answer } | undefined)?.data;
}
