import { ASLEEP, type Clock } from './clock';
import { Emitter } from './lifecycle';

// How soon after something a press can't be meant for what is there now. In ms.

/** No hand presses the same key again so soon: it has bounced. */
export const BOUNCE = 100;
/** Nobody has read what has stood there for less, and decided on it. */
export const READING = 500;
/** The same wish again so soon is a key that bounced, or a hand that trembled. */
export const SAME_PRESS = 600;

const left = new Emitter<undefined>();
/** A press did nothing, as it was meant for something else: its user has to know. */
export const onPressLeft = left.event;
export const leavePress = (): void => left.fire(undefined);

const quickKeys = new Emitter<undefined>();
/** One goes to the panels below a question. Who works on there hasn't read that, and means them by his next Enter, too. */
export const onQuickKey = quickKeys.event;
export const pressQuickKey = (): void => quickKeys.fire(undefined);

/** Who opens the lid presses what he finds, more than once, until he sees something. */
const WAKING = 1000;

/**
 * Answers whether the machine has woken just now: a press was meant for the dark screen, and what it would agree to has stood
 * there since before. A program that hung for as long has shown nothing new either.
 */
export function watchWaking(clock: Pick<Clock, 'passed' | 'every'>): () => boolean {
  let [last, woke] = [clock.passed(), -Infinity];
  const look = () => {
    const before = last;
    last = clock.passed();
    if (last - before > ASLEEP) woke = last;
    return last - woke < WAKING;
  };
  clock.every(WAKING, look);
  return look;
}

/** For questions whose yes may move money twice: one that comes before it can have been read is an Enter too many, and it is asked again. */
export async function askReader<T>(ask: () => Promise<T>, clock: Pick<Clock, 'passed'>): Promise<T> {
  let at = clock.passed();
  const working = onQuickKey(() => (at = clock.passed()));
  const answer = await ask().finally(() => working.dispose());
  if (!answer || clock.passed() - at >= READING) return answer;
  // the same question stands there again, as if he hadn't pressed
  leavePress();
  return askReader(ask, clock);
}
