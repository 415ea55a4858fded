/*
 * Starts the quote worker on a worker thread and gives it the system clock, sockets, codec, port
 * and files.
 */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { systemClock } from '@ob/trade';
import { openSocket, pack, quoteCodec, startWorkerThread, writeWholeFile } from '@ob/workers';
import { runQuoteWorker } from '../common/quote-worker';

runQuoteWorker({
  ...{ clock: systemClock, openSocket, codec: quoteCodec, pack },
  port: startWorkerThread().port,
  file: {
    // A file that doesn't exist gives undefined instead of an error.
    written: (path) => (existsSync(path) ? statSync(path).mtimeMs : undefined),
    read: (path) => readFileSync(path, 'utf8'),
    write: writeWholeFile,
  },
});
