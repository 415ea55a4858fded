/*
 * Runs the archive functions on real files: packing and unpacking, refusing entries that lead
 * outside the target, replacing files by their archive, and downloading. Each test works in a
 * fresh temporary folder, which is filled before it and deleted after it. Unusual archives are put
 * together by hand or by changing the bytes of a packed one, and downloads come from a local
 * server.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { Header } from 'tar';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { downloadArchive, packFiles, tgzip, untgzip, unzip, zip } from './archive';

let folder = '';
/**
 * Reads `folder` at the time of the call, so it gives a useful path only inside a hook or a test,
 * not while the tests are being declared.
 */
const at = (...names: string[]) => join(folder, ...names);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'archive-'));
  mkdirSync(at('source/终端/empty'), { recursive: true });
  writeFileSync(at('source/a.txt'), 'a');
  // Each character takes three bytes in UTF-8, so the file has 300,000 bytes. Reading back 100,000
  // characters shows that none was lost or broken.
  writeFileSync(at('source/终端/b.txt'), '乙'.repeat(100_000));
});

afterEach(() => rmSync(folder, { recursive: true }));

it.each([
  ['.tar.gz', tgzip, untgzip],
  ['.zip', zip, unzip],
] as const)('packs a folder into %s and unpacks the same', async (extension, pack, unpack) => {
  // The trailing slash must not matter: the archive belongs beside the folder as `source.tar.gz`
  // or `source.zip`, not inside it.
  await pack(at('source/'));
  await pack(at('source'), at('named'));
  await unpack(at(`source${extension}`), at('target'));
  expect(existsSync(at(`named${extension}`))).toBe(true);
  // The recursive listing also covers the empty folder, which would be lost if only files were
  // packed.
  expect(readdirSync(at('target'), { recursive: true }).sort()).toEqual(
    readdirSync(at('source'), { recursive: true }).sort(),
  );
  expect(readFileSync(at('target/终端/b.txt'), 'utf8')).toHaveLength(100_000);
});

// this one opens, but refuses to be read
it.runIf(process.platform === 'linux')('a file that cannot be read fails the zip', async () => {
  // The link leads to a file whose read fails with EIO. That error has to reject the promise, not
  // leave an archive without the file.
  symlinkSync('/proc/self/mem', at('source/locked'));
  await expect(zip(at('source'))).rejects.toThrow('EIO');
});

/**
 * Writes the tar block by block, since a packed folder can't contain names such as `../evil.txt`.
 * A file is a header and its four bytes, filled up with zeros to a block of 512; a link is a
 * header alone.
 */
function tarOf(entries: { path: string; type: 'File' | 'SymbolicLink'; linkpath?: string }[]): string {
  const blocks = entries.flatMap((entry) => {
    const header = new Header({ ...entry, size: entry.type === 'File' ? 4 : 0, mode: 0o644, mtime: new Date(0) });
    header.encode();
    return entry.type === 'File' ? [header.block!, Buffer.concat([Buffer.from('evil')], 512)] : [header.block!];
  });
  // Two blocks of zeros, 1024 bytes, mark the end of a tar.
  writeFileSync(at('bad.tar'), Buffer.concat([...blocks, Buffer.alloc(1024)]));
  return at('bad.tar');
}

