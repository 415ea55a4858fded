/*
 * Sends HTTP and HTTPS requests with a common set of headers and cookies, and reads the answers
 * either into memory or into a file. Both ways go through one private method, which builds the
 * headers and the body, sends them and settles as soon as the headers of the answer are there; the
 * caller then has to consume the stream. In memory the bytes are decompressed and, where they are
 * JSON, parsed, and the status is left to the caller. A download insists on a 2xx status and
 * passes the bytes through a meter into a temporary file, which gets its real name last.
 */
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { type ClientRequest, request as httpRequest, type IncomingHttpHeaders, type IncomingMessage } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { dirname } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { gunzip, inflate } from 'node:zlib';
import { processLog } from '../common/process-log';
import { appendUrlQuery, searchParamsToString, type UrlParams } from '../common/urls';
import { temporaryName } from './files';

export type HttpHeaders = Record<string, string | number>;

/**
 * One body in three stages: `buffer` is decompressed to `body`, and `data` is made from that.
 * Without a known compression `buffer` and `body` are the same object.
 */
export interface HttpAnswer {
  /** Parsed when the answer is JSON, else the text. */
  data: unknown;
  /** As received. */
  buffer: Buffer;
  /** The same, decompressed. */
  body: Buffer;
  headers: IncomingHttpHeaders;
  /**
   * For its status and the like; its stream has been read to the end.
   */
  response: IncomingMessage;
}

/**
 * The names must be in lower case, as given headers are lowered before they are laid over these.
 * Otherwise "Accept" and "accept" would both be sent.
 */
