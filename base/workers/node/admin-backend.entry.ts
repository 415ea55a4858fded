/*
 * Starts the backend worker with a wire but no recorder, which makes it build the admin side; the
 * wire's folder comes with the page's READY message.
 */
import { join } from 'node:path';
import { openFirmSocket } from '../../backend/node/firm-socket';
import { FirmWire } from '../../backend/node/firm-wire';
import { systemClock } from '../../core/common/clock';
import { runBackendWorker } from '../common/backend-worker';
import { startWorkerThread } from './runtime';

runBackendWorker({
  ...startWorkerThread(),
  clock: systemClock,
  openSocket: openFirmSocket,
  open: ({ userDataPath }) => ({ wire: new FirmWire(join(userDataPath, 'log', 'cache'), systemClock) }),
});
