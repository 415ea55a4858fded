import { randomBytes } from 'node:crypto';
import { constants, machine as osMachine, setPriority } from 'node:os';
import { join } from 'node:path';
import type { Clock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { installProcessLog, processLog } from '../../base/core/common/process-log';
import { type AppPaths, CONTENT_PLACE } from '../../base/core/node/env';
import { holdFolder } from '../../base/core/node/file-lock';
import { HttpClient } from '../../base/core/node/http-client';
import { chooseLogRoot, customLogRootNotice } from '../../base/core/node/log/log-root';
import { mainLoggers } from '../../base/core/node/log/main-logger';
import { settingsKey } from '../../shared/common/config-protocol';
import { ConfigMirror } from '../../shared/common/mirror';
import { configFiles, readConfig } from '../../shared/node/config-store';
import type { Ipc } from '../../shell/common/types';
import type { Beginning } from '../../shell/node/beginning';
import { hasDisplay } from '../../shell/node/chromium';
import { hasOtherInstance } from '../../shell/node/instance';
import { Shell, type ShellOptions } from '../../shell/node/shell';
import { AppContext } from './app-context';
import { resolveAsset } from './app-urls';
import { AssetsCache } from './assets-cache';
import { ContentsGuard } from './contents-guard';
import { CrashReports, hearOfCrashes } from './crash-reports';
import { CrashStats } from './crash-stats';
import { DialogBridge } from './dialogs';
import { hasComeUp } from './installed-content';
import { CAME_UP, UPDATE_FAULT } from './launch';
import { checkPlugins } from './plugin-check';
import { PluginPackages } from './plugin-packages';
import { startPracticeFirm } from './practice-firm';
import { SuppliedPlugins } from './supplied-plugins';
import { Terminal, type TerminalHost, usualSize } from './terminal';
import { carryTraces } from './traces';
import { UsageReports } from './usage-reports';
import { createUtilityProcess } from './utility-process';
import { minimumSize } from './window-handlers';
import { followZoom } from './window-zoom';

export interface StartOptions {
  clock: Clock;
  paths: AppPaths;
  updatePaths(paths: Partial<AppPaths>): AppPaths;
  argv: string[];
  beginning: Beginning;
}

/** Everything that the main process starts with, in the order in which the parts need each other. */
export async function startTerminal({ clock, paths, updatePaths, argv, beginning }: StartOptions): Promise<Terminal> {
  const { env } = process;
  env['APP_START_SN'] ??= randomBytes(6).toString('hex');
  const logRoot = chooseLogRoot({
    userData: paths.userData,
    temp: paths.temp,
    settingsFiles: configFiles(paths.userData),
    now: new Date(clock.now()),
  });
  const { root, logToday, records } = logRoot;
  // processes and worker threads inherit the paths
  env['OB_APP_PATHS'] = JSON.stringify(updatePaths({ log: root, logToday, records }));
  const getLogger = mainLoggers({ clock, env, console }, logToday);
  const logger = getLogger();
  installProcessLog(logger);
  if (env[UPDATE_FAULT]) logger.warn('[update]', env[UPDATE_FAULT]);
  // the next version may come while this one runs
  if (env[CONTENT_PLACE]) holdFolder(paths.appPath);

  let config: ConfigMirror;
  const headless = env['NOVRA_HEADLESS'] === '1';
  const options: ShellOptions = {
    dist: paths.appPath,
    headless,
    offer: hasDisplay() || headless ? undefined : offerWindow,
    fail(error) {
      logger.error('[window]', error);
      console.error(String(error));
      process.exit(1);
    },
    cachedFile: new AssetsCache(HttpClient.getInstance(), paths.userData).serve,
    resolveAsset,
    pageData: (id) => ({
      appPaths: paths,
      env: pageEnvironment(env),
      config: config.state(),
      place: context.placeOf(id),
    }),
    log: (level, ...args) => logger[level](...args),
  };
  const shell = new Shell(options, beginning);
  const folder = join(paths.userData, shell.instance === 1 ? 'practice' : `practice-${shell.instance}`);
  const practice = await startPracticeFirm({ env, folder, program: join(paths.appPath, 'node', 'practice.js') });
  config = new ConfigMirror(shell.ipc, { rev: 0, data: readConfig(paths.userData) });
  env['OB_IS_MUTIOPEN'] = shell.instance > 1 ? '1' : '0';

  const reports = new CrashReports({
    ...{ env, clock, logger, http: HttpClient.getInstance() },
    userId: () => context.userId,
  });
  const crashStats = new CrashStats({
    userData: paths.userData,
    crashDumps: paths.crashDumps,
    env,
    clock,
    logger,
    process,
    captureMessage: (message, tag) => reports.captureMessage(message, tag),
  });
  hearOfCrashes(shell.ipc, reports, crashStats);
  const usage = new UsageReports({ env, clock, http: HttpClient.getInstance() });
  shell.ipc.on(IPC_EVENTS.usage.track, (_event, told) => usage.track(told));
  const packages = new PluginPackages({ userData: paths.userData, http: HttpClient.getInstance() });
  // only the trading window has it from the firm what a package must be: a plugin's own page may not say so
  shell.ipc.handle(IPC_EVENTS.plugins.prepare, ({ senderId }, info) =>
    senderId === terminal.main.win.contents.id ? packages.prepare(info) : '只有主窗口可以安装插件',
  );
  const supplied = new SuppliedPlugins({
    ...{ env, http: HttpClient.getInstance(), userData: paths.userData },
    report: (message) => reports.captureMessage(message),
  });
  shell.ipc.handle(IPC_EVENTS.plugins.supplied, (_event, menuid) => supplied.entryOf(Number(menuid)));
  shell.ipc.handle(IPC_EVENTS.plugins.check, () => checkPlugins(paths.userData, clock.now()));
  shell.ipc.handle(IPC_EVENTS.plugins.metaInfo, (_event, address) => supplied.getMetaInfo(String(address)));
  shell.ipc.handle(IPC_EVENTS.invoke.isMultiOpen, () => ({
    isMultiOpen: hasOtherInstance(paths.userData, shell.instance),
  }));
  const dialogs: DialogBridge = new DialogBridge(shell, (id) => context.windowOf(id)?.win ?? shell.windowOf(id));
  const guard = new ContentsGuard({
    crashStats,
    dialogs,
    windowOf: ({ id }) => context.windowOf(id)?.win,
    userId: () => context.userId,
    isQuitting: () => terminal.isQuitting,
    quit: () => void terminal.quit(),
    restart: () => void terminal.restart(),
    askToRestart: () => terminal.askToRestart(),
  });
  const context: AppContext = new AppContext(shell, clock, guard);
  context.vars.isMutiOpen = shell.instance > 1;
  const utility = createUtilityProcess(shell, clock, { url: 'utility', name: 'utility', logger });
  const tables = createUtilityProcess(shell, clock, {
    ...{ url: 'tables', name: 'tables', portEvent: IPC_EVENTS.request.tables, logger },
  });
  const terminal: Terminal = new Terminal({
    ...{ shell, clock, context, guard, utility, tables, practice, argv },
    left: leftWindow(config.get(settingsKey(null, 'restoreParam'))),
    onLogin: () => carryTraces({ ipc: shell.ipc, logger, crashStats, send: terminal.main.send }),
    exit: () => process.exit(0),
  });
  followZoom(config, terminal.main.viewManager);
  // where people open the windows themselves, they may take their time
  followStart(shell.ipc, !hasDisplay() && !headless, () => {
    if (env[CONTENT_PLACE]) hasComeUp(paths.appPath);
    if (!process.send) return;
    // who tries this version out; the user is told once he is logged in
    process.send(CAME_UP);
    config.set(settingsKey(null, 'relaunch'), 1);
  });
  context.started.open();

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void terminal.quit());
  process.on('exit', () => shell.killAll());
  process.on('uncaughtException', (error) => {
    processLog.error('[uncaughtException]', error);
    crashStats.writeToFile(String(error.stack ?? error), '[main_process][uncaughtException]');
  });
  process.on('unhandledRejection', (error) => processLog.error('[unhandledRejection]', error));
  // one that nobody sees takes nothing from whoever works beside it
  if (!headless) raisePriority();
  if (logRoot.customFailed) void dialogs.show('showMessageBox', customLogRootNotice as never);
  return terminal;
}

