import { isTextField } from '@ob/renderer';
import { type Disposable, systemClock } from '@ob/trade';
import { classes, Icon, type IconName } from '@ob/ui';
import { action, makeObservable, observableRef } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import './corner.css';

// What comes by itself while the user works: cards above the status bar. They take neither the focus nor a key, lie below
// every dialog, and step aside from the field in which he types.

export interface CornerCard {
  /** A new one takes the place of the one that has it. */
  readonly id: string;
  readonly icon: IconName;
  readonly title: ReactNode;
  readonly content: ReactNode;
  readonly isUrgent?: boolean;
  /** In ms. Without it the card stays until somebody closes it. */
  readonly stays?: number;
  onOpen?(): void;
  /** Without it there is no cross. */
  onClose?(): void;
}

class Corner {
  cards: readonly CornerCard[] = [];
  private readonly ends = new Map<string, Disposable>();

  constructor() {
    makeObservable(this, { cards: observableRef, show: action, close: action });
  }

  show(card: CornerCard): void {
    const others = this.cards.filter(({ id }) => id !== card.id);
    this.cards = [...others, card];
    this.goOn(card);
  }

  close(id: string): void {
    this.hold(id);
    this.cards = this.cards.filter((card) => card.id !== id);
  }

  clear(): void {
    for (const { id } of this.cards) this.close(id);
  }

  /** Somebody reads it. */
  hold(id: string): void {
    this.ends.get(id)?.dispose();
    this.ends.delete(id);
  }

  goOn({ id, stays }: CornerCard): void {
    this.hold(id);
    if (stays)
      this.ends.set(
        id,
        systemClock.after(stays, () => this.close(id)),
      );
  }
}

export const corner = new Corner();

const Cards = observer(function Cards() {
  const { cards } = corner;
  const box = useRef<HTMLDivElement>(null);
  const [isLeft, setLeft] = useState(false);
  useEffect(() => {
    const stepAside = () => {
      if (covers(box.current, document.activeElement)) setLeft((before) => !before);
    };
    addEventListener('focusin', stepAside);
    return () => removeEventListener('focusin', stepAside);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another card may reach farther
  useLayoutEffect(() => {
    if (covers(box.current, document.activeElement)) setLeft((before) => !before);
  }, [cards]);
  if (!cards.length) return null;
  return (
    // a press here leaves the focus where it is
    <div
      ref={box}
      className={classes('corner-cards', isLeft && 'left')}
      role="status"
      onMouseDown={(event) => event.preventDefault()}
    >
      {cards.map((card) => (
        <section
          key={card.id}
          data-card={card.id}
          className={classes(card.isUrgent && 'urgent', card.onOpen && 'opens')}
          onPointerEnter={() => corner.hold(card.id)}
          onPointerLeave={() => corner.goOn(card)}
          onClick={() => {
            if (!card.onOpen) return;
            corner.close(card.id);
            card.onOpen();
          }}
        >
          <Icon name={card.icon} size={16} />
          <div>
            <h4>{card.title}</h4>
            {card.content}
          </div>
          {card.onClose && (
            <button
              type="button"
              className="tm-icon-button"
              aria-label="关闭"
              onClick={(event) => {
                event.stopPropagation();
                corner.close(card.id);
                card.onClose?.();
              }}
            >
              <Icon name="close" size={14} />
            </button>
          )}
        </section>
      ))}
    </div>
  );
});

function covers(box: Element | null, field: Element | null): boolean {
  if (!box || !field || !isTextField(field) || box.contains(field)) return false;
  const [a, b] = [box.getBoundingClientRect(), field.getBoundingClientRect()];
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

/** Once, when the plugin starts. */
export function offerCorner(): Disposable {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  root.render(<Cards />);
  return {
    dispose() {
      root.unmount();
      place.remove();
    },
  };
}
