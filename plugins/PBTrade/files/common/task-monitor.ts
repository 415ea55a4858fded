/*
 * Runs the shared file monitor for task files; one host serves both it and the sending of their
 * rows.
 */
import { taskDesk } from './file-desks';
import { FileMonitor, type FileMonitorHost } from './file-monitor';
import { TaskSending, type TaskSendingHost } from './task-sending';

/** Files that create, change and stop tasks. */
export class AutoFoConditionOrderMonitor extends FileMonitor {
  constructor(host: FileMonitorHost & TaskSendingHost) {
    super(taskDesk, host, new TaskSending(host));
  }
}
