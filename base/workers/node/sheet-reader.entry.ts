import { processLog } from '../../core/common/process-log';
import type { SheetAnswer, SheetRequest } from '../common/sheets';
import { startWorkerThread } from './runtime';
import { readSheets, SheetFault } from './sheets';

// Reads one file and answers with its sheets: a large one takes seconds, which nothing else should wait for.

const { port, data } = startWorkerThread();
const answer = (message: SheetAnswer) => port.postMessage(message);
readSheets(data as SheetRequest).then(
  (sheets) => answer({ sheets }),
  (error) => {
    processLog.error('[sheet-reader]', error);
    answer({ fault: error instanceof SheetFault ? error.message : '文件无法读取，请确认其未损坏且未加密' });
  },
);
