import { createCipheriv, createDecipheriv, createHmac } from 'node:crypto';

export interface Signature {
  key: string;
  /** By the server's clock, in milliseconds. */
  ts: number;
  /** HMAC-SHA256 of the key and the time, in hex. */
  sign: string;
}

/**
 * Ciphers and signatures that the firm's file services check. The key and the vector are the deployment's settings
 * (SIGNING_KEY and SIGNING_IV), 16 letters or digits each. They stay in Node. `core/node/digest` has the digests.
 */
export function createSigning(env: Readonly<Record<string, string | undefined>> = process.env) {
  const setting = (name: string) => {
    const value = env[name] ?? '';
    if (!/^[A-Za-z0-9]{16}$/.test(value)) throw new Error(`${name} must be set to 16 letters or digits`);
    return value;
  };
  const md5Salt = (text: string) => createHmac('sha256', setting('SIGNING_KEY')).update(text).digest('hex');
  return {
    md5Salt,
    /** AES-128-CBC, in hex. */
    encrypt(text: string, key = setting('SIGNING_KEY'), iv = setting('SIGNING_IV')): string {
      const cipher = createCipheriv('aes-128-cbc', key, iv);
      return cipher.update(text, 'utf8', 'hex') + cipher.final('hex');
    },
    decrypt(text: string, key: string, iv: string): string {
      const decipher = createDecipheriv('aes-128-cbc', key, iv);
      return decipher.update(text, 'hex', 'utf8') + decipher.final('utf8');
    },
    getSign(key: string, serverTime: number): Signature {
      return { key, ts: serverTime, sign: md5Salt(`${key}${serverTime}`) };
    },
  };
}
