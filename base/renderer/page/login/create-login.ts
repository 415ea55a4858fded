/*
 * Builds the objects behind the login window and ties them together, so that the views get one
 * bundle and create nothing themselves. The login and the updater share one channel to the main
 * window, and the site settings, login and updater share the same config and services. Nothing is
 * asked of the outside until start is called, which sets off the slow queries side by side and
 * then hands the login what was kept or given for it.
 */
import { runInAction } from 'mobx';
import { readFirmSettings } from '../../../backend/common/firm-settings';
import { openLoginWindowChannel } from '../../../backend/common/login-channel';
import { systemClock } from '../../../core/common/clock';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { processLog } from '../../../core/common/process-log';
import { TradeSites } from '../../../core/common/vocabulary/trade-sites';
import { captureMessage } from '../../../core/page/crash-reporter';
import { readStations } from '../../common/login/content';
import { Login } from '../../common/login/login';
import { LoginContent } from '../../common/login/login-content';
import type { LoginServices } from '../../common/login/login-services';
import { SiteSettings } from '../../common/login/site-settings';
import { takeAutoLogin } from '../../common/login/storage';
import { runningVersions } from '../../common/update/client-version';
import { Updater } from '../../common/update/updater';
import type { PageContext } from '../page-context';
import { startLoginServices } from '../safe-input';

export interface LoginParts {
  context: PageContext;
  services: LoginServices;
  login: Login;
  updater: Updater;
  settings: SiteSettings;
  content: LoginContent;
  /** Orders are real. */
  isProduction: boolean;
  /** Ends the terminal. */
  quit(): void;
  /** Once the form is there. */
  start(): Promise<void>;
}

/**
 * Services and clock are parameters so that a caller can put others in their place; the defaults
 * are the real ones.
 */
export function createLogin(
  context: PageContext,
  services = startLoginServices(context),
  clock = systemClock,
): LoginParts {
  const { ipc, config, env } = context;
  const sites = new TradeSites(readFirmSettings(env).sites);
  const restart = () => ipc.send(IPC_EVENTS.pb.restartApp);
  const settings = new SiteSettings({ config, sites, services, clock, restart });
  // A UUID has 36 characters; without its four hyphens 32 hexadecimal digits are left.
  const newId = () => crypto.randomUUID().replaceAll('-', '');
  const channel = openLoginWindowChannel(ipc);
  const login = new Login({ clock, config, channel, services, sites, settings, newId });
  const updater = new Updater({
    ...{ channel, config, services, restart },
    running: runningVersions(env),
    // A function, since the login's state can change after the updater is made and must be read
    // when it is asked.
    isAutoLogin: () => login.goesOnByItself,
    // Object() turns an undefined or null answer into an empty object, so reading the property
    // can't throw. Anything but a plain true counts as no.
    isMultiOpen: async () => Object(await ipc.invoke(IPC_EVENTS.invoke.isMultiOpen))['isMultiOpen'] === true,
    openExternal: context.shell.openExternal,
    report: (fault) => captureMessage(fault, '[reportUpdateError]'),
  });
  const content = new LoginContent(services, clock, env['APP_CATEGORY']);
  return {
    context,
    services,
    login,
    updater,
    settings,
    content,
    isProduction: sites.isProductionSite(),
    quit() {
      login.quit();
      // the main window may not listen any more
      ipc.send(IPC_EVENTS.sys.closeSystem, JSON.stringify({ closeSystem: true }));
    },
    async start() {
      content.start();
      void settings.test();
      // Not awaited here: the login gets the promise further down and the form needn't wait for
      // the file. A failure is logged and becomes undefined, which readStations then receives.
      const stations = services.stationFile.query().catch((error) => {
        processLog.error('[login] the station configuration could not be had', error);
        return undefined;
      });
      // the main window answers once it has the sites: then both work
      const working = channel.onMessage(({ action }) => {
        // Other messages pass by. The first LoginReady ends the listening, so cameUp is sent once
        // for each start. It listens before the first await below, so that an early answer isn't
        // missed.
        if (action !== 'LoginReady') return;
        working.dispose();
        ipc.send(IPC_EVENTS.update.cameUp);
      });
      runInAction(() => {
        login.updateTips = env['OB_UPDATE_FAULT'] ?? '';
      });
      const kept = takeAutoLogin(config);
      // Falsy both when nothing was kept and when it couldn't be decrypted. Either way updateLogin
      // is left out below and the user has to log in by hand.
      const password = kept && (await services.unprotect.query(kept.password).catch(() => ''));
      if (kept && !password) processLog.warn('[login] it does not go on by itself: what was kept could not be read');
      // A failed call gives undefined, and whatever is not an array becomes an empty list for the
      // login.
      const given = await ipc.invoke(IPC_EVENTS.message).catch(() => undefined);
      login.start(stations.then(readStations), {
        ...(kept && password && { updateLogin: { ...kept, password } }),
        given: Array.isArray(given) ? given.map(String) : [],
      });
      const account = env['NOVRA_TRADE_ACCOUNT'];
      // An unset NOVRA_DEV gives NaN and '0' gives 0, both falsy, so the account is filled in only
      // for a non-zero number.
      if (Number(env['NOVRA_DEV']) && account) login.setAccount(account);
    },
  };
}
