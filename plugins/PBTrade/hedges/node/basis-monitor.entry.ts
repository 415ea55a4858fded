/*
 * Runs the basis monitor on a worker base of its own.
 */
import { workerBase } from '@ob/workers';
import { runBasisMonitor } from '../common/hedge-workers';

runBasisMonitor(workerBase('期现差监控线程'));
