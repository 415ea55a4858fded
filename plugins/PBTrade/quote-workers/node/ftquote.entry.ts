import { systemClock } from '@ob/trade';
import { openSocket, startWorkerThread } from '@ob/workers';
import { runFuturesWorker } from '../common/futures-worker';

runFuturesWorker({ clock: systemClock, openSocket, port: startWorkerThread().port, env: process.env });
