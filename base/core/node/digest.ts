import { createHash } from 'node:crypto';
import { closeSync, existsSync, openSync, readSync } from 'node:fs';
import { processLog } from '../common/process-log';

/** The digest in lower-case hex; "" for nothing, a missing file or a fault, which is logged. */
export function md5(input: string | Uint8Array, isFile = false): string {
  try {
    if (!input || input.length === 0) return '';
    if (!isFile) return createHash('md5').update(input).digest('hex');
    const path = typeof input === 'string' ? input : Buffer.from(input);
    return existsSync(path) ? md5OfFile(path) : '';
  } catch (error) {
    processLog.error('[md5]', error);
    return '';
  }
}

/** A digest that doesn't depend on the order of the keys. Empty texts and excluded keys don't count. */
export function getMd5ByPlainObject(object?: Record<string, unknown> | null, exclude: readonly string[] = []): string {
  const pairs = Object.keys(object ?? {})
    .sort()
    .filter((key) => object![key] !== '' && !exclude.includes(key))
    .map((key) => ({ key, value: object![key] }));
  return pairs.length > 0 ? md5(JSON.stringify(pairs)) : '';
}

/** Piece by piece: an update is larger than what one read may hold. */
function md5OfFile(path: string | Buffer): string {
  const hash = createHash('md5');
  const piece = Buffer.allocUnsafe(1 << 20);
  const file = openSync(path, 'r');
  try {
    for (let length = 1; length > 0; ) {
      length = readSync(file, piece);
      hash.update(piece.subarray(0, length));
    }
  } finally {
    closeSync(file);
  }
  return hash.digest('hex');
}
