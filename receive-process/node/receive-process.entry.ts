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
const wire = new FirmWire(join(appPaths.userData, 'log', 'cache'), systemClock);
let isUsed = false;
runReceiveProcess({
  ipc,
  clock: systemClock,
  openSocket: openFirmSocket,
  wire: {
    readFrame: wire.readFrame,
    encode(call) {
      // calls come in process mode only: the first is the login, which need not wait
      if (!isUsed) setImmediate(compileOrders);
      isUsed = true;
      return wire.encode(call);
    },
  },
  openRecorder: (events) => startRecordThread(appPaths.records, events, true),
});
loaded();
