import { expect, test } from 'vitest';
import { decodeFrame, encodeFrame, HEADER_BYTES } from './frame';

const header = {
  msg_type: 30004,
  server_group: 3,
  user_id: 70000,
  client_time: 130509042,
  session_id: 's'.repeat(256),
  station_addr: 'IP[10.0.0.1]',
  msg_no: '1024',
  echo: '时间',
};

test('a frame is a topic, 692 bytes of header and the body', () => {
  const frame = encodeFrame('qxpb.velta.req', header, Uint8Array.of(8, 5));
  const text = (value: string, width: number) => Buffer.concat([Buffer.from(value), Buffer.alloc(width)], width);
  const expected = Buffer.concat([
    text('\x0eqxpb.velta.req', 15),
    Buffer.from('000002b6 7534 0000 0000 0003 00011170 07c768f2'.replaceAll(' ', ''), 'hex'),
    text(header.session_id, 256),
    text(header.station_addr, 256),
    text('', 64),
    text(header.msg_no, 32),
    text(header.echo, 64),
    Buffer.of(8, 5),
  ]);
  expect(Buffer.from(frame).toString('hex')).toBe(expected.toString('hex'));
  expect(decodeFrame(frame)).toEqual({
    topic: 'qxpb.velta.req',
    header: { ...header, version: 0, ans_type: 0, ans_tags: '' },
    body: Buffer.of(8, 5),
  });
});

test('what does not fit its field is refused, not shortened', () => {
  const none = new Uint8Array();
  expect(decodeFrame(encodeFrame('题'.repeat(85), {}, none)).topic).toBe('题'.repeat(85));
  expect(() => encodeFrame('题'.repeat(86), {}, none)).toThrow('topic byte len too long');
  expect(() => encodeFrame('', { session_id: 's'.repeat(257) }, none)).toThrow('session_id byte len too long');
  expect(() => encodeFrame('', { msg_type: 922006 }, none)).toThrow('msg_type');
  expect(() => encodeFrame('', { user_id: -1 }, none)).toThrow('user_id');
});

test.each([
  ['wrong length format buf', Buffer.from([10, 1, 2, 3])],
  ['buf length less than min byte length', Buffer.alloc(HEADER_BYTES)],
  ['buf length less than head byte length', Buffer.from(encodeFrame('', {}, Buffer.of(1, 2))).subarray(0, -1)],
])('a broken frame: %s', (message, bytes) => {
  expect(() => decodeFrame(bytes)).toThrow(message);
});