/** Once both windows work. */
function followStart(ipc: Ipc, isUp: boolean, tell: () => void): void {
  if (isUp) return tell();
  const start = ipc.on(IPC_EVENTS.update.cameUp, () => {
    start.dispose();
    tell();
  });
}

/** How the user left the main window. */
function leftWindow(stored: unknown): TerminalHost['left'] {
  const { width, height, isMax } = Object(stored) as Record<string, unknown>;
  const isSize = Number(width) >= minimumSize[0] && Number(height) >= minimumSize[1];
  return { ...(isSize ? { width: Number(width), height: Number(height) } : usualSize), maximized: isMax === true };
}

function offerWindow(title: string, address: string): void {
  console.log(`没有显示器。请在本机的浏览器中打开“${title}”：${address}`);
}

/** Which firm this is, and which edition of the terminal. */
const firmSettings = new Set(['GET_TRADE_URL', 'TEST_TRADE_URL_CONFIG', 'CLIENT_IDENTIFICATION', 'APP_CATEGORY']);

/** What pages may know of the environment: the program's own switches, no more. */
function pageEnvironment(env: NodeJS.ProcessEnv): Record<string, string> {
  const own = Object.entries(env).filter(
    ([name]) => /^(OB_|NOVRA_|(PACKAGE_)?CONT(ENT|AINER)_VERSION|APP_START_SN)/.test(name) || firmSettings.has(name),
  );
  const machine = { OB_PLATFORM: process.platform, OB_ARCH: process.arch, OB_MACHINE: osMachine() };
  return { ...Object.fromEntries(own.filter(([name]) => name !== 'OB_APP_PATHS')), ...machine } as typeof machine;
}

/** Best effort: it takes a right that most users lack. */
function raisePriority(): void {
  try {
    setPriority(constants.priority.PRIORITY_ABOVE_NORMAL);
  } catch {
    processLog.debug('[main] priority stays as it is');
  }
}
