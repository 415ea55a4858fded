import type { Clock } from '../../../core/common/clock';
import { type Disposable, Emitter } from '../../../core/common/lifecycle';

export type MessageKind = 'success' | 'error' | 'warning' | 'info';

export interface MessageOptions<Look = object> {
  kind: MessageKind;
  /** How long it is shown, in ms; 0 leaves it until somebody closes it. Errors stay longer than others. */
  duration?: number | undefined;
  /** Who shows it: they count theirs, and end them by that name. */
  owner?: string;
  /** The most of its owner's and kind: older ones make room. */
  max?: number | undefined;
  /** While one with this key is shown, another is none: the first stays as long as the last would have. */
  key?: unknown;
  onClose?: (() => void) | undefined;
  look: Look;
}

export interface Message<Look = object> extends MessageOptions<Look> {
  readonly id: number;
}

interface Shown<Look> extends Message<Look> {
  timer: Disposable | undefined;
}

/** The messages that are to be seen, the newest last, whoever shows them. Each goes by itself when its time is over. */
export class MessageStack<Look = object> {
  private shown: readonly Shown<Look>[] = [];
  private lastId = 0;
  /** The one that somebody reads. */
  private read: Message<Look> | undefined;
  private readonly changed = new Emitter<{ owner: string; change: 'show' | 'hide'; count: number }>();
  readonly onChange = this.changed.event;

  constructor(private readonly clock: Clock) {}

  get messages(): readonly Message<Look>[] {
    return this.shown;
  }

  show(options: MessageOptions<Look>): Message<Look> {
    const { kind, max, key, owner = '' } = options;
    const same = key === undefined ? undefined : this.shown.find((other) => other.key === key && other.kind === kind);
    if (same) {
      this.start(same);
      return same;
    }
    const older = this.shown.filter((other) => other.kind === kind && (other.owner ?? '') === owner);
    for (const one of max ? older.slice(0, Math.max(0, older.length + 1 - max)) : []) this.close(one);
    const message: Shown<Look> = { ...options, id: ++this.lastId, timer: undefined };
    this.shown = [...this.shown, message];
    this.start(message);
    this.tell(message, 'show');
    return message;
  }

  close(message: Message<Look>): void {
    const found = this.shown.find(({ id }) => id === message.id);
    if (!found) return;
    found.timer?.dispose();
    this.shown = this.shown.filter((other) => other !== found);
    found.onClose?.();
    this.tell(found, 'hide');
    // whoever has closed what he was reading never leaves it
    if (found === this.read) this.hold(undefined);
  }

  /** Nothing goes while somebody reads one; what is left then has its whole time again. */
  hold(read: Message<Look> | undefined): void {
    if (read === this.read) return;
    this.read = read;
    for (const message of this.shown) this.start(message);
  }

  private start(message: Shown<Look>): void {
    const { kind, duration = kind === 'error' ? 6000 : 3000 } = message;
    message.timer?.dispose();
    message.timer = duration && !this.read ? this.clock.after(duration, () => this.close(message)) : undefined;
  }

  private tell({ owner = '' }: Message<Look>, change: 'show' | 'hide'): void {
    const count = this.shown.filter((other) => (other.owner ?? '') === owner).length;
    this.changed.fire({ owner, change, count });
  }
}
