import { type CSSProperties, type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type { Message, MessageKind } from '../../common/messages/message-stack';
import { classes } from '../kit/classes';
import { MessageBlock, type MessageLook, messages, showMessage } from './messages';

// The names by which screens show messages. Behind all of them is one stack.

export type MessageType = 'error' | 'fail' | 'warn' | 'success' | 'info';

const kinds: Readonly<Record<MessageType, MessageKind>> = {
  error: 'error',
  fail: 'error',
  warn: 'warning',
  success: 'success',
  info: 'info',
};

export interface MessageApiOptions extends Omit<MessageLook, 'icon'> {
  type?: MessageType;
  /** In ms. */
  duration?: number;
  /** False leaves it until it is closed. */
  autoClose?: boolean;
  /** The most of its type at once. */
  max?: number;
  /** While it is shown, the same text is not shown again. */
  onlyShowOne?: boolean;
}

type CountListener = (count: number) => void;
const owner = 'MessageApi';

class Messages {
  show(options: MessageApiOptions): Message<MessageLook> {
    const { type = 'info', duration, autoClose, max, onlyShowOne, ...look } = options;
    const kind = kinds[type];
    return showMessage({
      kind,
      owner,
      max,
      look,
      duration: autoClose === false ? 0 : duration,
      key: onlyShowOne ? look.content : undefined,
    });
  }
  /** Takes away those of a class, or all. */
  destroy(className?: string): void {
    for (const message of messages.messages) {
      const isMeant = !className || message.look.className?.split(' ').includes(className);
      if (message.owner === owner && isMeant) messages.close(message);
    }
  }
  /** Tells how many of these messages are to be seen after one was added ("show") or went ("hide"). */
  on(event: 'show' | 'hide', listener: CountListener): this {
    listen(owner, event, listener);
    return this;
  }
}
export const MessageApi = new Messages();

export interface MessageFCProps {
  type?: MessageType;
  content?: ReactNode;
  children?: ReactNode;
  /** After 3 seconds. */
  autoClose?: boolean;
  closable?: boolean;
  style?: CSSProperties;
  className?: string;
  onClose?(): void;
}

/** The same message as a part of a screen. */
export function MessageFC({ type = 'info', content, children, autoClose, closable = false, ...rest }: MessageFCProps) {
  const { onClose, ...look } = rest;
  const [isShown, setShown] = useState(true);
  const close = useEffectEvent(() => {
    setShown(false);
    onClose?.();
  });
  useEffect(() => {
    if (!autoClose) return;
    const timer = setTimeout(close, 3000);
    return () => clearTimeout(timer);
  }, [autoClose]);
  if (!isShown) return null;
  return (
    <MessageBlock
      kind={kinds[type]}
      content={content ?? children}
      closable={closable}
      onClose={() => {
        setShown(false);
        onClose?.();
      }}
      {...look}
      className={classes('inline', look.className)}
    />
  );
}

export interface SnackOptions extends Omit<MessageApiOptions, 'content'> {
  open?: boolean;
  message: ReactNode;
}

/** The same as a part of a screen, for as long as it is `open`. */
export function SnackMessage({ open, message, ...options }: MessageFCProps & { open?: boolean; message: ReactNode }) {
  // who has closed one text has not seen the next
  const key = typeof message === 'string' ? message : undefined;
  return open ? <MessageFC key={key} closable {...options} content={message} /> : null;
}

const snackClass = 'SnackDialog';

export const Snack = {
  show({ open = true, message, ...options }: SnackOptions): void {
    if (open) MessageApi.show({ closable: true, ...options, className: snackClass, content: message });
  },
  destroy(): void {
    MessageApi.destroy(snackClass);
  },
};

export interface ToastShowOptions {
  id?: string;
  content: ReactNode;
  className?: string;
  /** In ms. */
  duration?: number;
}

/** A text alone, which a click takes away. */
export const Toast = {
  show({ duration, ...options }: ToastShowOptions): void {
    const look = { ...options, closable: false, icon: null, onClick: () => messages.close(message) };
    const message = showMessage({ kind: 'info', duration, look });
  },
};

export interface NoticeOptions extends Omit<MessageApiOptions, 'max' | 'onlyShowOne'> {
  /** False: without the sign of its type. */
  icon?: boolean;
  onClose?(): void;
}

/** Notices, which stay until they are closed unless they are given a time. */
export class NoticeManager {
  private static readonly shared = new NoticeManager();
  static getInstance(): NoticeManager {
    return NoticeManager.shared;
  }

  get count(): number {
    return messages.messages.filter((message) => message.owner === noticeOwner).length;
  }
  show(options: NoticeOptions): Message<MessageLook> {
    const { type = 'success', duration, autoClose, icon = true, onClose, ...look } = options;
    return showMessage({
      kind: kinds[type],
      owner: noticeOwner,
      duration: duration ?? (autoClose ? 3000 : 0),
      onClose,
      look: icon ? look : { ...look, icon: null },
    });
  }
  destroy(notice: Message<MessageLook>): void {
    messages.close(notice);
  }
  on(event: 'show' | 'hide', listener: CountListener): this {
    listen(noticeOwner, event, listener);
    return this;
  }
}
export const MessageNotice = NoticeManager;
const noticeOwner = 'Notice';

function listen(owner: string, event: 'show' | 'hide', listener: CountListener): void {
  messages.onChange((told) => {
    if (told.owner === owner && told.change === event) listener(told.count);
  });
}
