/*
 * Starts the file thread for taskDesk, with endLineBreak set before init is called.
 */
import { FileCodeConditionOrderEvent } from '@ob/trade';
import { taskDesk } from '../common/file-desks';
import { serveFiles } from './file-worker';

const { base, thread } = serveFiles(taskDesk, FileCodeConditionOrderEvent.change);
thread.endLineBreak = true;
void base.init();
