import { type TaskWorkerPlan, TaskWorkers } from '../../backend/common/task-workers';
import { pageContext } from './page-context';
import { serverClock } from './server-clock';

/** For services of the window whose work goes on in threads of its own. */
export function startTaskWorkers<Name extends string>(plans: Record<Name, TaskWorkerPlan>): TaskWorkers<Name> {
  return new TaskWorkers(plans, (program) => pageContext().startWorker(program), serverClock);
}
