/*
 * Runs the one job its thread was started with and posts percents to the port, then either the
 * files or a fault.
 */
import { processLog } from '@ob/trade';
import { startWorkerThread } from '@ob/workers';
import type { FileJob, FileReport } from '../common/platform';
import { doFileJob, FileFault } from './file-work';

// Reads, uploads or fetches files of strategies: one job, and its end.

const { port, data } = startWorkerThread();
const answer = (report: FileReport) => port.postMessage(report);
/**
 * Below 0, so that a first 0 percent is posted too; a percent equal to the last one isn't.
 */
let told = -1;
doFileJob(data as FileJob, (percent) => {
  if (percent !== told) answer({ percent });
  told = percent;
}).then(
  (files) => answer({ files }),
  (error: Error) => {
    processLog.error('[strategy-files]', error);
    // Only a FileFault has words for the user; other errors go to the log and get a general text.
    answer({ fault: error instanceof FileFault ? error.message : '文件传输失败，请检查网络后重试' });
  },
);
