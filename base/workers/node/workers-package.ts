// The package `@ob/workers`, as programs of plugins import it: what a process or worker thread of the terminal runs on.
// What it exports is an interface: nothing may be taken away.

export { appPaths } from '../../core/node/env';
export { openSocket } from '../../core/node/socket';
export { WorkerBase, type WorkerInit } from '../common/worker-base';
export { startWorkerThread } from './runtime';
