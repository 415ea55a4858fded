/*
 * Drives the push side from a trading window's end against the practice server, once as a worker
 * thread and once as a process of its own. `window` hides the difference: it gives back one
 * `command` to send with, and whatever comes back by either road goes through `hear` into one
 * list. Waiting means searching that list again after each message, so a test can ask for a report
 * or an answer whether it is already there or still to come.
 */
import { join } from 'node:path';
import { beforeAll, expect, it, vi } from 'vitest';
import { PRACTICE_PASSWORD } from '../../../practice/common/seed-users';
import { folder, practice, startPracticeFirst } from '../../../practice/node/practice.testing';
import { runReceiveProcess } from '../../../receive-process/common/receive-process';
import { testBus } from '../../../shared/common/bus.testing';
import type { Port } from '../../../shell/common/types';
import { CONTENT_FILES, type StationFile } from '../../backend/common/content-files';
import type { ApiMessage, ToPushSide, TransportReport } from '../../backend/common/envelope';
import { readLoginAnswer } from '../../backend/common/login-answer';
import type { PushItem } from '../../backend/common/push/batches';
import { FirmWire } from '../../backend/node/firm-wire';
import { encryptLoginSecret } from '../../backend/node/login-cipher';
import { systemClock } from '../../core/common/clock';
import type { Answer } from '../../core/common/dataset';
import { IPC_EVENTS, RECEIVE_EVENTS } from '../../core/common/ipc-events';
import { openSocket } from '../../core/node/socket';
import { runBackendWorker } from '../common/backend-worker';

for (const level of ['error', 'warn', 'log', 'info'] as const) vi.spyOn(console, level).mockImplementation(() => {});

let key: string;

startPracticeFirst();
beforeAll(async () => {
  const configs = (await (await fetch(`${practice.origin}/${CONTENT_FILES.stations}`)).json()) as StationFile;
  key = configs.login_public_key;
});

type FromSide = { buffer?: PushItem[] } & Partial<TransportReport>;

/** A trading window's end of either push side. */
function window(mode: 'thread' | 'process') {
  const bus = testBus();
  const [main, page, side] = [bus.place(0).ipc, bus.place(1).ipc, bus.place(2).ipc];
  main.handle(IPC_EVENTS.invoke.getGatewayWinId, () => 9);
  const [port, theirs] = page.createPorts();
  const wire = new FirmWire(join(folder, mode), systemClock);
  // The recorder drops what it gets, but it has to be there: without `openRecorder` the thread
  // would build the admin side.
  const parts = { wire, openRecorder: () => ({ receive: () => {} }) };
  const heard: FromSide[] = [];
  const waiting = new Set<() => void>();
  const hear = (message: unknown) => {
    heard.push(message as FromSide);
    for (const check of waiting) check();
  };
  port.onMessage(hear);
  let command: (message: ToPushSide) => void;
  if (mode === 'thread') {
    side.on('port', ({ ports }) =>
      runBackendWorker({
        clock: systemClock,
        openSocket,
        port: ports[0] as Port,
        channel: (name) => side.channel(name),
        open: () => parts,
      }),
    );
    page.postMessage('port', null, [theirs], 2);
    // Until READY has come the worker has no side and drops commands, so this goes first. Its
    // payload may be empty because `open` above returns finished parts without reading it.
    port.postMessage({ type: 'READY', payload: {} });
    command = (payload) => port.postMessage({ type: 'REQUEST', payload });
  } else {
    runReceiveProcess({ clock: systemClock, openSocket, ipc: side, ...parts });
    // In this mode messages come by ipc as well as over the port. Both end in `hear`, so the waits
    // below needn't know the mode.
    page.on(RECEIVE_EVENTS.toTrade, (_event, message) => hear(message));
    page.postMessage(IPC_EVENTS.pb.createMsgChannelPort, null, [theirs], 2);
    command = (message) => page.sendTo(2, RECEIVE_EVENTS.toReceive, message);
  }
  // Resolves with the first value of `find` that isn't undefined, looking at once and then after
  // each message heard. It has no time limit of its own: what never comes is ended by the test's
  // timeout.
  const until = <T>(find: () => T | undefined) =>
    new Promise<T>((resolve) => {
      const check = () => {
        const found = find();
        if (found === undefined) return;
        waiting.delete(check);
        resolve(found);
      };
      // Added before the first look, so that a look that succeeds at once can take itself out
      // again.
      waiting.add(check);
      check();
    });
  // Transport reports carry no buffer and count as empty here.
  const answers = () => heard.flatMap(({ buffer = [] }) => buffer.map(({ payload }) => payload.data as Answer));
  return {
    command,
    answers,
    // Searches from the start of the list, so a second wait for the same type gets the old report
    // again.
    report: (type: string) => until(() => heard.find((message) => message.type === type)),
    // The answer is found by its id among all that were heard, so an id must not be used twice in
    // one window. An answer that tells of an error resolves this too.
    call(payload: ApiMessage['payload'], reqmsgid: string) {
      command({ type: 'API', t: Date.now(), payload });
      return until(() => answers().find((answer) => answer['reqmsgid'] === reqmsgid));
    },
  };
}

