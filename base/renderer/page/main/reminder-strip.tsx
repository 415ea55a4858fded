import { type ReactNode, useState } from 'react';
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
  const { seen, waiting } = reminderStrip;
  return (
    // a press here leaves the focus where it is
    <div className="reminder-strip" role="status" onMouseDown={(event) => event.preventDefault()}>
      {waiting > 0 && <span title={`另有 ${waiting} 条提醒`}>+{waiting}</span>}
      {seen.map((card) => (
        <Card key={card.id} card={card} />
      ))}
    </div>
  );
}

function Card({ card: latest }: { card: ReminderCard }) {
  // what opens is what he has read, whatever comes meanwhile
  const [held, setHeld] = useState<ReminderCard>();
  const card = held ?? latest;
  const { id, icon, title, text = '', action, rank = 0, onOpen, onClose } = card;
  const close = (then: (() => void) | undefined) => {
    setHeld(undefined);
    // what came while he read, and waits for him, he has not seen
    if (card === latest || latest.stays) reminderStrip.close(id);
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
      className={classes(rank >= 3 && 'urgent')}
      title={`${title} ${text}`.trim()}
      onPointerEnter={() => {
        reminderStrip.point(id);
        if (onOpen) setHeld(latest);
      }}
      onPointerLeave={() => {
        reminderStrip.point('');
        setHeld(undefined);
      }}
    >
      {onOpen ? (
        <button type="button" className="line" aria-label="查看提醒" onClick={() => close(onOpen)}>
          {line}
        </button>
      ) : (
        <div className="line">{line}</div>
      )}
      {action}
      {onClose && (
        <button type="button" className="tm-icon-button" aria-label="关闭" onClick={() => close(onClose)}>
          <Icon name="close" size={12} />
        </button>
      )}
    </section>
  );
}
