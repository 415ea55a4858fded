import { beforeEach, expect, it, vi } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { testSockets } from './push/side.testing';
import { type Inbound, Transport } from './transport';

vi.spyOn(console, 'error').mockImplementation(() => {});
vi.spyOn(console, 'log').mockImplementation(() => {});

let clock: ManualClock;
let sockets: ReturnType<typeof testSockets>;
let transport: Transport;
let events: string[];
let messages: Inbound[];

beforeEach(() => {
  clock = new ManualClock();
  sockets = testSockets();
  transport = new Transport({
    clock,
    openSocket: sockets.open,
    readFrame: () => {
      throw new Error('wrong length format buf');
    },
  });
  events = [];
  messages = [];
  transport.onOpen((how) => events.push(how));
  transport.onLost((how) => events.push(how));
  transport.onMessage((message) => messages.push(message));
});

function open(url = 'ws://a/msg'): void {
  transport.connect(url);
  clock.advance(20);
  sockets.last().open();
}

it('only the last of several addresses is opened, and a replaced socket is never heard again', () => {
  transport.connect('ws://a/msg');
  transport.connect('ws://b/msg');
  clock.advance(20);
  expect(sockets.sockets.map(({ url }) => url)).toEqual(['ws://b/msg']);
  const old = sockets.last();
  old.open();
  open('ws://c/msg');
  old.hear('{"topic":"late","data":1}');
  old.close();
  expect(events).toEqual(['connected', 'reconnected']);
  expect(messages).toEqual([]);
  expect(transport.state).toEqual({ url: 'ws://c/msg', conectTime: 2, missedHeartbeats: 1 });
});

it('gives a silent connection up at the fourth heartbeat, once; any message counts as an answer', () => {
  open();
  clock.advance(44_000);
  sockets.last().hear('{"topic":"sys.hb","data":{"method":"pong"}}');
  sockets.last().hear(new Uint8Array([10, 1, 2]));
  clock.advance(45_999);
  expect(events).toEqual(['connected']);
  clock.advance(1);
  sockets.last().close();
  expect(events).toEqual(['connected', 'closed']);
  expect(messages).toEqual([]);
});

it('does not take the silence of an earlier connection for its own', () => {
  open('ws://a/msg');
  clock.advance(44_000);
  transport.connect('ws://b/msg');
  clock.advance(5000);
  sockets.last().open();
  expect(events).toEqual(['connected', 'reconnected']);
});

it('tells that an address could not be opened', () => {
  transport.connect('ws://a/msg', true);
  clock.advance(20);
  sockets.last().close();
  expect(events).toEqual(['error', 'closed']);
});

it('sends once more after three seconds, unless nobody waits any more', async () => {
  transport.connect('ws://a/msg');
  const late = transport.send('order');
  const given = transport.send('given up', 2000);
  await clock.advanceAsync(1000);
  sockets.last().open();
  await clock.advanceAsync(2000);
  expect([await late, await given]).toEqual([true, false]);
  expect(sockets.last().sent.filter((text) => !String(text).includes('ping'))).toEqual(['order']);
  sockets.last().isOpen = false;
  const never = transport.send('never');
  await clock.advanceAsync(3000);
  expect(await never).toBe(false);
});

it('tells when a site speaks again that has left a heartbeat unanswered', () => {
  let returns = 0;
  transport.onReturn(() => returns++);
  const pong = () => sockets.last().hear('{"topic":"sys.hb","data":{"method":"pong"}}');
  open();
  pong();
  clock.advance(15_000);
  pong();
  expect(returns).toBe(0);
  clock.advance(30_000);
  pong();
  pong();
  expect(returns).toBe(1);
});

it('tells of a site that says nothing long before it is given up, and not of one that only answers slowly', () => {
  const silences: [second: number, isSilent: boolean][] = [];
  transport.onSilence((isSilent) => silences.push([clock.now() / 1000, isSilent]));
  let returns = 0;
  transport.onReturn(() => returns++);
  const pong = () => sockets.last().hear('{"topic":"sys.hb","data":{"method":"pong"}}');
  open();
  pong();
  clock.advance(980);
  void transport.send('slow');
  clock.advance(3000);
  pong();
  clock.advance(5000);
  expect(silences).toEqual([]);
  clock.advance(1000);
  void transport.send('a business heartbeat');
  clock.advance(6000);
  expect([silences, returns]).toEqual([[[16, true]], 0]);
  pong();
  expect([silences, returns]).toEqual([
    [
      [16, true],
      [16, false],
    ],
    1,
  ]);
});

it('asks at once whether the site is still there when the machine has slept, and takes nothing for new until it answers', () => {
  const silences: boolean[] = [];
  transport.onSilence((isSilent) => silences.push(isSilent));
  let returns = 0;
  transport.onReturn(() => returns++);
  const pong = () => sockets.last().hear('{"topic":"sys.hb","data":{"method":"pong"}}');
  open();
  pong();
  clock.advance(4000);
  clock.sleep(3_600_000);
  clock.advance(1000);
  expect([silences, returns]).toEqual([[true], 0]);
  clock.advance(3000);
  expect(silences).toEqual([true]);
  pong();
  expect([silences, returns]).toEqual([[true, false], 1]);
});
