import { promisify } from 'node:util';
import { unzip } from 'node:zlib';
import type { Port } from '../../../../shell/common/types';
import { isRecord } from '../../../core/common/trade/row';
import { md5 as digestOf } from '../../../core/node/digest';
import { HttpClient, isSuccess } from '../../../core/node/http-client';
import type { FileReply, FileRequest } from '../../common/base-info/file-client';

type Fetched = Omit<FileReply, 'id' | 'hasBytes'> & { bytes?: Uint8Array };

const unpack = promisify<Uint8Array, { chunkSize: number }, Buffer>(unzip);
/** Files unpack to several megabytes; in small pieces that takes many times as long. */
const PIECE = { chunkSize: 1 << 22 };

/** Fetches, checks and unpacks what the page at the other end of the port asks for. */
export function serveFiles(port: Port): void {
  port.onMessage(async (message) => {
    if (!isRequest(message)) return;
    const { id, url, md5 } = message;
    const { bytes, ...reply } = await fetchFile(url, md5);
    port.postMessage({ id, hasBytes: bytes !== undefined, ...reply } satisfies FileReply);
    if (bytes) port.postMessage(bytes);
  });
}

/** The unpacked file, if it is the one whose digest was announced. */
export async function fetchFile(url: string, md5: string): Promise<Fetched> {
  let hasArrived = false;
  let isValid: boolean | undefined;
  try {
    // the time keeps every cache on the way from answering
    const { body, response } = await new HttpClient().get(url, { time: Date.now() });
    if (!isSuccess(response)) return { hasArrived, error: `下载失败 status ${response.statusCode}` };
    hasArrived = true;
    const digest = digestOf(body);
    isValid = digest === md5.toLowerCase();
    if (!isValid) return { hasArrived, isValid, error: `md5校验失败 ${digest} ${md5}` };
    return { hasArrived, isValid, bytes: await unpack(body, PIECE) };
  } catch (error) {
    return { hasArrived, isValid, error: String(error) };
  }
}

function isRequest(message: unknown): message is FileRequest {
  return isRecord(message) && [message['url'], message['md5']].every((text) => typeof text === 'string');
}
