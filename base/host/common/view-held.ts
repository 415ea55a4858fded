import type { Disposable } from '../../core/common/lifecycle';
import type { ViewManager } from './view-manager';
import type { Outgoing } from './view-messages';

/** What the page in a view holds of its window's, by name. All of it ends with that page. */
export class HeldByView implements Disposable {
  private readonly held = new Map<string, Disposable>();

  hold(name: string, held: Disposable): void {
    this.held.set(name, held);
  }

  drop(name: string): void {
    this.held.get(name)?.dispose();
    this.forget(name);
  }

  /** It has ended by itself. */
  forget(name: string): void {
    this.held.delete(name);
  }

  dispose(): void {
    for (const name of [...this.held.keys()]) this.drop(name);
  }
}

/** What a window does for a message of a view. Nobody waits for it; `tell` reaches the view as long as it is there. */
export type PartAnswer = (payload: unknown, held: HeldByView, tell: (message: Outgoing) => void) => void;

export function answerParts(
  views: Pick<ViewManager, 'answer' | 'onPageLeft'>,
  answers: Readonly<Record<string, PartAnswer>>,
): void {
  const pages = new Map<number, HeldByView>();
  for (const [topic, answer] of Object.entries(answers)) {
    views.answer(topic, (payload, { vmc }) => {
      const held = pages.get(vmc.viewId) ?? new HeldByView();
      pages.set(vmc.viewId, held);
      answer(payload, held, (message) => vmc.postMessage(message));
    });
  }
  views.onPageLeft((viewId) => {
    pages.get(viewId)?.dispose();
    pages.delete(viewId);
  });
}
