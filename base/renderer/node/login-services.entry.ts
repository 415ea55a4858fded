import { PortSocketServer } from '../../../shared/common/procedure-server';
import { readFirmSettings } from '../../backend/common/firm-settings';
import { systemClock } from '../../core/common/clock';
import { appPaths, env } from '../../core/node/env';
import { proxyNodeRequest } from '../../core/node/proxy';
import { startWorkerThread } from '../../workers/node/runtime';
import { loginProcedures } from './login/login-procedures';

// Lives as long as the login page. The page hands in the proxy that the user has chosen.

const { port, data } = startWorkerThread();
proxyNodeRequest(data);
const firm = readFirmSettings(env);
const server = new PortSocketServer(loginProcedures({ clock: systemClock, env, paths: appPaths, firm }));
port.onMessage((_message, ports) => {
  for (const client of ports) server.addPort(client);
});
