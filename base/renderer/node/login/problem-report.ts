import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { request as httpRequest } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { basename, dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import { isSuccess } from '../../../core/node/http-client';

/** Packs a folder's logs, and a note if there is one. Databases that lie among them stay where they are. */
export async function packLogs(folder: string, archive: string, note = ''): Promise<string> {
  await mkdir(dirname(archive), { recursive: true });
  const names = await readdir(folder, { recursive: true });
  const file = new ZipFile();
  const fail = (error: Error) => void (file.outputStream as Readable).destroy(error);
  file.on('error', fail);
  for (const name of names.filter((name) => name.endsWith('.log'))) {
    // `addFile` would fail with every log that grows meanwhile
    file.addReadStreamLazy(name.replaceAll('\\', '/'), (give) => {
      give(null, createReadStream(join(folder, name)).on('error', fail));
    });
  }
  if (note) file.addBuffer(Buffer.from(note), '说明.txt');
  file.end();
  await pipeline(file.outputStream, createWriteStream(archive));
  return archive;
}

/** Hands the file to the firm's file service and removes it here. */
export async function uploadReport(fileService: string, archive: string): Promise<void> {
  try {
    const url = new URL(`${fileService.replace(/\/+$/, '')}/files`);
    url.search = String(new URLSearchParams({ type: 'login', file_path: basename(archive) }));
    const { size } = await stat(archive);
    const send = url.protocol === 'http:' ? httpRequest : httpsRequest;
    await new Promise<void>((resolve, reject) => {
      const request = send(url, {
        method: 'POST',
        headers: { 'content-type': 'application/zip', 'content-length': size },
        timeout: 30_000,
      });
      request.on('timeout', () => request.destroy(new Error('上报超时')));
      request.on('error', reject).on('response', (response) => {
        response.resume();
        if (isSuccess(response)) resolve();
        else reject(new Error(`上报失败，状态码${response.statusCode}`));
      });
      createReadStream(archive).on('error', reject).pipe(request);
    });
  } finally {
    await rm(archive, { force: true });
  }
}
