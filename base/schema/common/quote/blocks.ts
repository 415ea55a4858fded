import { QuoteCommand, QuoteDefaults } from './commands';

// What travels between a terminal and the quote servers: blocks with their length before them, in a stream that knows
// no messages. A block is an access header and a protobuf message, or a handshake. Numbers are big-endian.

export interface AccessHeader {
  command: number;
  subCommand: number;
  /** An answer has that of its request; pushes have 0. */
  clientSeq: number;
  /** 0 when it went well; requests always have 0. */
  result: number;
  flag: number;
}

const LENGTH = 4;
const HEADER = 16;
/** "0" and three zeros. */
const RESERVE = 0x30000000;
/** A code list of all markets has less than a tenth of this. */
const LARGEST = 32 * 1024 * 1024;
const NOTHING = new Uint8Array();

/** The length counts itself. */
export function packWithlength(bytes: Uint8Array): Uint8Array {
  const framed = new Uint8Array(LENGTH + bytes.length);
  viewOf(framed).setUint32(0, framed.length);
  framed.set(bytes, LENGTH);
  return framed;
}

/** Framed, ready to be sent. */
export function encodeBlock(header: AccessHeader, body: Uint8Array = NOTHING): Uint8Array {
  const framed = new Uint8Array(LENGTH + HEADER + body.length);
  const view = viewOf(framed);
  view.setUint32(0, framed.length);
  view.setUint16(4, header.command);
  view.setUint16(6, header.subCommand);
  view.setUint32(8, header.clientSeq);
  view.setInt16(12, header.result);
  view.setUint16(14, header.flag);
  view.setUint32(16, RESERVE);
  framed.set(body, LENGTH + HEADER);
  return framed;
}

/** Throws when the block is too short to have one. */
export function readHeader(block: Uint8Array): AccessHeader {
  if (block.length < HEADER) throw new Error(`a block of ${block.length} bytes has no header`);
  return {
    command: uint16(block, 0),
    subCommand: uint16(block, 2),
    clientSeq: uint32(block, 4),
    result: (uint16(block, 8) << 16) >> 16,
    flag: uint16(block, 10),
  };
}

export function bodyOf(block: Uint8Array): Uint8Array {
  return block.subarray(HEADER);
}

export function commandOf(block: Uint8Array): number {
  return uint16(block, 0);
}

/** Puts blocks together again: a message of the socket may hold several, or a part of one. */
export class BlockReader {
  private rest = NOTHING;

  /** The blocks that are whole now, without their lengths. Throws when this is no stream of blocks. */
  read(bytes: Uint8Array): Uint8Array[] {
    const all = this.rest.length ? joined(this.rest, bytes) : bytes;
    const blocks: Uint8Array[] = [];
    let at = 0;
    while (at + LENGTH <= all.length) {
      const length = uint32(all, at);
      if (length < LENGTH || length > LARGEST) throw new Error(`a block of ${length} bytes`);
      if (at + length > all.length) break;
      blocks.push(all.subarray(at + LENGTH, at + length));
      at += length;
    }
    // a copy, because the socket may use its memory again
    this.rest = at < all.length ? all.slice(at) : NOTHING;
    return blocks;
  }
}

export interface Handshake {
  version?: number;
  appid?: string;
  authCode?: string;
  softwareVer?: number;
  deviceType?: number;
  /** Pairs of tag and value, which only one version of the protocol takes. */
  extension?: readonly (readonly [number, string | Uint8Array])[];
}

const HANDSHAKE = 71;
const LONGEST_TEXT = 16;

export function encodeHandshake(handshake: Handshake): Uint8Array {
  const block = new Uint8Array(HANDSHAKE);
  const view = viewOf(block);
  view.setUint16(0, QuoteCommand.CMD_CTRL);
  view.setUint32(2, handshake.version ?? 0);
  block.set(utf8(handshake.appid).subarray(0, LONGEST_TEXT), 6);
  block.set(utf8(handshake.authCode).subarray(0, LONGEST_TEXT), 22);
  view.setUint32(58, handshake.softwareVer ?? 0);
  view.setUint8(66, handshake.deviceType ?? 0);
  const extension = handshake.version === QuoteDefaults.ACCESS_PORTO_V1 ? (handshake.extension ?? []) : [];
  return packWithlength(extension.length ? joined(block, extensionOf(extension)) : block);
}

function extensionOf(pairs: NonNullable<Handshake['extension']>): Uint8Array {
  let bytes = new Uint8Array([pairs.length]);
  for (const [tag, value] of pairs) {
    const content = typeof value === 'string' ? utf8(value) : value;
    bytes = joined(joined(bytes, new Uint8Array([tag, content.length >> 8, content.length & 255])), content);
  }
  return bytes;
}

/** The server's answer to a handshake: 0 when it takes the terminal. */
export function encodeHandshakeAnswer(result: number): Uint8Array {
  const block = new Uint8Array(6);
  viewOf(block).setUint16(0, QuoteCommand.CMD_CTRL);
  viewOf(block).setInt16(4, result);
  return packWithlength(block);
}

export function handshakeResult(block: Uint8Array): number {
  return (uint16(block, 4) << 16) >> 16;
}

/** Thousands of headers are read each second, and a view of each would take longer than reading it. */
function uint16(bytes: Uint8Array, at: number): number {
  return ((bytes[at] as number) << 8) | (bytes[at + 1] as number);
}

function uint32(bytes: Uint8Array, at: number): number {
  return ((uint16(bytes, at) << 16) | uint16(bytes, at + 2)) >>> 0;
}

function viewOf({ buffer, byteOffset, byteLength }: Uint8Array): DataView {
  return new DataView(buffer, byteOffset, byteLength);
}

function joined(first: Uint8Array, second: Uint8Array): Uint8Array<ArrayBuffer> {
  const both = new Uint8Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
}

function utf8(text = ''): Uint8Array {
  return new TextEncoder().encode(text);
}
