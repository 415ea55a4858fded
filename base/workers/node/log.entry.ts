import { workerHost } from '../../../shell/node/worker';
import { systemClock } from '../../core/common/clock';
import { LogThread } from './log-thread';

new LogThread(workerHost(), systemClock);
