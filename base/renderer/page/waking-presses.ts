import { systemClock } from '../../core/common/clock';
import { watchWaking } from '../../core/common/presses';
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
  /** The click belongs to a press that was left out. */
  let isLeft = false;
  let forget = () => {};
  const leave = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    forget();
    forget = toast({ type: 'warning', content: TOLD, duration: READ });
  };
  addEventListener('keydown', (event) => isWaking() && leave(event), true);
  addEventListener(
    'mousedown',
    (event) => {
      isLeft = isWaking();
      if (isLeft) leave(event);
    },
    true,
  );
  addEventListener(
    'click',
    (event) => {
      if (isLeft) {
        event.preventDefault();
        event.stopImmediatePropagation();
      }
      isLeft = false;
    },
    true,
  );
}
