import { closeSync, openSync, readFileSync, readSync, statSync } from 'node:fs';
import { safeJSONParse } from '../common/json';
import { isRecord } from '../common/trade/row';

// A folder packed into one file (".asar"), which is read in place: a table of its files as JSON, then one file after the
// other.

/** A file, or a part of one that is read as if it were a file of this name. */
export interface FilePart {
  readonly name: string;
  readonly path: string;
  readonly start: number;
  readonly size: number;
}

/** The table's length stands at 12, the table from 16 on; what it says of places counts from behind it. */
const HEAD = 16;
const MOST = 64 << 20;

/** By their paths inside, separated by "/". Nothing when it is no such file. */
export function packedFiles(archive: string): ReadonlyMap<string, FilePart> {
  const found = new Map<string, FilePart>();
  const file = openSync(archive, 'r');
  try {
    const head = Buffer.alloc(HEAD);
    if (readSync(file, head, 0, HEAD, 0) < HEAD) return found;
    const [size, length] = [head.readUInt32LE(4), head.readUInt32LE(12)];
    const end = statSync(archive).size;
    if (length > Math.min(size, end, MOST)) return found;
    const table = Buffer.alloc(length);
    readSync(file, table, 0, length, HEAD);
    collect(safeJSONParse(table.toString('utf8')), '', (name, entry) => {
      const part = { name, path: archive, start: 8 + size + Number(entry['offset']), size: Number(entry['size']) };
      const isThere = Number.isSafeInteger(part.start) && part.size >= 0 && part.start + part.size <= end;
      if (isThere && part.start >= 8 + size) found.set(name, part);
    });
    return found;
  } finally {
    closeSync(file);
  }
}

export function readPart({ path, start, size }: FilePart): Buffer {
  const content = Buffer.alloc(size);
  const file = openSync(path, 'r');
  try {
    readSync(file, content, 0, size, start);
    return content;
  } finally {
    closeSync(file);
  }
}

export const readAsset = (asset: string | FilePart): Buffer =>
  typeof asset === 'string' ? readFileSync(asset) : readPart(asset);

function collect(folder: unknown, above: string, found: (name: string, entry: Record<string, unknown>) => void): void {
  const { files } = Object(folder) as { files?: unknown };
  for (const [name, entry] of Object.entries(Object(files))) {
    if (!isRecord(entry)) continue;
    if (isRecord(entry['files'])) collect(entry, `${above}${name}/`, found);
    // links, and files that lie beside the archive, have no place in it
    else if (typeof entry['offset'] === 'string') found(above + name, entry);
  }
}

/** Packs these files, by their paths inside. */
export function packFiles(files: Readonly<Record<string, string | Uint8Array>>): Buffer {
  const root: Record<string, unknown> = {};
  const contents: Buffer[] = [];
  let offset = 0;
  for (const [path, content] of Object.entries(files)) {
    const bytes = Buffer.from(content);
    const names = path.split('/');
    let folder = root;
    for (const name of names.slice(0, -1)) {
      folder[name] ??= { files: {} };
      folder = (folder[name] as { files: Record<string, unknown> }).files;
    }
    folder[names.at(-1)!] = { size: bytes.length, offset: String(offset) };
    contents.push(bytes);
    offset += bytes.length;
  }
  const table = Buffer.from(JSON.stringify({ files: root }));
  const padding = Buffer.alloc((4 - (table.length % 4)) % 4);
  const head = Buffer.alloc(HEAD);
  const size = table.length + padding.length;
  for (const [at, value] of [4, size + 8, size + 4, table.length].entries()) head.writeUInt32LE(value, at * 4);
  return Buffer.concat([head, table, padding, ...contents]);
}
