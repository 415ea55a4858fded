import type { IncomingMessage } from 'node:http';

/** What a request asks a server of this machine for; nothing when that is no path. Its host says nothing. */
export function requestUrl({ url = '' }: IncomingMessage): URL | undefined {
  // "//[" alone is no address
  return url.startsWith('/') ? new URL(`http://localhost${url}`) : undefined;
}
