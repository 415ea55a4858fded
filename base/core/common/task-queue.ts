import { type Clock, systemClock } from './clock';
import { processLog } from './process-log';

export type QueueTask = () => unknown;

/**
 * Runs the tasks of one kind strictly one after the other, with a pause of `time` milliseconds between them. A task
 * that fails is logged; the next one runs all the same.
 */
export class TaskQueue {
  private static readonly queues = new Map<string, TaskQueue>();

  private readonly queue: QueueTask[] = [];
  private processing = false;

  /** The queue that everyone in this page shares under the name. Only the first to ask sets its pause. */
  static getInstance(name: string, time = 0): TaskQueue {
    const queue = TaskQueue.queues.get(name) ?? new TaskQueue(name, time);
    TaskQueue.queues.set(name, queue);
    return queue;
  }

  constructor(
    readonly taskQueueName: string,
    readonly time = 0,
    private readonly clock: Clock = systemClock,
  ) {
    processLog.info('[TaskQueue] constructor task, name:', taskQueueName, ' time:', time);
  }

  /** On an idle queue the task starts before this returns. */
  enqueue(task: QueueTask): void {
    this.queue.push(task);
    this.log('push task, taskLength:', this.queue.length);
    if (!this.processing) void this.processNextTask();
  }

  private async processNextTask(): Promise<void> {
    const task = this.queue.shift();
    this.processing = task !== undefined;
    if (!task) return this.log('stop processing');
    try {
      this.log('start exec task');
      await task();
      this.log('end exec task, taskLength:', this.queue.length);
    } catch (error) {
      this.log('Error processing task', error);
    }
    this.clock.after(this.time, () => void this.processNextTask());
  }

  private log(...args: unknown[]): void {
    processLog.info(`[TaskQueue] [${this.taskQueueName}]`, ...args);
  }
}
