/*
 * Wraps the browser's WebSocket as an `OpenSocket`, passing its events on through one emitter
 * each.
 */
import { Emitter } from '../common/lifecycle';
import type { OpenSocket } from '../common/socket';

export const openSocket: OpenSocket = (url, protocol) => {
  // An empty string is no valid protocol and would make the constructor throw.
  const ws = protocol ? new WebSocket(url, protocol) : new WebSocket(url);
  const [opened, messages, closed] = [
    new Emitter<void>(),
    new Emitter<string | Uint8Array>(),
    new Emitter<{ code: number; reason: string }>(),
  ];
  // Otherwise binary data would come as a Blob, which `Uint8Array` can't read.
  ws.binaryType = 'arraybuffer';
  ws.onopen = () => opened.fire();
  ws.onmessage = ({ data }) => messages.fire(typeof data === 'string' ? data : new Uint8Array(data as ArrayBuffer));
  ws.onclose = ({ code, reason }) => closed.fire({ code, reason });
  return {
    url,
    get isOpen() {
      return ws.readyState === WebSocket.OPEN;
    },
    send(data) {
      // False means not sent; true only that the browser has taken it.
      if (ws.readyState !== WebSocket.OPEN) return false;
      ws.send(data as string | Uint8Array<ArrayBuffer>);
      return true;
    },
    close: () => ws.close(),
    // a page's sockets end on this machine, where nothing waits
    cut: () => ws.close(),
    onOpen: opened.event,
    onMessage: messages.event,
    onClose: closed.event,
  };
};
