import { createHash } from 'node:crypto';
import { type Level2AuthReq, signedText } from '../../common/level2/messages';
import { codecOf } from '../quote/quote-codec';
import schema from './level2.proto?raw';

export const level2Codec = codecOf(schema);

/** Proves that whoever logs in knows the password. */
export function signLogin(login: Omit<Level2AuthReq, 'sha256'>, password: string): string {
  return createHash('sha256').update(signedText(login, password)).digest('base64');
}
