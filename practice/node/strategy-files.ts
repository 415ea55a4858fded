/*
 * Keeps uploaded files in the platform's `stored` map: a POST cuts one file out of a form and
 * stores it, and any other method returns the bytes under `file_path`. Both sides must agree on
 * the path, which the path functions of the platform build.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { requestUrl } from '../../base/core/node/request-url';
import { instancePathOf, pathOf, type StrategyPlatform } from '../common/strategy-platform';
import { sendJson } from './http';

export const STRATEGY_FILES = '/files';

/** The service that keeps the files of strategies: one is uploaded as a form, and fetched by its path. */
export async function serveStrategyFiles(
  { stored }: StrategyPlatform,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const query = requestUrl(request)?.searchParams ?? new URLSearchParams();
  const [type, orgid = '', sid, insid] = ['type', 'orgid', 'sid', 'insid'].map((name) => query.get(name) ?? '');
  if (request.method !== 'POST') {
    const bytes = stored.get(query.get('file_path') ?? '');
    if (!bytes) return sendJson(response, 404, { code: -1, msg: '文件不存在' });
    response.writeHead(200, { 'content-type': 'application/octet-stream', 'content-length': bytes.length }).end(bytes);
    return;
  }
  // who stops in the middle gets no answer, and nothing is kept
  const body = await buffer(request).catch(() => undefined);
  if (!body) return;
  // Only the first part of the form is read; its headers end at the first empty line.
  const head = body.indexOf('\r\n\r\n');
  const name = /filename="([^"]+)"/.exec(body.subarray(0, head).toString())?.[1];
  // Searched from the back, so a file that itself contains a line break and two dashes isn't cut
  // short.
  const end = body.lastIndexOf('\r\n--', body.length - 4);
  if (!name || head < 0 || end < head) return sendJson(response, 400, { code: -1, msg: '文件格式有误' });
  const path = type === '1' ? instancePathOf : pathOf;
  // Type '1' files belong to an instance and go by `insid`, others by `sid`. The 4 skips the empty
  // line's own bytes.
  stored.set(path(orgid, Number(type === '1' ? insid : sid), decodeURIComponent(name)), body.subarray(head + 4, end));
  sendJson(response, 200, { code: 0, msg: '' });
}
