import { join } from 'node:path';
import { FirmWire } from '../../base/backend/node/firm-wire';
import { startRecordThread } from '../../base/backend/node/record-thread';
import { systemClock } from '../../base/core/common/clock';
import { appPaths } from '../../base/core/node/env';
import { openSocket } from '../../base/core/node/socket';
import { runReceiveProcess } from '../common/receive-process';
import { startHiddenProcess } from './runtime';

const { ipc, loaded } = startHiddenProcess('receiveProcess');
runReceiveProcess({
  ipc,
  clock: systemClock,
  openSocket,
  wire: new FirmWire(join(appPaths.userData, 'log', 'cache'), systemClock),
  openRecorder: (events) => startRecordThread(appPaths.records, events),
});
loaded();
