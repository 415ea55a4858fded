// The package `@ob/node` as pages get it. The work is done in a process of its own, so everything here is a promise.
// What it exports is an interface: nothing may be taken away.

import { IPC_EVENTS } from '../common/ipc-events';

interface NodeProcedures {
  node: { call: { mutate(call: { name: string; args: unknown[] }): Promise<unknown> } };
}

function helper<Result, Args extends unknown[]>(name: string) {
  const { client } = globalThis as unknown as { client: NodeProcedures };
  return (...args: Args) => client.node.call.mutate({ name, args }) as Promise<Result>;
}

type Digest = Promise<string>;
const digest = helper<string, [text: string, isFile?: boolean]>('md5');
const digestOfBytes = helper<string, [base64: string]>('md5OfBytes');

export function md5(input: string | Uint8Array, isFile = false): Digest {
  if (typeof input === 'string') return digest(input, isFile);
  return digestOfBytes(toBase64(input));
}

export const getMd5ByPlainObject = helper<string, [object?: object | null, exclude?: string[]]>('getMd5ByPlainObject');
export const tgzip = helper<void, [source: string, target?: string]>('tgzip');
export const untgzip = helper<void, [archive: string, target?: string]>('untgzip');
export const zip = helper<void, [source: string, target?: string]>('zip');
export const unzip = helper<void, [archive: string, target?: string]>('unzip');
/** In place of the files stands an archive of them, whose path this answers. */
export const packFiles = helper<string, [folder: string, names: readonly string[]]>('packFiles');
export const downloadArchive = helper<void, [address: string, query: Record<string, string>, archive: string]>(
  'downloadArchive',
);
export const mkdirp = helper<boolean, [path: string]>('mkdirp');
export const rmrfAsync = helper<void, [path: string]>('rmrfAsync');
export const rmrf = rmrfAsync;

export const readText = helper<string, [path: string, encoding?: string]>('readText');
export const readBase64 = helper<string, [path: string]>('readBase64');
/** Those of these paths at which a file is. */
export const existingFiles = helper<string[], [paths: readonly string[]]>('existingFiles');
const writeFileFor = helper<void, [path: string, content: string, isBase64: boolean]>('writeFile');

/** Writes the file whole or not at all; rejects when it can't. */
export function writeFile(path: string, content: string | Uint8Array): Promise<void> {
  if (typeof content === 'string') return writeFileFor(path, content, false);
  return writeFileFor(path, toBase64(content), true);
}

/** Writes it whole, beside what is there: a name that is taken gets a number. Answers its path; rejects with what the user can do. */
export const writeNewFile = helper<string, [folder: string, name: string, base64: string, numbered?: string]>(
  'writeNewFile',
);
/** Asks the firm's file service, which knows by the signature who asks. Answers the file in base64; rejects with what it says. */
export const fetchSigned = helper<string, [address: string, asked: object, orgid: string, serverTime: number]>(
  'fetchSigned',
);

export interface FileKind {
  name: string;
  /** Without the dot. */
  extensions: string[];
}

interface Dialogs {
  OB: { ipc: { invoke(channel: string, name: string, options: object): Promise<unknown> } };
}

/** Asks the user where to save. Answers the file's path, or "" when the user wanted none. */
export async function saveFile(name: string, content: string | Uint8Array, kinds: FileKind[] = []): Promise<string> {
  const { ipc } = (globalThis as unknown as Dialogs).OB;
  const options = { defaultPath: name, filters: kinds };
  const answer = await ipc.invoke(IPC_EVENTS.invoke.dialog, 'showSaveDialog', options);
  const { filePath = '' } = answer as { filePath?: string };
  if (filePath) await writeFile(filePath, content);
  return filePath;
}

function toBase64(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}

type Adapters = Record<string, unknown>[];
export const getNetworkInfoByExec = helper<Adapters | undefined, []>('getNetworkInfoByExec');
export const getNetworkInfoByOS = helper<Adapters, [family?: 'IPv4' | 'IPv6']>('getNetworkInfoByOS');

interface Answer {
  data: unknown;
  headers: Record<string, unknown>;
}
type Headers = Record<string, string | number>;

const shared = {
  get: helper<Answer, [url: string, params?: object, headers?: Headers]>('get'),
  post: helper<Answer, [url: string, body?: unknown, headers?: Headers]>('post'),
};
export const Request = { getInstance: () => shared };

/** Pages run no commands. As with every failure, the result says so. */
export async function execPromisfy(command: string) {
  return { error: new Error(`Pages run no commands: ${command.split(' ')[0]}`), stdout: '', stderr: '' };
}
export const execSync = execPromisfy;
