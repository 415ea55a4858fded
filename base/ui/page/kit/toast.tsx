import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Icon } from './icons';
import { showLayer } from './layers';

export interface ToastOptions {
  type?: 'success' | 'error' | 'warning' | 'info';
  content: ReactNode;
  /** In ms; 0 leaves it until the user closes it. */
  duration?: number;
}

interface Message extends Required<ToastOptions> {
  id: number;
}

let messages: Message[] = [];
let update: (() => void) | undefined;
let lastId = 0;

/** A message at the top of the page that goes by itself; errors stay longer. The newest is the lowest. */
export function toast(options: ToastOptions): void {
  const { type = 'info', content, duration = type === 'error' ? 6000 : 3000 } = options;
  messages = [...messages, { id: ++lastId, type, content, duration }];
  if (update) update();
  else showLayer(<Toasts />);
}

function remove(id: number): void {
  messages = messages.filter((message) => message.id !== id);
  update?.();
}

function Toasts() {
  const [, render] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    update = () => render((count) => count + 1);
  }, []);
  useLayoutEffect(() => {
    // shown anew, it lies above a dialog that was opened meanwhile
    if (list.current?.matches(':popover-open')) list.current.hidePopover();
    if (lastId) list.current?.showPopover();
  });
  return (
    <div ref={list} popover="manual" className="tm-toasts" role="status">
      {messages.map((message) => (
        <Toast key={message.id} {...message} />
      ))}
    </div>
  );
}

function Toast({ id, type, content, duration }: Message) {
  const [isHeld, hold] = useState(false);
  useEffect(() => {
    if (isHeld || !duration) return;
    const timer = setTimeout(() => remove(id), duration);
    return () => clearTimeout(timer);
  }, [id, duration, isHeld]);
  return (
    <div className={`tm-toast ${type}`} onPointerEnter={() => hold(true)} onPointerLeave={() => hold(false)}>
      <Icon name={type} />
      <span>{content}</span>
      <button type="button" className="tm-icon-button" aria-label="关闭" onClick={() => remove(id)}>
        <Icon name="close" size={12} />
      </button>
    </div>
  );
}
