import type { ReactNode } from 'react';
import type { MessageKind } from '../../common/messages/message-stack';
import { messages, showMessage } from '../messages/messages';

export interface ToastOptions {
  type?: MessageKind;
  content: ReactNode;
  /** In ms; 0 leaves it until the user closes it. */
  duration?: number;
}

/** A message at the top of the page that goes by itself; errors stay longer. The newest is the lowest. Gives what closes it. */
export function toast({ type = 'info', content, duration }: ToastOptions): () => void {
  const message = showMessage({ kind: type, duration, look: { content } });
  return () => messages.close(message);
}
