import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { encodeAnswer } from '../../schema/node/firm';
import { TIMED_OUT } from '../common/calls';
import { FirmWire } from './firm-wire';

it('an order whose answer cannot be read has not failed: what became of it is unknown', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const frame = encodeAnswer({ funcid: 30002, reqmsgid: 'm1' }, { results: [[{ instrsno: 1 }]] });
  frame.fill(0xff, frame.length - 8);
  const deliver = vi.fn();
  new FirmWire('', new ManualClock()).readFrame(frame, deliver);
  expect(deliver.mock.calls).toMatchObject([[{ data: { reqmsgid: 'm1', errcode: TIMED_OUT } }]]);
});
