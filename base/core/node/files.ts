import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { readFile, rm, stat } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';

/** A virus scanner may hold a file for a moment on Windows. */
const patience = { maxRetries: 3, retryDelay: 100 };

/** In any encoding that browsers know, such as "gbk". */
export async function readText(path: string, encoding = 'utf-8'): Promise<string> {
  return new TextDecoder(encoding).decode(await readFile(path));
}

export async function readBase64(path: string): Promise<string> {
  return (await readFile(path)).toString('base64');
}

/** Those of these paths at which a file is. */
export async function existingFiles(paths: readonly string[]): Promise<string[]> {
  const found = await Promise.all(
    paths.map((path) =>
      stat(path).then(
        (there) => there.isFile(),
        () => false,
      ),
    ),
  );
  return paths.filter((_, index) => found[index]);
}

/** Makes the folder with all above it. True when something is there afterwards, false when a file is in the way. */
export function mkdirp(path: string): boolean {
  if (existsSync(path)) return true;
  try {
    mkdirSync(path, { recursive: true });
    return true;
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === 'ENOTDIR' || code === 'EEXIST') return false;
    throw error;
  }
}

/** Removes a file, or a folder with everything in it. What isn't there is no error. */
export function rmrf(path: string): void {
  rmSync(path, { recursive: true, force: true, ...patience });
}

export function rmrfAsync(path: string): Promise<void> {
  return rm(path, { recursive: true, force: true, ...patience });
}

/** A name beside the file to write its new content to. */
export function temporaryName(path: string): string {
  return `${path}.${process.pid}-${Math.random().toString(36).slice(2)}.part`;
}

/** Throws when no file can be made in the folder. What the system says of its rights isn't true everywhere. */
export function checkWritable(folder: string): void {
  const path = temporaryName(join(folder, 'check'));
  writeFileSync(path, '');
  rmSync(path);
}

/** Writes the file under another name first: whoever reads it finds the old content or the new, never half of it. */
export function writeWholeFile(path: string, content: string | Uint8Array, mode?: number): void {
  const written = temporaryName(path);
  mkdirSync(dirname(path), { recursive: true });
  try {
    writeFileSync(written, content, { flush: true, mode });
    renameSync(written, path);
  } catch (error) {
    rmSync(written, { force: true });
    throw error;
  }
}

/**
 * Writes a file that takes nobody's place: where there is one of its name, it gets a number, which stands for the "#" in
 * `numbered`. Answers its path. Nothing comes between the look for a free name and its use, so that files which are written at
 * once don't take each other's.
 */
export function writeNewFile(folder: string, name: string, content: Uint8Array, numbered = '(#)'): string {
  const { name: stem, ext } = parse(name);
  // the file's own name may be as long as the disk allows
  const written = temporaryName(join(folder, 'new'));
  mkdirSync(folder, { recursive: true });
  try {
    writeFileSync(written, content, { flush: true });
    for (let count = 0; ; count++) {
      const path = join(folder, count ? `${stem}${numbered.replace('#', String(count))}${ext}` : name);
      if (existsSync(path)) continue;
      renameSync(written, path);
      return path;
    }
  } catch (error) {
    rmSync(written, { force: true });
    throw error;
  }
}
