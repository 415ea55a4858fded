import { gunzipSync } from 'node:zlib';
import { type QuoteCodec, ZIPPED } from '../../common/quote/commands';
import { type Codec, compileMessage } from '../codec';
import schema from './quote.proto?raw';

const compiled = new Map<string, Codec>();

export const quoteCodec: QuoteCodec = {
  encode: (message, record) => codecOf(message).encode(record),
  decode: (message, bytes, flag = 0) => codecOf(message).decode(flag & ZIPPED ? gunzipSync(bytes) : bytes),
};

function codecOf(message: string): Codec {
  const codec = compiled.get(message) ?? compileMessage(schema, message);
  compiled.set(message, codec);
  return codec;
}
