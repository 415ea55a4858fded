/*
 * Starts the backend worker with a wire and a recorder; having a recorder is what makes it build
 * the push side and not the admin one.
 */
import { join } from 'node:path';
import { openFirmSocket } from '../../backend/node/firm-socket';
import { FirmWire } from '../../backend/node/firm-wire';
import { startRecordThread } from '../../backend/node/record-thread';
import { systemClock } from '../../core/common/clock';
import { appPaths } from '../../core/node/env';
import { compileOrders } from '../../schema/node/codecs';
import { runBackendWorker } from '../common/backend-worker';
import { startWorkerThread } from './runtime';

runBackendWorker({
  ...startWorkerThread(),
  clock: systemClock,
  openSocket: openFirmSocket,
  open({ userDataPath }) {
    // Runs when the first READY comes, not at load; once the side is made, a later READY doesn't
    // lead here.
    compileOrders();
    return {
      wire: new FirmWire(join(userDataPath, 'log', 'cache'), systemClock),
      openRecorder: (events) => startRecordThread(appPaths.records, events),
    };
  },
});
