// Embedded views are frames over the window's page. They stand below everything that the page opens on top of itself.
import type { ContentsId, Ipc } from '../common/types';
import { frameLoaded, type ViewCommand, viewCommand } from '../common/view';

export function hostFrames(ipc: Ipc): void {
  const frames = new Map<ContentsId, HTMLIFrameElement>();
  // a stack of its own: a view that is shown comes to its top, and never over what the page opens
  const stack = document.createElement('div');
  Object.assign(stack.style, { position: 'fixed', inset: '0', zIndex: '1', pointerEvents: 'none' });
  let top = 0;
  ipc.on(viewCommand, (event, data) => {
    if (event.senderId !== 0) return;
    const command = data as ViewCommand;
    if (command.do === 'create') {
      frames.get(command.id)?.remove();
      const frame = createFrame(command.url);
      frame.addEventListener('load', () => {
        const page = pageIn(frame);
        if (page) passPointerOn(page, frame);
        // a site from elsewhere can't say it itself
        else ipc.send(frameLoaded, command.id);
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
        frame.focus();
        break;
      case 'remove':
        frame.remove();
        frames.delete(command.id);
        break;
    }
  });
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
    pointerEvents: 'auto',
    visibility: 'hidden',
  });
  frame.setAttribute('inert', '');
  // what users have copied is nothing for a site from elsewhere
  frame.allow = "clipboard-read 'self'; clipboard-write; autoplay";
  load(frame, url);
  return frame;
}

const freedoms = 'scripts same-origin forms modals downloads popups popups-to-escape-sandbox';

/** A site from elsewhere may do what sites do, but not take the place of the window's page. */
function load(frame: HTMLIFrameElement, url: string): void {
  if (new URL(url, location.href).origin === location.origin) frame.removeAttribute('sandbox');
  else frame.setAttribute('sandbox', freedoms.replace(/\S+/g, 'allow-$&'));
  frame.src = url;
}

/** Nothing for a site from elsewhere, which keeps its events to itself. */
function pageIn(frame: HTMLIFrameElement): Window | null {
  try {
    return frame.contentWindow?.document ? frame.contentWindow : null;
  } catch {
    return null;
  }
}

function whenBody(run: () => void): void {
  if (document.body) run();
  else addEventListener('DOMContentLoaded', run, { once: true });
}

/** Many things close on a press outside of them: a press in a frame must reach the page around it. */
function passPointerOn(page: Window, frame: HTMLIFrameElement): void {
  for (const type of ['pointerdown', 'mousedown'] as const) {
    page.addEventListener(
      type,
      (event) => {
        const { left, top } = frame.getBoundingClientRect();
        const init = {
          bubbles: true,
          clientX: left + event.clientX,
          clientY: top + event.clientY,
          button: event.button,
        };
        frame.dispatchEvent(type === 'pointerdown' ? new PointerEvent(type, init) : new MouseEvent(type, init));
      },
      true,
    );
  }
}
