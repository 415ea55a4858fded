import { type Disposable, toDisposable } from '../../../core/common/lifecycle';

/** Listens to an element's event for as long as the answer isn't disposed. */
export function listen<Name extends keyof HTMLElementEventMap>(
  target: HTMLElement,
  name: Name,
  listener: (event: HTMLElementEventMap[Name]) => void,
  options?: AddEventListenerOptions,
): Disposable {
  target.addEventListener(name, listener, options);
  return toDisposable(() => target.removeEventListener(name, listener, options));
}

export function element(className: string, ...children: Node[]): HTMLElement {
  const made = document.createElement('div');
  made.className = className;
  made.append(...children);
  return made;
}