const secret = (text: string) => encryptLoginSecret(text, key);

it.each(['thread', 'process'] as const)('logs in, calls and comes back after a lost line: %s', async (mode) => {
  const { command, report, call, answers } = window(mode);
  const { HOST, PORT } = practice.sites.northCentre[0]!;
  const connect = () => command({ type: 'SET_CONNECTION', payload: { server: `${HOST}:${PORT}/msg` } });
  connect();
  expect(await report('READY')).toMatchObject({ payload: { url: `${HOST}:${PORT}/msg`, conectTime: 1 } });

  // `session` is spread before the id, so the id given here wins. The login itself goes without a
  // session.
  const jsonCall = (funcid: number, g_reqmsgid: string, jparams: object, session = {}) =>
    call({ topic: 'qxpb.http', data: { funcid, jgparams: { ...session, g_reqmsgid }, jparams } }, g_reqmsgid);
  const params = {
    ucode: '100004',
    checkflags: '0',
    pwd: secret(PRACTICE_PASSWORD),
    mac: secret('1'),
    hdd: secret('2'),
  };
  const { session } = readLoginAnswer(await jsonCall(922001, 'login', params));

  // The value is the mode, so what one run reads back can't be mistaken for what the other run
  // wrote.
  const config_list = [{ paramname: 'skin', paramvalue: mode }];
  const setting = (g_reqmsgid: string, action_type: number, more = {}) => {
    const request = { userid: 100004, action_type, config_list, ...more };
    return call({ funcid: 44006, gparams: { ...session, g_reqmsgid }, params: request, serverGroup: 0 }, g_reqmsgid);
  };
  expect(await setting('write', 1)).toMatchObject({ errcode: 0 });
  expect(await setting('read', 2)).toMatchObject({ results: [config_list], isHasConvert: true });
  // `more` is spread last and replaces the number in `userid` with an object. The call still gets
  // an answer, one with errcode -1 that names the field.
  expect(await setting('wrong', 2, { userid: {} })).toMatchObject({
    errcode: -1,
    errmsg: expect.stringContaining('userid'),
  });

  practice.faults.add({ kind: 'drop', funcid: 100030 });
  // Sent with `command` and not with `call`, which would wait for an answer that never comes.
  command({
    type: 'API',
    t: 0,
    payload: { topic: 'qxpb.http', data: { funcid: 100030, jgparams: { ...session, g_reqmsgid: 'lost' } } },
  });
  await report('CLOSED');
  connect();
  // The count goes from 1 to 2 with the second connection. The session of the first login is used
  // again below, without a new login.
  expect(await report('RECONNECTED')).toMatchObject({ payload: { conectTime: 2 } });
  expect(await jsonCall(100030, 'again', {}, session)).toMatchObject({ errno: 0 });
  // The dropped request is answered neither before the line broke nor after it came back; who sent
  // it has to ask again, as 'again' does.
  expect(answers().filter(({ reqmsgid }) => reqmsgid === 'lost')).toEqual([]);
});