const defaultHeaders: HttpHeaders = {
  pragma: 'no-cache',
  connection: 'keep-alive',
  'cache-control': 'no-cache',
  'content-type': 'application/x-www-form-urlencoded; charset=UTF-8',
  'accept-language': 'zh-CN,zh;q=0.8,en;q=0.6,zh-TW;q=0.4,es;q=0.2',
  accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,image/webp,*/*;q=0.8',
  'user-agent':
    'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/85.0.4183.121 Safari/537.36',
};

/**
 * By the value of the content-encoding header. For any that isn't here the bytes stay as they
 * came.
 */
const decompress: Record<string, (bytes: Buffer) => Promise<Buffer>> = {
  gzip: promisify<Buffer, Buffer>(gunzip),
  deflate: promisify<Buffer, Buffer>(inflate),
};

/** For who shows how a download goes on, or may end it. */
export interface DownloadWatch {
  /** In bytes. `total` is 0 where the server doesn't say. */
  onProgress?(loaded: number, total: number): void;
  /**
   * Ends the request also while the body is still arriving; the download then rejects and removes
   * its temporary file.
   */
  signal?: AbortSignal;
  /** Milliseconds without a byte after which it has failed. */
  longestSilence?: number;
  /** In bytes. It has failed with the first one above: what never ends would fill the disk. */
  largest?: number;
}

/** Plain requests to the firm's content and configuration servers. Any complete answer counts, whatever its status. */
export class HttpClient {
  /**
   * Made at the first call. Cookies set on it go out with the requests of all who share it.
   */
  private static shared: HttpClient | undefined;

  static getInstance(): HttpClient {
    HttpClient.shared ??= new HttpClient();
    return HttpClient.shared;
  }

  /**
   * Pairs such as "a=1", in the order they were added and each only once.
   */
  private cookies: string[] = [];
  private readonly headers: HttpHeaders;

  constructor(cookie = '', headers: HttpHeaders = {}) {
    this.headers = { ...defaultHeaders, ...lowerCased(headers) };
    if (cookie) this.setCookie(cookie);
  }

  /** Adds the pairs of "a=1; b=2" that aren't there yet. */
  setCookie(text: string, reset = false): this {
    // The empty array drops blank pieces: "a=1; ;b=2;" gives "a=1" and "b=2".
    const pairs = text.split(';').flatMap((pair) => pair.trim() || []);
    // A new value doesn't replace the old one: after "a=1" and "a=3" both are sent. Use `reset` to
    // get rid of earlier ones.
    this.cookies = [...new Set([...(reset ? [] : this.cookies), ...pairs])];
    return this;
  }

  getCookie(joined?: true): string;
  getCookie(joined: false): string[];
  getCookie(joined = true): string | string[] {
    // The list is a copy, so a caller that changes it doesn't change the cookies.
    return joined ? this.cookies.join('; ') : [...this.cookies];
  }

  getHeaders(url: string | URL, extra: HttpHeaders = {}): HttpHeaders {
    const { host, origin } = new URL(url);
    // Later ones win: host and origin of the URL replace those given to the constructor, and
    // headers of the call replace everything.
    const headers = { ...this.headers, host, origin, ...lowerCased(extra) };
    // A cookie header that is already there, even an empty one, keeps the stored cookies out.
    return 'cookie' in headers || this.cookies.length === 0 ? headers : { ...headers, cookie: this.getCookie() };
  }

  get(url: string, params?: UrlParams, headers?: HttpHeaders): Promise<HttpAnswer> {
    return this.request('GET', appendUrlQuery(url, params), undefined, headers);
  }

  post(url: string, body?: unknown, headers?: HttpHeaders): Promise<HttpAnswer> {
    return this.request('POST', url, body, headers);
  }

  /**
   * Holds the whole answer in memory and sets no limit of time or size; large files belong in
   * `download`. Rejects when the connection breaks before the body is complete or the compressed
   * bytes are damaged, but not for a status such as 500.
   */
  async request(method: string, url: string | URL, body?: unknown, headers?: HttpHeaders): Promise<HttpAnswer> {
    const response = await this.open(method, url, body, headers);
    const pieces: Buffer[] = [];
    for await (const piece of response) pieces.push(piece);
    const buffer = Buffer.concat(pieces);
    const plain = (await decompress[response.headers['content-encoding'] ?? '']?.(buffer)) ?? buffer;
    return { data: dataOf(plain, response, url), buffer, body: plain, headers: response.headers, response };
  }

  /**
   * Fetches a file of any size. It appears under its name only when it arrived whole and, with a digest given, is the
   * one expected; otherwise this rejects and leaves what was there.
   */
  async download(
    url: string | URL,
    path: string,
    expectedMd5 = '',
    headers?: HttpHeaders,
    { onProgress, signal, longestSilence, largest = Infinity }: DownloadWatch = {},
  ): Promise<void> {
    const limits = { signal, timeout: longestSilence };
    // Nothing is decompressed on this way, so the server is asked for the plain bytes: those are
    // what is counted, hashed and written.
    const response = await this.open('GET', url, undefined, { 'accept-encoding': 'identity', ...headers }, limits);
    // what stands behind the "?" may be a credential
    const [place] = String(url).split('?');
    const hash = createHash('md5');
    const total = Number(response.headers['content-length']) || 0;
    let loaded = 0;
    // Hashes and counts the bytes as they pass, so that the file need not be read again or kept in
    // memory.
    const meter = new Transform({
      transform(piece: Buffer, _encoding, done) {
        hash.update(piece);
        loaded += piece.length;
        // Checked before the piece is passed on, so the file never grows beyond the limit. Exactly
        // `largest` bytes are still allowed.
        if (loaded > largest) return done(new Error(`${place}: longer than ${largest}`));
        onProgress?.(loaded, total);
        done(null, piece);
      },
    });
    // In the same folder as the target, so that the rename at the end stays on one disk and
    // replaces an old file in one step.
    const written = temporaryName(path);
    try {
      if (!isSuccess(response)) throw new Error(`${place}: status ${response.statusCode}`);
      await mkdir(dirname(path), { recursive: true });
      // Rejects when any of the three streams fails, which includes a connection that closes
      // before the promised length.
      await pipeline(response, meter, createWriteStream(written));
      const digest = hash.digest('hex');
      // Our digest is in lower case, the expected one may not be. The check has to come before the
      // rename, or a wrong file would take the place of a good one.
      if (expectedMd5 && digest !== expectedMd5.toLowerCase()) throw new Error(`${place}: digest ${digest}`);
      await rename(written, path);
    } catch (error) {
      // After a bad status nobody has read the body, and the connection would stay occupied.
      response.destroy();
      // There may be no such file yet, for instance after a bad status; `force` makes that no
      // error.
      await rm(written, { force: true });
      throw error;
    }
  }

  private open(
    method: string,
    url: string | URL,
    body?: unknown,
    extra?: HttpHeaders,
    limits: { signal?: AbortSignal; timeout?: number } = {},
  ): Promise<IncomingMessage> {
    const target = new URL(url);
    const headers = this.getHeaders(target, extra);
    // Null and undefined send no body and no length. An empty string is a body, with length 0.
    const text =
      body === undefined || body === null ? undefined : bodyText(body, String(headers['content-type'] ?? ''));
    // In bytes, since a character may take several; a number too small would cut the body off.
    if (text !== undefined) headers['content-length'] = Buffer.byteLength(text);
    const start = target.protocol === 'http:' ? httpRequest : httpsRequest;
    return new Promise((resolve, reject) => {
      // May run more than once. The text is complete in memory, so each attempt sends the same
      // request.
      const send = () => {
        const request: ClientRequest = start(target, { method, headers, ...limits }, resolve);
        // Node only reports the silence; the request goes on until it is destroyed. This also
        // makes a body that is being read fail.
        request.on('timeout', () => request.destroy(new Error(`${target.origin}: nothing more came`)));
        // Only a GET is repeated, as a POST may have taken effect before the connection broke. It
        // comes to an end because a new connection doesn't count as reused.
        request.on('error', (error: NodeJS.ErrnoException) => {
          // the server closed an idle connection just when it was used again; others may be as old
          if (method === 'GET' && request.reusedSocket && error.code === 'ECONNRESET') send();
          else reject(error);
        });
        request.end(text);
      };
      send();
    });
  }
}

export function isSuccess(response: IncomingMessage): boolean {
  return String(response.statusCode).startsWith('2');
}

/**
 * A string goes out as it is. The object { n: 1 } becomes {"n":1} for a JSON content type and n=1
 * for any other.
 */
function bodyText(body: unknown, contentType: string): string {
  if (typeof body === 'string') return body;
  if (contentType.includes('application/json')) return JSON.stringify(body);
  return searchParamsToString(body);
}

function dataOf(body: Buffer, response: IncomingMessage, url: string | URL): unknown {
  const text = body.toString('utf8');
  // An answer without a content type is tried as JSON. An empty one then fails to parse, which
  // leaves a warning and an empty text.
  if (!(response.headers['content-type'] ?? 'json').includes('json')) return text;
  try {
    return JSON.parse(text);
  } catch (error) {
    processLog.warn('[HttpClient]', error instanceof Error ? error.message : error, String(url).split('?')[0]);
    return text;
  }
}

/**
 * Where two names differ only in case, the later value wins.
 */
function lowerCased(headers: HttpHeaders): HttpHeaders {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
}
