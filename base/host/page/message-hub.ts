import { type Disposable, toDisposable } from '../../core/common/lifecycle';

/** The line to a page from elsewhere that stands in a frame. */
export interface PageChannel {
  readonly id: string | number;
  readonly frame: HTMLIFrameElement;
  onMessage?(message: unknown): void;
}

const EMPTY = 'about:blank';

/**
 * Everything that pages from elsewhere and the terminal tell each other. Only the page that was put into a frame is heard
 * and told: neither one that it has gone on to, nor frames and windows of its own, nor one that the user doesn't see.
 */
export class MessageChannelHub {
  private readonly channels = new Set<PageChannel>();

  constructor() {
    addEventListener('message', ({ source, origin, data }) => {
      const from = [...this.channels].find(({ frame }) => frame.contentWindow === source);
      if (!from?.onMessage || !originsOf(from.frame).includes(origin)) return;
      if (from.frame.checkVisibility({ visibilityProperty: true })) from.onMessage(data);
    });
  }

  addChannel(channel: PageChannel): Disposable {
    this.channels.add(channel);
    return toDisposable(() => this.channels.delete(channel));
  }

  /** To one page, or to all. False when there is none. */
  postMessage(message: unknown, id?: PageChannel['id']): boolean {
    const told = [...this.channels].filter((channel) => id === undefined || channel.id === id);
    for (const { frame } of told) {
      if (frame.src === EMPTY) continue;
      // the page is at one of them
      for (const origin of originsOf(frame)) frame.contentWindow?.postMessage(message, origin);
    }
    return told.length > 0;
  }
}

export const messageHub = new MessageChannelHub();

/**
 * Of the page that was put there: what it goes on to doesn't change the frame's own address. Many servers lead whoever asks
 * for a page in the clear to the same one behind TLS.
 */
function originsOf({ src }: HTMLIFrameElement): string[] {
  const { origin, port } = new URL(src);
  return origin.startsWith('http:') && !port ? [origin, origin.replace('http:', 'https:')] : [origin];
}
