import { systemClock } from '../../core/common/clock';
import { READING, watchWaking } from '../../core/common/presses';
import { toast } from '../../ui/page/kit/toast';

/** In ms. Some wait for the screen, or for their eyes. */
const READ = 10_000;
const TOLD = '电脑刚恢复运行，刚才的操作未执行，请核对价格和数量后再操作';

/**
 * The key or click that wakes the machine does nothing in the page: a question that was left open would take it for a yes, and
 * order at a price of hours ago. Before any other listener of the page is there.
 */
export function leaveWakingPresses(): void {
  const isWaking = watchWaking(systemClock);
  /** The latest press was left out, and so is what follows from it. */
  let isLeft = false;
  /** What goes on in the same breath would be half a code, or order once more what has stood there since before. */
  let leftAt = Number.NEGATIVE_INFINITY;
  const isMeantBefore = () => isWaking() || systemClock.passed() - leftAt < READING;
  let forget = () => {};
  const leave = (event: Event) => {
    leftAt = systemClock.passed();
    event.preventDefault();
    event.stopImmediatePropagation();
    forget();
    forget = toast({ type: 'warning', content: TOLD, duration: READ });
  };
  addEventListener(
    'keydown',
    (event) => {
      if (isMeantBefore()) leave(event);
    },
    true,
  );
  addEventListener(
    'mousedown',
    (event) => {
      // the second one of a double click belongs to the first
      isLeft = isMeantBefore() || (isLeft && event.detail > 1);
      if (isLeft) leave(event);
    },
    true,
  );
  for (const type of ['click', 'dblclick'] as const) {
    addEventListener(
      type,
      (event) => {
        // one that was made by a key has no count
        if (!event.detail) return;
        // it may have slept while the button was down
        if (!isLeft && isWaking()) return leave(event);
        if (!isLeft) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      true,
    );
  }
}
