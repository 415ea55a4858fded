import { workerHost } from '../../../../shell/node/worker';
import { proxyNodeRequest } from '../../../core/node/proxy';
import { serveFiles } from './file-thread';

const { data, port } = workerHost();
proxyNodeRequest(Object(data).proxy);
serveFiles(port);
