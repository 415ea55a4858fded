import { createClient } from '../../../../shared/common/procedure-client';
import type { Ipc } from '../../../../shell/common/types';
import { readFirmSettings } from '../../../backend/common/firm-settings';
import { openLoginWindowChannel } from '../../../backend/common/login-channel';
import { type Clock, systemClock } from '../../../core/common/clock';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { processLog } from '../../../core/common/process-log';
import { TradeSites } from '../../../core/common/vocabulary/trade-sites';
import { readStations } from '../../common/login/content';
import { Login } from '../../common/login/login';
import { LoginContent } from '../../common/login/login-content';
import { type LoginProcedures, type LoginServices, loginWorker } from '../../common/login/login-services';
import { SiteSettings } from '../../common/login/site-settings';
import { firmProxy, takeAutoLogin } from '../../common/login/storage';
import type { PageContext } from '../page-context';

export interface LoginParts {
  context: PageContext;
  services: LoginServices;
  login: Login;
  settings: SiteSettings;
  content: LoginContent;
  /** Orders are real. */
  isProduction: boolean;
  /** Once the form is there. */
  start(): Promise<void>;
}

export function createLogin(context: PageContext, services = startServices(context), clock = systemClock): LoginParts {
  const { ipc, config, env } = context;
  const sites = new TradeSites(readFirmSettings(env).sites);
  const restart = () => ipc.send(IPC_EVENTS.pb.restartApp);
  const settings = new SiteSettings({ config, sites, services, clock, restart });
  const newId = () => crypto.randomUUID().replaceAll('-', '');
  const channel = openLoginWindowChannel(ipc);
  const login = new Login({ clock, config, channel, services, sites, settings, newId });
  const content = new LoginContent(services, clock, env['APP_CATEGORY']);
  return {
    context,
    services,
    login,
    settings,
    content,
    isProduction: sites.isProductionSite(),
    async start() {
      content.start();
      void settings.test();
      const stations = services.stationFile.query().catch((error) => {
        processLog.error('[login] the station configuration could not be had', error);
        return undefined;
      });
      const given = await ipc.invoke(IPC_EVENTS.message).catch(() => undefined);
      login.start(stations.then(readStations), {
        updateLogin: takeAutoLogin(config),
        given: Array.isArray(given) ? given.map(String) : [],
      });
      const account = env['NOVRA_TRADE_ACCOUNT'];
      if (Number(env['NOVRA_DEV']) && account) login.setAccount(account);
    },
  };
}

function startServices({ ipc, config, env, startWorker }: PageContext, clock: Clock = systemClock): LoginServices {
  const { port } = startWorker(loginWorker, firmProxy(config, env));
  // calls go straight to the worker, over ports that it gets through its own
  const toWorker: Pick<Ipc, 'createPorts' | 'postMessage'> = {
    createPorts: () => ipc.createPorts(),
    postMessage: (_channel, message, ports) => port.postMessage(message, ports),
  };
  return createClient<LoginProcedures>(toWorker as Ipc, loginWorker, clock);
}
