import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { processLog } from '../../../core/common/process-log';
import { writeWholeFile } from '../../../core/node/files';
import { run } from './safe-input';

// What a start leaves for the next one in the settings, and nobody but this user of the machine can read: Windows has a
// key for each user; elsewhere it is a file that only he may open. Settings that are copied or sent tell nothing.

const KEY = 'kept-secret.key';
const cipher = 'aes-256-gcm';
const powershell = ['-NoProfile', '-NonInteractive', '-Command'];
const read = '$text = [Console]::In.ReadToEnd().Trim();';

export async function protect(text: string, folder: string): Promise<string> {
  if (process.platform === 'win32') {
    const hide = `${read} ConvertTo-SecureString $text -AsPlainText -Force | ConvertFrom-SecureString`;
    const hidden = await run('powershell', [...powershell, hide], text);
    if (!hidden) throw new Error('未能保护登录信息');
    return hidden;
  }
  const [key, iv] = [randomBytes(32), randomBytes(12)];
  writeWholeFile(join(folder, KEY), key, 0o600);
  const hiding = createCipheriv(cipher, key, iv);
  const hidden = Buffer.concat([hiding.update(text, 'utf8'), hiding.final()]);
  return Buffer.concat([iv, hiding.getAuthTag(), hidden]).toString('base64');
}

/** "" when it can't be read, or was before. */
export async function unprotect(hidden: string, folder: string): Promise<string> {
  if (process.platform === 'win32') {
    const show = `${read} [Net.NetworkCredential]::new('', (ConvertTo-SecureString $text)).Password`;
    return run('powershell', [...powershell, show], hidden);
  }
  try {
    const key = readFileSync(join(folder, KEY));
    rmSync(join(folder, KEY));
    const bytes = Buffer.from(hidden, 'base64');
    const showing = createDecipheriv(cipher, key, bytes.subarray(0, 12)).setAuthTag(bytes.subarray(12, 28));
    return Buffer.concat([showing.update(bytes.subarray(28)), showing.final()]).toString('utf8');
  } catch (error) {
    processLog.warn('[login] the kept secret could not be read', error);
    return '';
  }
}
