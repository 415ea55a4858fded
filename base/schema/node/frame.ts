// A frame is one byte with the topic's length, the topic, and a payload. The payload of requests, answers and pushes is a
// header of 692 bytes (big-endian numbers, texts padded with zeros) and a protobuf body.

export interface Header {
  /** The function. */
  msg_type: number;
  version: number;
  ans_type: number;
  /** The group of the firm's servers that serves the request. */
  server_group: number;
  user_id: number;
  /** The sender's time of day as a number: HHmmssSSS. */
  client_time: number;
  session_id: string;
  station_addr: string;
  ans_tags: string;
  /** The request's message id. Its answer carries it back. */
  msg_no: string;
  echo: string;
}

export interface Frame {
  topic: string;
  header: Header;
  body: Uint8Array;
}

export const HEADER_BYTES = 692;
const TOPIC_BYTES = 255;

const numbers = [
  { name: 'msg_type', at: 4, bytes: 2 },
  { name: 'version', at: 6, bytes: 2 },
  { name: 'ans_type', at: 8, bytes: 2 },
  { name: 'server_group', at: 10, bytes: 2 },
  { name: 'user_id', at: 12, bytes: 4 },
  { name: 'client_time', at: 16, bytes: 4 },
] as const;

const texts = [
  { name: 'session_id', at: 20, bytes: 256 },
  { name: 'station_addr', at: 276, bytes: 256 },
  { name: 'ans_tags', at: 532, bytes: 64 },
  { name: 'msg_no', at: 596, bytes: 32 },
  { name: 'echo', at: 628, bytes: 64 },
] as const;

/** Throws when a value does not fit its field: a shortened one would name another function, user or request. */
export function encodeFrame(topic: string, header: Partial<Header>, body: Uint8Array): Uint8Array {
  const name = Buffer.from(topic);
  if (name.length > TOPIC_BYTES) throw new RangeError('topic byte len too long');
  const frame = Buffer.alloc(1 + name.length + HEADER_BYTES + body.length);
  frame[0] = name.length;
  name.copy(frame, 1);
  const payload = frame.subarray(1 + name.length);
  payload.writeUInt32BE(payload.length, 0);
  for (const { name, at, bytes } of numbers) {
    const value = Math.trunc(header[name] ?? 0);
    if (!(value >= 0 && value < 256 ** bytes)) throw new RangeError(`${name} does not fit ${bytes} bytes`);
    payload.writeUIntBE(value, at, bytes);
  }
  for (const { name, at, bytes } of texts) {
    const value = Buffer.from(header[name] ?? '');
    if (value.length > bytes) throw new RangeError(`${name} byte len too long`);
    value.copy(payload, at);
  }
  payload.set(body, HEADER_BYTES);
  return frame;
}

export function decodeFrame(bytes: Uint8Array): Frame {
  const frame = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const start = 1 + (frame[0] ?? 0);
  if (start > frame.length) throw new RangeError('wrong length format buf');
  const payload = frame.subarray(start);
  if (payload.length < HEADER_BYTES) throw new RangeError('buf length less than min byte length');
  if (payload.length < payload.readUInt32BE(0)) throw new RangeError('buf length less than head byte length');
  const header = {} as Header;
  for (const { name, at, bytes } of numbers) header[name] = payload.readUIntBE(at, bytes);
  for (const { name, at, bytes } of texts) {
    const end = payload.indexOf(0, at);
    header[name] = payload.toString('utf8', at, end < 0 ? at + bytes : Math.min(end, at + bytes));
  }
  return { topic: frame.toString('utf8', 1, start), header, body: payload.subarray(HEADER_BYTES) };
}
