import { proxyNodeRequest } from '../../core/node/proxy';
import { startWorkerThread } from '../../workers/node/runtime';
import { serveFiles } from './base-info/file-thread';

// Lives as long as the page needs files. The page hands in the proxy that the user has chosen.

const { port, data } = startWorkerThread();
proxyNodeRequest(data);
serveFiles(port);
