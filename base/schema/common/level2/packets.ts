// What travels between a terminal and the firm's servers for books of the second level: packets with their length before
// them, which a `BlockReader` puts together. A packet has a head and a message, both protobuf. Numbers are big-endian.

const PREFIX = 13;
const LENGTH = 4;
/** Follows the length. */
const VERSION = 2;

export interface Packet {
  head: Uint8Array;
  body: Uint8Array;
}

export function encodePacket({ head, body }: Packet): Uint8Array {
  const framed = new Uint8Array(PREFIX + head.length + body.length);
  const view = new DataView(framed.buffer);
  view.setUint32(0, framed.length);
  view.setUint8(4, VERSION);
  view.setUint32(5, head.length);
  view.setUint32(9, body.length);
  framed.set(head, PREFIX);
  framed.set(body, PREFIX + head.length);
  return framed;
}

/** Of a block without its length. Throws when it is too short for what it says. */
export function readPacket(block: Uint8Array): Packet {
  const view = new DataView(block.buffer, block.byteOffset, block.byteLength);
  const begin = PREFIX - LENGTH;
  const end = begin + view.getUint32(1);
  if (end > block.length) throw new Error(`a packet of ${block.length} bytes ends before its head`);
  return { head: block.subarray(begin, end), body: block.subarray(end) };
}
