// The package `@ob/node` as pages get it. The work is done in a process of its own, so everything here is a promise.
// What it exports is an interface: nothing may be taken away.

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
  const binary = Array.from(input, (byte) => String.fromCharCode(byte)).join('');
  return digestOfBytes(btoa(binary));
}

export const getMd5ByPlainObject = helper<string, [object?: object | null, exclude?: string[]]>('getMd5ByPlainObject');
export const tgzip = helper<void, [source: string, target?: string]>('tgzip');
export const untgzip = helper<void, [archive: string, target?: string]>('untgzip');
export const zip = helper<void, [source: string, target?: string]>('zip');
export const unzip = helper<void, [archive: string, target?: string]>('unzip');
export const mkdirp = helper<boolean, [path: string]>('mkdirp');
export const rmrfAsync = helper<void, [path: string]>('rmrfAsync');
export const rmrf = rmrfAsync;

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