describe('an archive that leads outside the target folder', () => {
  it.each([
    ['upwards', [{ path: '../evil.txt', type: 'File' }]],
    ['by an absolute name', [{ path: '/tmp/evil.txt', type: 'File' }]],
    [
      'over a link of its own',
      [
        { path: 'link', type: 'SymbolicLink', linkpath: '..' },
        { path: 'link/evil.txt', type: 'File' },
      ],
    ],
    ['by a link', [{ path: 'link', type: 'SymbolicLink', linkpath: '/etc/hostname' }]],
  ] as const)('is refused: tar, %s', async (_way, entries) => {
    await expect(untgzip(tarOf([...entries]), at('target'))).rejects.toThrow();
    // `..` seen from `target` is the test's own folder, so both the upward name and the path over
    // the link would put the file here.
    expect(existsSync(at('evil.txt'))).toBe(false);
    expect(existsSync('/tmp/evil.txt')).toBe(false);
  });

  it('is refused: zip, upwards', async () => {
    mkdirSync(at('source/xx'));
    writeFileSync(at('source/xx/evil.txt'), 'evil');
    await zip(at('source'));
    // `xx` and `..` are equally long, so the lengths and offsets recorded in the zip stay right.
    // Latin-1 maps each byte to one character and back, which keeps the binary data intact.
    const bytes = readFileSync(at('source.zip')).toString('latin1').replaceAll('xx/evil', '../evil');
    writeFileSync(at('bad.zip'), bytes, 'latin1');
    await expect(unzip(at('bad.zip'), at('target'))).rejects.toThrow();
    expect(existsSync(at('evil.txt'))).toBe(false);
  });

  it('is refused: zip, over a link that was there', async () => {
    mkdirSync(at('target'));
    mkdirSync(at('elsewhere'));
    // The names in this archive are harmless; it is the existing link that would carry `终端/b.txt`
    // into the other folder.
    symlinkSync(at('elsewhere'), at('target/终端'));
    await zip(at('source'));
    await expect(unzip(at('source.zip'), at('target'))).rejects.toThrow('outside');
    expect(readdirSync(at('elsewhere'))).toEqual([]);
  });
});

it('an archive takes the place of its files once it is whole', async () => {
  for (const name of ['1.pdf', '2.pdf', '3.pdf']) writeFileSync(at(name), name);
  await expect(packFiles(folder, ['1.pdf', '2.pdf', 'none.pdf'])).rejects.toThrow();
  // After the failure the two files that do exist are still there, and no partial archive is left
  // beside them.
  expect(readdirSync(folder).sort()).toEqual(['1.pdf', '2.pdf', '3.pdf', 'source']);
  // Three files are named after the first and the last, `1-3`; the two files further down give
  // only `4`.
  expect(await packFiles(folder, ['1.pdf', '2.pdf', '3.pdf'])).toBe(at('1-3.zip'));
  expect(readdirSync(folder).sort()).toEqual(['1-3.zip', 'source']);
  await unzip(at('1-3.zip'), at('target'));
  expect(readdirSync(at('target')).sort()).toEqual(['1.pdf', '2.pdf', '3.pdf']);
  writeFileSync(at('4.pdf'), '');
  writeFileSync(at('5.pdf'), '');
  expect(await packFiles(folder, ['4.pdf', '5.pdf'])).toBe(at('4.zip'));
});

it('half an archive, and what is none, is not kept, and nothing says its credential', async () => {
  await zip(at('source'), at('whole'));
  const whole = readFileSync(at('whole.zip'));
  const bodies: Record<string, Buffer> = {
    '/whole': whole,
    '/half': whole.subarray(0, -30),
    '/text': Buffer.from('{}'),
  };
  const server = createServer(({ url = '' }, response) => {
    const body = bodies[url.split('?')[0]!];
    response.writeHead(body ? 200 : 403).end(body);
  });
  // Port 0 lets the system choose a free one, so the address can be read only after the server is
  // listening.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const fetched = (path: string) => downloadArchive(origin + path, { auth: 'secret' }, at('day.zip'));
  for (const path of ['/half', '/text', '/none']) {
    // The rejection becomes a value to examine. A download that wrongly succeeds yields no `Error`
    // and fails the next check.
    const error = await fetched(path).catch((reason: unknown) => reason);
    expect(error).toBeInstanceOf(Error);
    // `inspect` also prints nested properties and causes, so the credential can't hide outside the
    // message.
    expect(inspect(error)).not.toContain('secret');
  }
  // Neither `day.zip` nor a partly written file may remain after the three failures.
  expect(readdirSync(folder).sort()).toEqual(['source', 'whole.zip']);
  await fetched('/whole');
  expect(readFileSync(at('day.zip'))).toEqual(whole);
  server.close();
});
