import { type ReactNode, useRef, useState } from 'react';
import { systemClock } from '../../../core/common/clock';
import { classes } from '../../../ui/page/kit/classes';
import { Icon, type IconName } from '../../../ui/page/kit/icons';
import { type Reminder, ReminderQueue } from '../../common/main/reminder-queue';
import { useEvents } from './services';
import './reminder-strip.css';

// What comes by itself while the user works stands in the title bar, where nobody works: it covers no row, and takes
// neither the focus nor a key.

export interface ReminderCard extends Reminder {
  readonly icon: IconName;
  readonly title: string;
  /** One line. What doesn't fit is read under the pointer. */
  readonly text?: string;
  readonly action?: ReactNode;
  /** It closes then. */
  onOpen?(): void;
  /** Without it there is no cross. */
  onClose?(): void;
}

export const reminderStrip = new ReminderQueue<ReminderCard>(systemClock);

export function ReminderStrip() {
  useEvents(reminderStrip.onChange);
  const strip = useRef<HTMLDivElement>(null);
  /** Of what somebody points at, and of what stands behind it: they make no room for what comes, or would move. */
  const [widths, setWidths] = useState<ReadonlyMap<string, number>>(new Map());
  const { seen, waiting, isHeld } = reminderStrip;
  const point = (id: string) => {
    const cards = [...strip.current!.querySelectorAll<HTMLElement>('[data-card]')];
    const behind = id ? cards.slice(cards.findIndex(({ dataset }) => dataset['card'] === id)) : [];
    setWidths(new Map(behind.map((card) => [card.dataset['card']!, card.getBoundingClientRect().width])));
    reminderStrip.point(id, seen);
  };
  return (
    // a press here leaves the focus where it is
    <div ref={strip} className="reminder-strip" role="status" onMouseDown={(event) => event.preventDefault()}>
      {waiting > 0 && <span title={`另有 ${waiting} 条提醒`}>+{waiting}</span>}
      {seen.map((card) => (
        <Card key={card.id} {...{ card, point }} width={isHeld ? widths.get(card.id) : undefined} />
      ))}
    </div>
  );
}

interface CardProps {
  readonly card: ReminderCard;
  readonly width: number | undefined;
  /** "" when he leaves it. */
  point(id: string): void;
}

function Card({ card: latest, width, point }: CardProps) {
  // what opens is what he has read, whatever comes meanwhile
  const [held, setHeld] = useState<ReminderCard>();
  const card = held ?? latest;
  const { id, icon, title, text = '', action, rank = 0, onOpen, onClose } = card;
  const close = (clicks: number, then: (() => void) | undefined) => {
    // the second half of a double click was meant for the one that stood here before
    if (rank >= 3 && clicks > 1) return;
    setHeld(undefined);
    // what came while he read, and waits for him, he has not seen
    if (card === latest || latest.stays) {
      point('');
      reminderStrip.close(id);
    }
    then?.();
  };
  const line = (
    <>
      <Icon name={icon} size={14} />
      <b>{title}</b>
      <span>{text}</span>
    </>
  );
  return (
    <section
      data-card={id}
      className={classes(rank >= 3 && 'urgent', width !== undefined && 'held')}
      title={`${title} ${text}`.trim()}
      style={width === undefined ? undefined : { flex: `0 0 ${width}px` }}
      onPointerEnter={() => {
        point(id);
        if (onOpen) setHeld(latest);
      }}
      // it had rested
      onPointerMove={() => width === undefined && point(id)}
      onPointerLeave={() => {
        point('');
        setHeld(undefined);
      }}
    >
      {onOpen ? (
        <button type="button" className="line" aria-label="查看提醒" onClick={({ detail }) => close(detail, onOpen)}>
          {line}
        </button>
      ) : (
        <div className="line">{line}</div>
      )}
      {action}
      {onClose && (
        <button
          type="button"
          className="tm-icon-button"
          aria-label="关闭"
          onClick={({ detail }) => close(detail, onClose)}
        >
          <Icon name="close" size={12} />
        </button>
      )}
    </section>
  );
}
