import { type TaskWorkerPlan, TaskWorkers } from '../../backend/common/task-workers';
import { api, openFeed } from '../../backend/page/backend';
import { pageContext } from './page-context';
import { serverClock } from './server-clock';

/** For services of the window whose work goes on in threads of its own. */
export function startTaskWorkers<Name extends string>(plans: Record<Name, TaskWorkerPlan>): TaskWorkers<Name> {
  const startWorker = (program: string) => pageContext().startWorker(program);
  const workers = new TaskWorkers(plans, startWorker, serverClock, (...feed) => openFeed(...feed));
  workers.onLogRows((rows) => api.writeOBLog(rows));
  return workers;
}
