import { createServer } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, it, vi } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';
import { ManualClock, sleep, systemClock } from '../../core/common/clock';
import { installProcessLog } from '../../core/common/process-log';
import { openSocket } from '../../core/node/socket';
import { Transport } from '../common/transport';

const quiet = () => {};
installProcessLog({ error: quiet, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

// of this test's server, for localhost
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQg0ccJtfCqrH69uDpX
UFI+7+Z/+Yw4QfoeZ74m+nutymWhRANCAAT0rBwuHIMsWNZzqdhEHysYhRvHRq3i
95l83hkUTOmQ03rHbGo6S5uCu9w50VXp+toAPqXuAPNbhtRML8z2f99q
-----END PRIVATE KEY-----`;
const cert = `-----BEGIN CERTIFICATE-----
MIIBmjCCAUGgAwIBAgIUT2Ah6o2NfHq7CziO1+twfNkTSUAwCgYIKoZIzj0EAwIw
FDESMBAGA1UEAwwJbG9jYWxob3N0MCAXDTI2MTIzMTEwMDgwNFoYDzIxMjYxMjA3
MTAwODA0WjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwWTATBgcqhkjOPQIBBggqhkjO
PQMBBwNCAAT0rBwuHIMsWNZzqdhEHysYhRvHRq3i95l83hkUTOmQ03rHbGo6S5uC
u9w50VXp+toAPqXuAPNbhtRML8z2f99qo28wbTAdBgNVHQ4EFgQUFIBnnmy647pW
Ymx2v9jSnb2wSGowHwYDVR0jBBgwFoAUFIBnnmy647pWYmx2v9jSnb2wSGowDwYD
VR0TAQH/BAUwAwEB/zAaBgNVHREEEzARgglsb2NhbGhvc3SHBH8AAAEwCgYIKoZI
zj0EAwIDRwAwRAIgevBk7Ranzx05ef0FGntcc3FvogcZUexPpErvDPDM8awCICTB
M3wn+OlZA6X2uESdkwnYt8qptM43mtQcRzoPhpMz
-----END CERTIFICATE-----`;

/** More than the far end takes while it doesn't read, and less than the system keeps for it. */
const FILLING = 'x'.repeat(1_000_000);

afterEach(() => vi.unstubAllEnvs());

/** A site whose network can stand still, and what has come to it. */
async function startSite(isSecure: boolean) {
  const server = isSecure ? createSecureServer({ key, cert }) : createServer();
  const sockets = new WebSocketServer({ server });
  const heard: string[] = [];
  const connected = new Promise<WebSocket>((resolve) => sockets.on('connection', resolve));
  void connected.then((socket) => {
    socket.on('error', quiet);
    socket.on('message', (data) => void heard.push(data.toString()));
  });
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  const { port } = server.address() as AddressInfo;
  const close = () => {
    for (const socket of sockets.clients) socket.terminate();
    server.close();
  };
  return { url: `${isSecure ? 'wss' : 'ws'}://localhost:${port}/msg`, connected, heard, close };
}

it.each([
  ['the heartbeats were missed', false, (_transport: Transport, clock: ManualClock) => clock.advance(60_000)],
  ['another site is used', false, (transport: Transport) => transport.close()],
  ['another site is used instead of a secure one', true, (transport: Transport) => transport.close()],
])('an order that waits in the system never arrives once %s', async (_name, isSecure, giveUp) => {
  if (isSecure) vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  const site = await startSite(isSecure);
  const clock = new ManualClock();
  const transport = new Transport({ clock, openSocket, readFrame: quiet });
  const opened = new Promise((resolve) => transport.onOpen(resolve));
  transport.connect(site.url);
  clock.advance(20);
  const [far] = await Promise.all([site.connected, opened]);
  await transport.send('first order');
  await vi.waitFor(() => expect(site.heard).toContain('first order'));

  far.pause();
  await transport.send(FILLING);
  await transport.send('second order');
  // until all of it has left this program
  await sleep(systemClock, 200);
  giveUp(transport, clock);
  await sleep(systemClock, 50);
  const ended = new Promise((resolve) => far.once('close', resolve));
  far.resume();
  await ended;
  expect(site.heard).not.toContain('second order');
  site.close();
});
