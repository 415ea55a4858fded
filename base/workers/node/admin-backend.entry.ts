import { join } from 'node:path';
import { FirmWire } from '../../backend/node/firm-wire';
import { systemClock } from '../../core/common/clock';
import { openSocket } from '../../core/node/socket';
import { runBackendWorker } from '../common/backend-worker';
import { startWorkerThread } from './runtime';

runBackendWorker({
  ...startWorkerThread(),
  clock: systemClock,
  openSocket,
  open: ({ userDataPath }) => ({ wire: new FirmWire(join(userDataPath, 'log', 'cache'), systemClock) }),
});
