import { join } from 'node:path';
import { cutFirmSockets, openFirmSocket } from '../../base/backend/node/firm-socket';
import { FirmWire } from '../../base/backend/node/firm-wire';
import { startRecordThread } from '../../base/backend/node/record-thread';
import { systemClock } from '../../base/core/common/clock';
import { appPaths } from '../../base/core/node/env';
import { compileOrders } from '../../base/schema/node/codecs';
import { runReceiveProcess } from '../common/receive-process';
import { startHiddenProcess } from './runtime';

const { ipc, loaded, onQuit } = startHiddenProcess('receiveProcess');
onQuit(cutFirmSockets);
runReceiveProcess({
  ipc,
  clock: systemClock,
  openSocket: openFirmSocket,
  wire: new FirmWire(join(appPaths.userData, 'log', 'cache'), systemClock),
  openRecorder: (events) => startRecordThread(appPaths.records, events),
});
loaded();
compileOrders();
