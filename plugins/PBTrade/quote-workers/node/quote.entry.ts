import { existsSync, readFileSync, statSync } from 'node:fs';
import { systemClock } from '../../../../base/core/common/clock';
import { writeWholeFile } from '../../../../base/core/node/files';
import { openSocket } from '../../../../base/core/node/socket';
import { quoteCodec } from '../../../../base/schema/node/quote/quote-codec';
import { startWorkerThread } from '../../../../base/workers/node/runtime';
import { runQuoteWorker } from '../common/quote-worker';

runQuoteWorker({
  ...{ clock: systemClock, openSocket, codec: quoteCodec },
  port: startWorkerThread().port,
  file: {
    written: (path) => (existsSync(path) ? statSync(path).mtimeMs : undefined),
    read: (path) => readFileSync(path, 'utf8'),
    write: writeWholeFile,
  },
});
