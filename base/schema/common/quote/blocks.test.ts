/*
 * Pins the bytes of framed blocks and handshakes, then checks that the reader recovers blocks from
 * a stream cut at different sizes. Encoders put four length bytes in front, but readHeader and
 * bodyOf expect a block without them, as BlockReader hands it out.
 */
import { expect, it } from 'vitest';
import { BlockReader, bodyOf, encodeBlock, encodeHandshake, packWithlength, readHeader } from './blocks';
import { QuoteDefaults } from './commands';

/**
 * Extremes for the readers: without the unsigned shift clientSeq would come back as -1, and
 * without sign extension result would be 65534.
 */
const header = { command: 43, subCommand: 4, clientSeq: 4294967295, result: -2, flag: 1 };

it('counts the length itself', () => {
  expect([...packWithlength(new Uint8Array())]).toEqual([0, 0, 0, 4]);
  const block = encodeBlock(header, new Uint8Array([7, 8]));
  expect([...block]).toEqual([0, 0, 0, 22, 0, 43, 0, 4, 255, 255, 255, 255, 255, 254, 0, 1, 48, 0, 0, 0, 7, 8]);
  expect([readHeader(block.subarray(4)), [...bodyOf(block.subarray(4))]]).toEqual([header, [7, 8]]);
});

it('introduces a terminal in 75 bytes, and by more where the protocol has room for it', () => {
  const frame = encodeHandshake({ softwareVer: 0x01020304, deviceType: 5, extension: [[1, 'x']] });
  // Keeps nonzero bytes with their index, which is 4 above the offset in encodeHandshake:
  // deviceType goes from 66 to 70.
  const bytes = Object.entries(frame).filter(([, byte]) => byte);
  expect(frame).toHaveLength(75);
  expect(bytes).toEqual([
    ['3', 75],
    ['5', 255],
    ['62', 1],
    ['63', 2],
    ['64', 3],
    ['65', 4],
    ['70', 5],
  ]);
  const version = QuoteDefaults.ACCESS_PORTO_V1;
  const longer = encodeHandshake({ version, appid: 'a name of more than 16 bytes', extension: [[9, '值']] });
  // One pair, tag 9, a length of 3 in two bytes, then the UTF-8 text.
  expect([...longer.subarray(75)]).toEqual([1, 9, 0, 3, 229, 128, 188]);
  expect(new TextDecoder().decode(longer.subarray(10, 27))).toBe('a name of more t\0');
});

it('finds the blocks however the stream is cut', () => {
  const bodies = [[], [1, 2, 3], Array.from({ length: 40 }, (_, at) => at)];
  const stream = Uint8Array.from(bodies.flatMap((body) => [...encodeBlock(header, new Uint8Array(body))]));
  // A block without a body takes 20 bytes, so 19 and 21 cut just beside its end, and 1 and 3 cut
  // inside the length.
  for (const size of [1, 3, 19, 20, 21, 64, stream.length]) {
    const reader = new BlockReader();
    const found: number[][] = [];
    for (let at = 0; at < stream.length; at += size) {
      // the socket uses its memory again
      const piece = stream.slice(at, at + size);
      for (const block of reader.read(piece)) found.push([...bodyOf(block)]);
      // Fails if the reader keeps a view of the piece as its rest instead of a copy.
      piece.fill(0);
    }
    expect(found).toEqual(bodies);
  }
});

it.each([[[0, 0, 0, 3]], [[255, 255, 255, 255]]])('gives up a stream that is none: %o', (bytes) => {
  expect(() => new BlockReader().read(new Uint8Array(bytes))).toThrow('a block of');
});
