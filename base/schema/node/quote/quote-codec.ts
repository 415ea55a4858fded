import { gunzipSync } from 'node:zlib';
import { type QuoteCodec, ZIPPED } from '../../common/quote/commands';
import { type Codec, compileMessage } from '../codec';
import schema from './quote.proto?raw';

export const quoteCodec = codecOf(schema);

/** Compiles each message of a schema when it is first needed. */
export function codecOf(schema: string): QuoteCodec {
  const compiled = new Map<string, Codec>();
  const get = (message: string): Codec => {
    const codec = compiled.get(message) ?? compileMessage(schema, message);
    compiled.set(message, codec);
    return codec;
  };
  return {
    encode: (message, record) => get(message).encode(record),
    decode: (message, bytes, flag = 0) => get(message).decode(flag & ZIPPED ? gunzipSync(bytes) : bytes),
  };
}
