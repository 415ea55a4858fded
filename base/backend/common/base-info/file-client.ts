import type { Port } from '../../../../shell/common/types';
import { isRecord } from '../../../core/common/trade/row';
import type { FetchedFile } from './host';

// Files are fetched, checked and unpacked by a thread of their own. A page asks it over a port: the answer is a
// `FileReply`, followed by the unpacked bytes when there are any.

export interface FileRequest {
  id: number;
  url: string;
  md5: string;
}

export interface FileReply extends Omit<FetchedFile, 'text'> {
  id: number;
  hasBytes: boolean;
}

export function createFileClient(port: Port): (url: string, md5: string) => Promise<FetchedFile> {
  const waiting = new Map<number, (file: FetchedFile) => void>();
  let lastId = 0;
  let isOver = false;
  let reply: FileReply | undefined;

  const settle = (id: number, file: FetchedFile) => {
    waiting.get(id)?.(file);
    waiting.delete(id);
  };
  port.onMessage((message) => {
    if (message instanceof Uint8Array) {
      if (reply) settle(reply.id, { ...reply, text: new TextDecoder().decode(message) });
      reply = undefined;
    } else if (isReply(message)) {
      if (message.hasBytes) reply = message;
      else settle(message.id, message);
    }
  });
  port.onClose(() => {
    isOver = true;
    for (const id of waiting.keys()) settle(id, ended);
  });

  return (url, md5) => {
    if (isOver) return Promise.resolve(ended);
    const id = ++lastId;
    return new Promise((resolve) => {
      waiting.set(id, resolve);
      port.postMessage({ id, url, md5 } satisfies FileRequest);
    });
  };
}

const ended: FetchedFile = { hasArrived: false, error: 'the thread that fetches files has ended' };

function isReply(message: unknown): message is FileReply {
  return isRecord(message) && typeof message['id'] === 'number' && typeof message['hasArrived'] === 'boolean';
}
