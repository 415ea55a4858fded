// Embedded views are frames over the window's page. They stand below everything that the page opens on top of itself.
import { isOwnOrigin } from '../common/hosts';
import type { ContentsId, Ipc } from '../common/types';
import { enterInView, frameLoaded, type ViewCommand, viewCommand } from '../common/view';
import { siteFeatures, siteFreedoms } from './site-freedoms';

export function hostFrames(ipc: Ipc): void {
  const frames = new Map<ContentsId, HTMLIFrameElement>();
  // a stack of its own: a view that is shown comes to its top, and never over what the page opens
  const stack = document.createElement('div');
  Object.assign(stack.style, { position: 'fixed', inset: '0', zIndex: '1', pointerEvents: 'none' });
  let top = 0;
  hearPresses(frames);
  ipc.on(viewCommand, (event, data) => {
    if (event.senderId !== 0) return;
    const command = data as ViewCommand;
    if (command.do === 'create') {
      frames.get(command.id)?.remove();
      const frame = createFrame(command.url);
      frame.addEventListener('load', () => {
        // a site from elsewhere can't say it itself
        if (!isOwn(frame.src)) ipc.send(frameLoaded, command.id);
      });
      frames.set(command.id, frame);
      stack.append(frame);
      if (!stack.isConnected) whenBody(() => document.body.append(stack));
      return;
    }
    const frame = frames.get(command.id);
    if (!frame) return;
    switch (command.do) {
      case 'load':
        load(frame, command.url);
        break;
      case 'reload':
        // the address is the same; setting it loads the page anew
        frame.src = String(frame.src);
        break;
      case 'place': {
        const { x, y, width, height, zoom } = command.place;
        Object.assign(frame.style, {
          left: `${x / zoom}px`,
          top: `${y / zoom}px`,
          width: `${width / zoom}px`,
          height: `${height / zoom}px`,
          // the page itself may be drawn larger, and the frame with it
          zoom: String(zoom / document.documentElement.currentCSSZoom),
        });
        break;
      }
      case 'show':
        frame.style.visibility = 'visible';
        frame.style.zIndex = String(++top);
        frame.removeAttribute('inert');
        break;
      case 'hide':
        frame.style.visibility = 'hidden';
        frame.setAttribute('inert', '');
        break;
      case 'focus':
        enter(frame);
        break;
      case 'remove':
        frame.remove();
        frames.delete(command.id);
        break;
    }
  });
}

/** Who goes along the tabs by keys is still on his way: Enter takes him in. */
function enter(frame: HTMLIFrameElement): void {
  const tab = document.activeElement;
  if (!(tab instanceof HTMLElement && tab.matches('[role=tab]:focus-visible'))) return frame.focus();
  const press = ({ key, ctrlKey }: KeyboardEvent) => {
    if (key === 'Enter' && !ctrlKey) frame.focus();
  };
  tab.addEventListener('keydown', press);
  tab.addEventListener('blur', () => tab.removeEventListener('keydown', press), { once: true });
}

function createFrame(url: string): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.className = 'shell-view';
  Object.assign(frame.style, {
    position: 'fixed',
    inset: 'auto',
    width: '100%',
    height: '100%',
    border: '0',
    // seen until the page has drawn itself
    background: 'var(--tm-gray01, #0d0f14)',
    pointerEvents: 'auto',
    visibility: 'hidden',
  });
  frame.setAttribute('inert', '');
  load(frame, url);
  return frame;
}

function load(frame: HTMLIFrameElement, url: string): void {
  const isOurs = isOwn(url);
  if (isOurs) frame.removeAttribute('sandbox');
  else frame.setAttribute('sandbox', siteFreedoms);
  frame.allow = isOurs ? 'clipboard-write; autoplay; clipboard-read' : siteFeatures;
  frame.src = url;
}

function isOwn(url: string): boolean {
  return isOwnOrigin(new URL(url, location.href).origin, location.origin);
}

function whenBody(run: () => void): void {
  if (document.body) run();
  else addEventListener('DOMContentLoaded', run, { once: true });
}

const presses = ['pointerdown', 'mousedown', 'mousemove'] as const;

/** Finds any page of the window, from everywhere in it: who works in a view by keys has no other way out. */
const MENU_KEY = 'Alt+0';

type Press =
  | { press: (typeof presses)[number]; clientX: number; clientY: number; button: number }
  /** By this machine's clock: the page may be too busy to hear of it at once. */
  | { press: typeof enterInView; at: number }
  | { press: typeof MENU_KEY };

/**
 * Many things close on a press outside of them: a press in a view must reach the page around it. What the view asks for is asked there,
 * too: who presses on hasn't read that, so that the page has to know where his pointer is, and when he has pressed Enter.
 */
export function tellPresses(): void {
  if (window === window.parent) return;
  const tell = (press: Press) => window.parent.postMessage(press, '*');
  for (const press of presses)
    addEventListener(press, ({ clientX, clientY, button }) => tell({ press, clientX, clientY, button }), true);
  const hearKey = ({ key, altKey, repeat, timeStamp }: KeyboardEvent) => {
    if (altKey && key === '0') tell({ press: MENU_KEY });
    if (key === 'Enter' && !repeat) tell({ press: enterInView, at: Date.now() - (performance.now() - timeStamp) });
  };
  addEventListener('keydown', hearKey, true);
}

function hearPresses(frames: ReadonlyMap<ContentsId, HTMLIFrameElement>): void {
  addEventListener('message', ({ data, source, origin }) => {
    const told = Object(data) as Press;
    const isPress = told.press === enterInView || told.press === MENU_KEY || presses.includes(told.press);
    const frame = isPress && [...frames.values()].find((one) => one.contentWindow === source);
    if (!frame || !isOwnOrigin(origin, location.origin)) return;
    if (told.press === enterInView) {
      const age = Math.max(0, Date.now() - told.at);
      return void frame.dispatchEvent(new CustomEvent(enterInView, { bubbles: true, detail: age }));
    }
    if (told.press === MENU_KEY) {
      const key = new KeyboardEvent('keydown', { key: '0', code: 'Digit0', altKey: true, bubbles: true });
      return void frame.dispatchEvent(key);
    }
    const { press, clientX, clientY, button } = told;
    const { left, top } = frame.getBoundingClientRect();
    const init = { bubbles: true, clientX: left + clientX, clientY: top + clientY, button };
    frame.dispatchEvent(press === 'pointerdown' ? new PointerEvent(press, init) : new MouseEvent(press, init));
  });
}
