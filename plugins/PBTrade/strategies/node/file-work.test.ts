/*
 * Runs read and upload jobs on a real temporary file against a local HTTP server that keeps the
 * bodies it receives. The file is changed before or during an upload, and the job must then reject
 * without a complete body arriving.
 */
import { appendFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, expect, test } from 'vitest';
import type { FileInfo } from '../common/platform';
import { doFileJob } from './file-work';

const folder = mkdtempSync(join(tmpdir(), 'file-work-'));
const whole: string[] = [];
const server = createServer(async (request, response) => {
  // A request broken off midway makes buffer reject; it becomes undefined here, so `whole` holds
  // complete bodies only.
  const body = await buffer(request).catch(() => undefined);
  if (!body) return;
  whole.push(String(body));
  response.end('{"code":0}');
});
afterAll(() => {
  server.close().closeAllConnections();
  rmSync(folder, { recursive: true });
});

const upload = async (path: string, { file_size: size, file_md5: md5 }: FileInfo, tell = () => {}) => {
  if (!server.listening) await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/files`;
  return doFileJob({ do: 'upload', path, url, size, md5 }, tell);
};

test('a file gets there as the platform was told of it, or not at all', async () => {
  const path = join(folder, `a'"#%20 ..b.json`);
  for (const content of ['', 'x'.repeat(300_000)]) {
    writeFileSync(path, content);
    const [told] = await doFileJob({ do: 'read', paths: [path] }, () => {});
    await upload(path, told!);
    // pop also empties `whole` for the check at the end of the round. The slice skips the boundary
    // line.
    expect(whole.pop()?.split('\r\n').slice(1, 5)).toEqual([
      `Content-Disposition: form-data; name="file"; filename="a'%22%23%2520%20..b.json"`,
      'Content-Type: application/octet-stream',
      ...['', content],
    ]);
    // longer, written anew, or longer while it is on its way
    const grow = () => appendFileSync(path, 'x'.repeat(200_000));
    if (content) await expect(upload(path, told!, grow)).rejects.toThrow('文件在读取后有变化');
    grow();
    await expect(upload(path, told!)).rejects.toThrow('文件在读取后有变化');
    // Same length as was told, so only the MD5 can give the change away. Empty content stays
    // identical, hence the condition below.
    writeFileSync(path, 'y'.repeat(content.length));
    if (content) await expect(upload(path, told!)).rejects.toThrow('文件在读取后有变化');
    expect(whole).toEqual([]);
  }
});
