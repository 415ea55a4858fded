import { systemClock } from '../../core/common/clock';
import { processLog } from '../../core/common/process-log';
import { toast } from '../../ui/page/kit/toast';
import { MessageApi } from '../../ui/page/messages/message-api';
import { type RowOutcome, untilKnown } from '../common/outcomes';
import { summaryOf } from '../common/summary';

/** Who sent something learns of it by its outcome. When that takes longer, he is told that it is still awaited. */
const PATIENCE = 2000;
const WAITING = 'awaiting-outcomes';

export function followOutcomes(action: string, count: number, outcomes: Promise<unknown>): void {
  tellWhile(`${action}：正在等待 ${count} 条的应答…`, outcomes);
}

/** The same for what is asked before anything is sent. */
export function tellWhile(content: string, running: Promise<unknown>): void {
  const own = `${WAITING}-${systemClock.now()}`;
  const waiting = systemClock.after(PATIENCE, () =>
    MessageApi.show({ type: 'info', content, autoClose: false, className: own }),
  );
  const end = () => {
    waiting.dispose();
    MessageApi.destroy(own);
  };
  // who began it hears of a fault
  running.then(end, end);
}

/**
 * Says once what became of an action's rows, and gives those that need nothing more. A fault stays until it is read. What
 * is heard later of rows that were unknown takes the place of what was said.
 */
export function tellOutcomes(action: string, outcomes: readonly RowOutcome[]) {
  let close = () => {};
  let told: string | undefined;
  const say = (known: readonly RowOutcome[]) => {
    const summary = summaryOf(action, known);
    // who has closed it has read it
    if (summary && summary.text === told) return;
    told = summary?.text;
    close();
    if (!summary) return;
    const { kind: type, text: content } = summary;
    processLog.info('[tellOutcomes]', content);
    close = toast({ type, content, ...(type !== 'success' && { duration: 0 }) });
  };
  say(outcomes);
  untilKnown(systemClock, outcomes, say);
  return outcomes.filter(({ state }) => state === 'done').map(({ row }) => row);
}
