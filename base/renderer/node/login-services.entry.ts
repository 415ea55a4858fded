import { PortSocketServer } from '../../../shared/common/procedure-server';
import { workerHost } from '../../../shell/node/worker';
import { readFirmSettings } from '../../backend/common/firm-settings';
import { systemClock } from '../../core/common/clock';
import { appPaths, env } from '../../core/node/env';
import { proxyNodeRequest } from '../../core/node/proxy';
import { loginProcedures } from './login/login-procedures';

// Lives as long as the login page. The page hands in the proxy that the user has chosen.

const host = workerHost();
proxyNodeRequest(host.data);
const firm = readFirmSettings(env);
const server = new PortSocketServer(loginProcedures({ clock: systemClock, env, paths: appPaths, firm }));
host.port.onMessage((_message, ports) => {
  for (const port of ports) server.addPort(port);
});
