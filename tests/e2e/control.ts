import { type Browser, chromium } from 'playwright-core';
import { WebSocket } from 'ws';
import { systemClock } from '../../base/core/common/clock';
import { toDisposable } from '../../base/core/common/lifecycle';
import { watchWaking } from '../../base/core/common/presses';
import { ENTERS_APART } from './by-hand';

interface Message {
  id?: number;
  method?: string;
  sessionId?: string;
  params?: {
    features?: { name: string }[];
    sessionId?: string;
    targetInfo?: { type: string };
    type?: string;
    clickCount?: number;
    key?: string;
    autoRepeat?: boolean;
  };
}
const motion = 'prefers-reduced-motion';

/** All is there, in its place and can be clicked, but Chromium paints none of it: half of what a terminal at work costs. */
const hide = `{
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('html { opacity: 0 !important }');
  document.adoptedStyleSheets = [sheet];
}`;
const show = 'document.adoptedStyleSheets = []';

/** The terminal leaves out what is pressed as the machine wakes, and a busy one may have stood still with all that runs on it. */
const isWaking = watchWaking({
  passed: systemClock.passed,
  every(ms, run) {
    const looking = setInterval(run, ms).unref();
    return toDisposable(() => clearInterval(looking));
  },
});
/** In ms: longer than that, as its pages may have begun to run again later than this. */
const AWAKE = 1500;
const isDown = ({ method, params = {} }: Message) =>
  method?.startsWith('Input.') === true && /(down|mousePressed)$/i.test(params.type ?? '');

/** A button takes two presses within 50 ms for one. No hand is so quick. */
const APART = 60;
const isEnter = ({ method, params = {} }: Message) =>
  method === 'Input.dispatchKeyEvent' && /down$/i.test(params.type!) && params.key === 'Enter' && !params.autoRepeat;
const isPress = (message: Message) =>
  isEnter(message) ||
  (message.method === 'Input.dispatchMouseEvent' &&
    message.params?.type === 'mousePressed' &&
    message.params.clickCount === 1);

/** Passes on what is done with mouse and keys, in its order. */
function asByHand(pass: (message: Message) => void): (message: Message) => void {
  const waiting: Message[] = [];
  let [last, entered] = [0, 0];
  const go = () => {
    for (let next = waiting[0]; next; next = waiting[0]) {
      if (isDown(next) && isWaking()) return void setTimeout(go, AWAKE);
      const from = Math.max(last + APART, isEnter(next) ? entered + ENTERS_APART : 0);
      const early = isPress(next) ? from - performance.now() : 0;
      if (early > 0) return void setTimeout(go, early);
      if (isPress(next)) last = performance.now();
      if (isEnter(next)) entered = last;
      pass(waiting.shift()!);
    }
  };
  return (message) => {
    if (waiting.push(message) === 1) go();
  };
}

/**
 * Playwright's hands on a running browser. It would be told every frame that the terminal's sockets carry, a quarter of
 * what a login costs, and do nothing with them: it hears of the network only where a test has a say in requests. Pages that
 * nobody sees are drawn from their first picture or view on.
 */
export async function control(address: string, isSeen = false): Promise<Browser> {
  const told = (await (await fetch(`${address}/json/version`)).json()) as { webSocketDebuggerUrl: string };
  const socket = new WebSocket(told.webSocketDebuggerUrl, { perMessageDeflate: false, maxPayload: 2 ** 28 });
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject));
  const command = (sessionId: string | undefined, method: string, params?: object) =>
    socket.send(JSON.stringify({ id: -1, method, params, sessionId }));
  const hidden = new Set<string | undefined>();
  const showAll = () => {
    for (const session of hidden) command(session, 'Runtime.evaluate', { expression: show });
  };
  /** Where nothing is painted Chromium doesn't hear that a view has gone, and gives it clicks that are the page's. */
  const views = new Set<string | undefined>();
  const pass = (message: object) => socket.send(JSON.stringify(message));
  const act = asByHand(pass);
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
      if (method === 'Fetch.enable') command(sessionId, 'Network.enable');
      if (method === 'Page.captureScreenshot') showAll();
      if (method?.startsWith('Input.')) return act(message);
      pass(message);
      // after each click it comes again, when a view or picture may have had all painted
      if (method !== 'Page.enable' || isSeen || views.has(sessionId) || hidden.has(sessionId)) return;
      hidden.add(sessionId);
      command(sessionId, 'Page.addScriptToEvaluateOnNewDocument', { source: hide, runImmediately: true });
    },
    close: () => socket.close(),
  };
  socket.on('message', (data) => {
    const message = JSON.parse(String(data)) as Message;
    if (message.params?.targetInfo?.type === 'iframe' && message.method === 'Target.attachedToTarget') {
      views.add(message.params.sessionId);
      showAll();
    }
    if (message.id !== -1) setImmediate(() => transport.onmessage?.(message));
  });
  socket.on('close', () => transport.onclose?.());
  return chromium.connectOverCDP(transport);
}
