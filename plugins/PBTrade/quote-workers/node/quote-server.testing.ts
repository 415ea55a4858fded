/*
 * Plays the quote servers for a test, without a network. Each socket that is opened belongs to a
 * TestLine, which opens or ends in a microtask, answers handshakes and heartbeats by itself and
 * records other requests. A test takes these, replies with answer, which needs the recorded
 * message and sequence number, or sends quotes unasked with push.
 */
import {
  BlockReader,
  bodyOf,
  QuoteCommand as C,
  commandOf,
  encodeBlock,
  encodeHandshakeAnswer,
  quoteMessages,
  readHeader,
} from '@ob/quotes';
import { Emitter, type OpenSocket, type Socket } from '@ob/trade';
import { quoteCodec } from '@ob/workers';

/** What a terminal has asked, by the name of its message. */
export interface Asked {
  message: string;
  seq: number;
  body: Record<string, unknown>;
}

/** Quote servers in memory: they accept terminals unless told not to, and say what a test wants. */
export function testServers() {
  const lines: TestLine[] = [];
  // One object for all lines. isDown is read once, when a line is about to open, but isSilent at
  // each send, so it also works on lines that are open already.
  const state = { isDown: false, isSilent: false };
  const openSocket: OpenSocket = (url) => {
    const line = new TestLine(url, state);
    lines.push(line);
    return line.socket;
  };
  return {
    state,
    openSocket,
    lines,
    /** The one that was opened last and is still open. */
    line: () => lines.findLast(({ isOpen }) => isOpen) as TestLine,
    drop(): void {
      for (const line of lines) line.end();
    },
  };
}

export class TestLine {
  readonly asked: Asked[] = [];
  heartbeats = 0;
  isOpen = false;
  readonly socket: Socket;
  private readonly messages = new Emitter<Uint8Array>();
  private readonly closed = new Emitter<{ code: number; reason: string }>();
  private isOver = false;

  constructor(
    readonly url: string,
    state: { readonly isDown: boolean; readonly isSilent: boolean },
  ) {
    const opened = new Emitter<void>();
    const reader = new BlockReader();
    const end = () => this.end();
    const isOpen = () => this.isOpen;
    this.socket = {
      url,
      // A getter, since the line opens and ends after this object is made; a copied value would
      // stay false.
      get isOpen() {
        return isOpen();
      },
      send: (data) => {
        // A silent server loses the data before the reader sees it, while send still returns true:
        // the terminal can notice only by the missing answers.
        if (this.isOpen && !state.isSilent) for (const block of reader.read(data as Uint8Array)) this.hear(block);
        return this.isOpen;
      },
      close: end,
      cut: end,
      onOpen: opened.event,
      onMessage: this.messages.event,
      onClose: this.closed.event,
    };
    // Waits until the caller has the socket and could add its listeners; fired at once, onOpen
    // would reach nobody. A line ended before this never opens, and one that is down closes
    // without having opened.
    queueMicrotask(() => {
      if (state.isDown || this.isOver) return this.end();
      this.isOpen = true;
      opened.fire();
    });
  }

  end(): void {
    // Closing is told once, however often close, cut and drop are called. The flags change before
    // the event, so its listeners already see a closed line.
    if (this.isOver) return;
    this.isOver = true;
    this.isOpen = false;
    this.closed.fire({ code: 1006, reason: '' });
  }

  answer({ message, seq }: Asked, body: object, result = 0): void {
    // Finds the command by the name of its request, the reverse of what hear does. The sequence
    // number goes back unchanged to tell which request is answered.
    const command = Number(Object.keys(quoteMessages).find((one) => quoteMessages[Number(one)]?.request === message));
    const answer = quoteMessages[command]?.answer as string;
    this.messages.fire(
      encodeBlock({ command, subCommand: 0, clientSeq: seq, result, flag: 0 }, quoteCodec.encode(answer, body)),
    );
  }

  push(topic: string, command: number, body: object): void {
    const bytes = quoteCodec.encode(quoteMessages[command]?.answer as string, { topic, ...body });
    // The block's command says only that it is a push; which kind it is stands in subCommand. No
    // request belongs to it, hence sequence number 0.
    this.messages.fire(
      encodeBlock({ command: C.CMD_PUSH, subCommand: command, clientSeq: 0, result: 0, flag: 0 }, bytes),
    );
  }

  /** Takes what was asked since the last time. */
  take(): Asked[] {
    return this.asked.splice(0);
  }

  private hear(block: Uint8Array): void {
    const command = commandOf(block);
    if (command === C.CMD_CTRL) return this.messages.fire(encodeHandshakeAnswer(0));
    const header = readHeader(block);
    if (command === C.CMD_PING) {
      this.heartbeats++;
      // Keeps the header of the ping, sequence number included, and changes just the command.
      return this.messages.fire(encodeBlock({ ...header, command: C.CMD_PONG }));
    }
    const message = quoteMessages[command]?.request as string;
    this.asked.push({ message, seq: header.clientSeq, body: quoteCodec.decode(message, bodyOf(block)) });
  }
}
