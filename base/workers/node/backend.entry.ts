import { join } from 'node:path';
import { FirmWire } from '../../backend/node/firm-wire';
import { startRecordThread } from '../../backend/node/record-thread';
import { systemClock } from '../../core/common/clock';
import { appPaths } from '../../core/node/env';
import { openSocket } from '../../core/node/socket';
import { runBackendWorker } from '../common/backend-worker';
import { startWorkerThread } from './runtime';

runBackendWorker({
  ...startWorkerThread(),
  clock: systemClock,
  openSocket,
  open: ({ userDataPath }) => ({
    wire: new FirmWire(join(userDataPath, 'log', 'cache'), systemClock),
    openRecorder: (events) => startRecordThread(appPaths.records, events),
  }),
});
