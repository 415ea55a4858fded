// The package `@ob/workers`, as programs of plugins import it: what a process or worker thread of the terminal runs on.
// What it exports is an interface: nothing may be taken away.

export { pack } from '../../../shell/common/packed';
export { DbReadTradeRecord } from '../../backend/node/sqlite/trade-record-reader';
export { appPaths, requireAddon } from '../../core/node/env';
export { lockFile } from '../../core/node/file-lock';
export { writeWholeFile } from '../../core/node/files';
export { HttpClient } from '../../core/node/http-client';
export { openSocket } from '../../core/node/socket';
export { level2Codec, signLogin } from '../../schema/node/level2/level2-codec';
export { quoteCodec } from '../../schema/node/quote/quote-codec';
export { tradeCodec } from '../../schema/node/quote/trade-codec';
export { WorkerBase, type WorkerInit } from '../common/worker-base';
export { startWorkerThread, workerBase } from './runtime';
