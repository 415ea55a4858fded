import { type Browser, chromium } from 'playwright-core';
import { WebSocket } from 'ws';

interface Message {
  id?: number;
  method?: string;
  sessionId?: string;
  params?: { features?: { name: string }[] };
}
const motion = 'prefers-reduced-motion';

/**
 * Playwright's hands on a running browser. It would be told every frame that the terminal's sockets carry, a quarter of
 * what a login costs, and do nothing with them: it hears of the network only where a test has a say in requests.
 */
export async function control(address: string): Promise<Browser> {
  const told = (await (await fetch(`${address}/json/version`)).json()) as { webSocketDebuggerUrl: string };
  const socket = new WebSocket(told.webSocketDebuggerUrl, { perMessageDeflate: false, maxPayload: 2 ** 28 });
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject));
  const transport = {
    onmessage: undefined as ((message: object) => void) | undefined,
    onclose: undefined as ((reason?: string) => void) | undefined,
    send(message: Message) {
      const { id, method, sessionId } = message;
      if (method === 'Network.enable')
        return void setImmediate(() => transport.onmessage?.({ id, sessionId, result: {} }));
      // the browser was told to leave still what would be drawn all the time
      const features = message.params?.features;
      if (features) message.params = { ...message.params, features: features.filter(({ name }) => name !== motion) };
      // requests that are held are known by what was told of them
      if (method === 'Fetch.enable') socket.send(JSON.stringify({ id: -1, method: 'Network.enable', sessionId }));
      socket.send(JSON.stringify(message));
    },
    close: () => socket.close(),
  };
  socket.on('message', (data) => {
    const message = JSON.parse(String(data)) as Message;
    if (message.id !== -1) setImmediate(() => transport.onmessage?.(message));
  });
  socket.on('close', () => transport.onclose?.());
  return chromium.connectOverCDP(transport);
}
