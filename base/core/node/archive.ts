import { createWriteStream } from 'node:fs';
import { mkdir, readdir, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, parse, resolve, sep } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { create, extract } from 'tar';
import { openPromise } from 'yauzl';
import { ZipFile } from 'yazl';
import { processLog } from '../common/process-log';
import { rmrfAsync, temporaryName } from './files';
import { HttpClient } from './http-client';

// Folders as .tar.gz and .zip. An archive holds what is in the folder, without the folder itself. Archives come from
// outside: one with an entry that would land outside the target folder is refused.

/** Packs a folder; the archive lies beside it unless named. */
export async function tgzip(source: string, target?: string): Promise<void> {
  const file = resolve(archiveName(source, target, '.tar.gz'));
  await create({ gzip: true, cwd: source, file, filter: (name) => resolve(source, name) !== file }, ['.']);
}

export async function zip(source: string, target?: string): Promise<void> {
  const path = archiveName(source, target, '.zip');
  const files: Packed[] = [];
  const emptyFolders: string[] = [];
  // written only after the walk, so that an archive inside the folder does not pack itself
  for (const entry of await readdir(source, { recursive: true })) {
    const from = join(source, entry);
    const { isFile, isEmptyFolder } = await kindOf(from);
    const name = entry.replaceAll(sep, '/');
    if (isFile && resolve(from) !== resolve(path)) files.push({ path: from, name });
    else if (isEmptyFolder) emptyFolders.push(name);
  }
  await zipFiles(files, path, emptyFolders);
}

export interface Packed {
  readonly path: string;
  /** In the archive. */
  readonly name: string;
  readonly compress?: boolean;
}

/** Writes an archive of these files. */
export async function zipFiles(
  files: readonly Packed[],
  archive: string,
  emptyFolders: readonly string[] = [],
): Promise<void> {
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  // a file that can't be read is told here alone: the stream would wait for ever
  zip.on('error', (error) => output.destroy(error));
  for (const { path, name, compress = true } of files) zip.addFile(path, name, { compress });
  for (const name of emptyFolders) zip.addEmptyDirectory(name);
  zip.end();
  await pipeline(output, createWriteStream(archive, { flush: true }));
}

/** Puts an archive of them in the place of files of a folder: they go once it is whole. Answers its path. */
export async function packFiles(folder: string, names: readonly string[]): Promise<string> {
  const [first = '', last = ''] = [names[0], names.at(-1)].map((name) => parse(name ?? '').name);
  const archive = join(folder, `${names.length > 2 ? `${first}-${last}` : first}.zip`);
  const files = names.map((name) => ({ path: join(folder, name), name }));
  await madeWhole(archive, (part) => zipFiles(files, part));
  for (const { path } of files) {
    if (path !== archive) await rmrfAsync(path).catch((error) => processLog.warn('[packFiles] left behind:', error));
  }
  return archive;
}

/** Fetches an archive. It has its name once it has arrived whole, and is one. */
export async function downloadArchive(address: string, query: Record<string, string>, archive: string): Promise<void> {
  const url = new URL(address);
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
  await madeWhole(archive, async (part) => {
    await HttpClient.getInstance().download(url, part);
    // its list of files stands at its end
    (await openPromise(part)).close();
  });
}

/** The file has its name once it is complete, and there is nothing of it before. */
async function madeWhole(path: string, write: (part: string) => Promise<void>): Promise<void> {
  const part = temporaryName(path);
  try {
    await write(part);
    await rename(part, path);
  } catch (error) {
    await rm(part, { force: true });
    throw error;
  }
}

/** Unpacks into the folder; without one, into a folder of the archive's name in the working folder. */
export async function untgzip(archive: string, target: string = folderName(archive)): Promise<void> {
  await mkdir(target, { recursive: true });
  await extract({ file: archive, cwd: target, strict: true, preserveOwner: false });
}

export async function unzip(archive: string, target: string = folderName(archive)): Promise<void> {
  await mkdir(target, { recursive: true });
  const root = await realpath(target);
  // refuses names that are absolute or go upwards
  const file = await openPromise(archive);
  try {
    for await (const entry of file.eachEntry()) {
      const path = resolve(root, entry.fileName);
      const folder = entry.fileName.endsWith('/') ? path : dirname(path);
      await makeInside(root, folder);
      if (folder === path) continue;
      await rm(path, { force: true });
      const mode = (entry.externalFileAttributes >>> 16) & 0o777;
      await pipeline(await file.openReadStreamPromise(entry), createWriteStream(path, { mode: mode || 0o666 }));
    }
  } finally {
    file.close();
  }
}

/** Links that were in the target folder before could lead elsewhere. */
async function makeInside(root: string, folder: string): Promise<void> {
  if (folder === root) return;
  await makeInside(root, dirname(folder));
  await mkdir(folder, { recursive: true });
  if ((await realpath(folder)) !== folder) throw new Error(`Entry leads outside the target folder: ${folder}`);
}

async function kindOf(path: string): Promise<{ isFile: boolean; isEmptyFolder: boolean }> {
  const found = await stat(path).catch(() => undefined);
  return {
    isFile: found?.isFile() ?? false,
    isEmptyFolder: (found?.isDirectory() ?? false) && (await readdir(path)).length === 0,
  };
}

function archiveName(source: string, target = source.replace(/[\\/]+$/, ''), extension: string): string {
  return target.endsWith(extension) ? target : target + extension;
}

function folderName(archive: string): string {
  const name = resolve(basename(archive));
  // an archive in the working folder has that name already
  return name === resolve(archive) ? name.replace(/(\.tar)?\.[^.]+$/, '') : name;
}
