import type { Port } from '../../../shell/common/types';
import { Emitter } from '../../core/common/lifecycle';
import type { OpenSocket, Socket } from '../../core/common/socket';
import { type Forwarded, fromForwarded, toForwarded } from './envelope';

// Pages may not connect to anything but this machine. A Node thread holds their sockets and passes on what they say.

type Command = { id: number } & ({ open: string; protocol?: string } | { data: Forwarded } | { end: 'close' | 'cut' });
type News = { id: number } & ({ opened: true } | { data: Forwarded } | { closed: { code: number; reason: string } });

interface Relayed {
  hear(news: News): void;
}

/** For a page. `connect` gives the port to a thread that runs `serveSockets`; it is asked anew when that one ends. */
export function relayedSockets(connect: () => Port): OpenSocket {
  const sockets = new Map<number, Relayed>();
  let port: Port | undefined;
  let lastId = 0;

  const connected = (): Port => {
    if (port) return port;
    const opened = connect();
    opened.onMessage((message) => {
      const news = message as News;
      sockets.get(news.id)?.hear(news);
    });
    opened.onClose(() => {
      port = undefined;
      for (const [id, socket] of [...sockets]) socket.hear({ id, closed: { code: 1006, reason: 'the thread ended' } });
    });
    port = opened;
    return opened;
  };

  // the thread takes a while to start, which no login should have to wait for
  connected();
  return (url, protocol) => {
    if (!/^wss?:$/.test(new URL(url).protocol)) throw new Error(`not a socket's address: ${url}`);
    const id = ++lastId;
    const say = (command: Command) => connected().postMessage(command);
    const [opened, messages, closed] = [
      new Emitter<void>(),
      new Emitter<string | Uint8Array>(),
      new Emitter<{ code: number; reason: string }>(),
    ];
    let isOpen = false;
    sockets.set(id, {
      hear(news) {
        if ('opened' in news) {
          isOpen = true;
          opened.fire();
        } else if ('data' in news) {
          const data = fromForwarded(news.data);
          if (data !== undefined) messages.fire(data);
        } else if ('closed' in news) {
          isOpen = false;
          sockets.delete(id);
          closed.fire(news.closed);
        }
      },
    });
    say({ id, open: url, protocol });
    const end = (how: 'close' | 'cut') => {
      isOpen = false;
      if (sockets.has(id)) say({ id, end: how });
    };
    return {
      url,
      get isOpen() {
        return isOpen;
      },
      send(data) {
        if (isOpen) say({ id, data: toForwarded(data) });
        return isOpen;
      },
      close: () => end('close'),
      cut: () => end('cut'),
      onOpen: opened.event,
      onMessage: messages.event,
      onClose: closed.event,
    };
  };
}

/** Holds the sockets of the page at the other end of the port, as long as that page is there. */
export function serveSockets(port: Port, openSocket: OpenSocket): void {
  const sockets = new Map<number, Socket>();
  const say = (news: News) => port.postMessage(news);
  const open = (id: number, url: string, protocol?: string) => {
    const socket = openSocket(url, protocol);
    sockets.set(id, socket);
    socket.onOpen(() => say({ id, opened: true }));
    socket.onMessage((data) => say({ id, data: toForwarded(data) }));
    socket.onClose((closed) => {
      sockets.delete(id);
      say({ id, closed });
    });
  };
  port.onMessage((message) => {
    const command = message as Command;
    const { id } = command;
    if ('open' in command) {
      try {
        open(id, command.open, command.protocol);
      } catch (error) {
        say({ id, closed: { code: 1006, reason: String(error) } });
      }
    } else if ('data' in command) {
      const data = fromForwarded(command.data);
      if (data !== undefined) sockets.get(id)?.send(data);
    } else sockets.get(id)?.[command.end]();
  });
  port.onClose(() => {
    for (const socket of sockets.values()) socket.cut();
  });
}
