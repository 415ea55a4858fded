/*
 * Starts the hedge manager on a named worker base upon loading.
 */
import { workerBase } from '@ob/workers';
import { runHedgeManager } from '../common/hedge-workers';

runHedgeManager(workerBase('期现对冲对冲监控线程'));
