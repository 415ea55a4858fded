/*
 * Measures one address twice over fake sockets and reads the first message each of them sent. The
 * ids must be 32 hex digits and differ, even though the address is the same.
 */
import { expect, it } from 'vitest';
import { testSockets } from '../../../backend/common/push/side.testing';
import { ManualClock } from '../../../core/common/clock';
import { measureSite } from './speed';

it('asks each time with an id of its own', () => {
  const { open, sockets } = testSockets();
  for (const site of ['ws://a', 'ws://a']) void measureSite(site, open, new ManualClock());
  for (const socket of sockets) socket.open();
  const ids = sockets.map(({ sent: [question] }) => JSON.parse(String(question)).msgid);
  expect(ids).toEqual([expect.stringMatching(/^[\da-f]{32}$/), expect.stringMatching(/^[\da-f]{32}$/)]);
  expect(ids[0]).not.toBe(ids[1]);
});
