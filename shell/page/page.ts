// A page's side of the bus. Runs before the page's own scripts.
import { openSocket } from '../../base/core/page/socket';
import { Endpoint } from '../common/endpoint';
import type { Frame } from '../common/frames';
import type { ContentsId, Ipc, Port } from '../common/types';
import { element, openLayer } from './layer';

/** What the main process has put into the page. */
export interface PageBoot {
  id: ContentsId;
  key: string;
  [member: string]: unknown;
}

export function readBoot(): PageBoot {
  return JSON.parse(document.getElementById('shell-boot')?.textContent ?? '{}') as PageBoot;
}

/** A worker thread in Node that ends with this page. What is sent waits until the worker listens. */
export interface PageWorker {
  readonly port: Port;
  terminate(): void;
}

export interface PageShell {
  readonly ipc: Ipc;
  startWorker(name: string, data?: unknown): PageWorker;
}

function tellEnd(): void {
  const text = '终端已退出，本页面的内容不再更新，也不能再操作。';
  const message = element('p', { className: 'strong', textContent: text });
  const box = element('section', { className: 'box', role: 'alertdialog' }, [
    element('div', { className: 'message' }, [message]),
  ]);
  openLayer(() => {}).show(box);
}

export function connectPage(boot: PageBoot): PageShell {
  const socket = openSocket(`ws://${location.host}/bus/${boot.key}`);
  let outbox: string[] | undefined = [];
  const endpoint = new Endpoint({
    id: boot.id,
    send(frame) {
      const text = JSON.stringify(frame);
      if (outbox) outbox.push(text);
      else socket.send(text);
    },
    random: (bytes) => crypto.getRandomValues(new Uint8Array(bytes)),
    openSocket,
  });
  socket.onOpen(() => {
    for (const text of outbox ?? []) socket.send(text);
    outbox = undefined;
  });
  socket.onClose(() => {
    endpoint.lose();
    // the terminal's own windows are gone before this; a page in another browser stays, with what it showed last
    if (window === window.top) setTimeout(tellEnd, 1000);
  });
  socket.onMessage((text) => endpoint.receive(JSON.parse(text as string) as Frame));

  const tellLoaded = () => endpoint.send('shell:loaded', document.title);
  if (document.readyState === 'complete') tellLoaded();
  else addEventListener('load', tellLoaded, { once: true });
  if (window === window.top) endpoint.send('shell:screen', screen.availWidth, screen.availHeight);
  if (window === window.top) addEventListener('resize', () => endpoint.send('shell:resized', innerWidth, innerHeight));

  return {
    ipc: endpoint,
    startWorker(name, data) {
      const [port, theirs] = endpoint.createPorts();
      endpoint.postMessage('shell:start-worker', [name, data], [theirs]);
      return { port, terminate: () => port.close() };
    },
  };
}
