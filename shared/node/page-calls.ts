import { fetchSigned } from '../../base/backend/node/file-service';
import { processLog } from '../../base/core/common/process-log';
import { getMd5ByPlainObject, md5 } from '../../base/core/node/digest';
import { writeNewFile, writeWholeFile } from '../../base/core/node/files';
import { HttpClient } from '../../base/core/node/http-client';
import {
  downloadArchive,
  existingFiles,
  getNetworkInfoByExec,
  getNetworkInfoByOS,
  mkdirp,
  packFiles,
  readBase64,
  readText,
  rmrfAsync,
  tgzip,
  untgzip,
  unzip,
  zip,
} from '../../base/core/node/node-package';
import { writeFault } from '../../base/core/node/write-fault';

/** Runs a helper of `@ob/node` for a page. Commands are not among them. */
export async function callForPage(name: string, args: readonly unknown[]): Promise<unknown> {
  if (!Object.hasOwn(helpers, name)) throw new Error(`Pages can't call "${name}"`);
  const call = helpers[name as keyof typeof helpers] as (...args: readonly unknown[]) => unknown;
  return call(...args);
}

const helpers = {
  md5: (input: string, isFile?: boolean) => md5(input, isFile),
  md5OfBytes: (base64: string) => md5(Buffer.from(base64, 'base64')),
  writeFile: (path: string, content: string, isBase64?: boolean) =>
    writeWholeFile(path, isBase64 ? Buffer.from(content, 'base64') : content),
  writeNewFile(folder: string, name: string, base64: string, numbered?: string): string {
    try {
      return writeNewFile(folder, name, Buffer.from(base64, 'base64'), numbered);
    } catch (error) {
      processLog.error('[writeNewFile] not written:', folder, name, error);
      throw new Error(writeFault(error));
    }
  },
  readText,
  readBase64,
  existingFiles,
  getMd5ByPlainObject,
  tgzip,
  untgzip,
  zip,
  unzip,
  packFiles,
  downloadArchive,
  fetchSigned,
  mkdirp,
  rmrfAsync,
  getNetworkInfoByExec,
  getNetworkInfoByOS,
  async get(...args: Parameters<HttpClient['get']>) {
    const { data, headers } = await HttpClient.getInstance().get(...args);
    return { data, headers };
  },
  async post(...args: Parameters<HttpClient['post']>) {
    const { data, headers } = await HttpClient.getInstance().post(...args);
    return { data, headers };
  },
};
