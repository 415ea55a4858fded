/*
 * Swaps the process-wide HTTP agent through proxyNodeRequest and shows, with a local server in the
 * part of the proxy, which configs take effect; the original agent is put back afterwards.
 */
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import { proxyNodeRequest } from './proxy';

vi.mock('../common/process-log', () => ({ processLog: { info: () => {} } }));

const direct = http.globalAgent;
const proxy = http.createServer((request, response) => response.end(`through the proxy: ${request.url}`));

afterEach(() => {
  http.globalAgent = direct;
  proxy.close();
});

function get(url: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const request = http.get(url, async (response) => resolve((await response.toArray()).join('')));
    request.on('error', reject);
  });
}

test('requests go through the stored proxy only while it is switched on and complete', async () => {
  await new Promise<void>((listening) => proxy.listen(0, '127.0.0.1', listening));
  const config = { isOpen: true, protocol: 'http', host: '127.0.0.1', port: (proxy.address() as AddressInfo).port };
  for (const unused of [
    undefined,
    { ...config, isOpen: false },
    { ...config, host: '' },
    { ...config, protocol: 'ftp' },
  ]) {
    proxyNodeRequest(unused);
    expect(http.globalAgent).toBe(direct);
  }
  proxyNodeRequest(config);
  // A name under .invalid never resolves, so this answer can only come from the proxy, which
  // receives the full address as its request URL.
  expect(await get('http://quotes.invalid/list')).toBe('through the proxy: http://quotes.invalid/list');
});
