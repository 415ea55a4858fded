import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { processLog } from '../../base/core/common/process-log';
import { CONTENT_PLACE, type ContentPlace } from '../../base/core/node/env';
import { finishFreeInstall, freeInstallRoot } from '../../base/renderer/node/update/free-install';
import { type Content, type ContentHost, InstalledContent, PROGRAM } from './installed-content';

// Every start begins here, in the installation: it runs its own scripts and pages, or newer ones that an update has
// brought. Newer ones are tried out first, in a process of their own. One that doesn't come up is given up for the one
// before, in the same start.

/** Tells a start that it is the trial. */
const TRIAL = 'OB_CONTENT_TRIAL';
/** Why the newest version doesn't run, for the login window. */
export const UPDATE_FAULT = 'OB_UPDATE_FAULT';
/** The main process of a trial says this to who started it, once both of its windows work. */
export const CAME_UP = 'came-up';

const usualStart = 60_000;
const longestEnd = 5000;

export interface LaunchHost extends ContentHost {
  /** How long a new version may take, in ms. */
  readonly longestStart?: number;
  /** Runs the installation's own. */
  runOwn(): Promise<unknown>;
}

export async function launch(host: LaunchHost): Promise<void> {
  const { env } = process;
  const content = new InstalledContent(host);
  delete env[UPDATE_FAULT];
  // it runs no encrypted ones
  env['IS_ZQAR_EXEC'] = '0';
  if (env[TRIAL]) {
    delete env[TRIAL];
    const { trial } = content.read();
    if (!trial) throw new Error('There is nothing to try out');
    return run(host, content, trial);
  }
  // whatever can't be done for an update, what is here starts
  const without =
    <T>(otherwise: T) =>
    (error: unknown) => {
      processLog.error('[content]', error);
      return otherwise;
    };
  if (await finishFreeInstall(freeInstallRoot(host.resource)).catch(without(false))) return startAnew();
  await content.dropForeign().catch(without(undefined));
  const fault = await content.takeOver().catch(without(''));
  if (fault) env[UPDATE_FAULT] = fault;
  const { trial } = content.read();
  if (trial) {
    const code = content.begin(trial) ? await tryOut(content, host.longestStart) : undefined;
    if (code !== undefined) process.exit(code);
    env[UPDATE_FAULT] = `新版本 ${trial.version} 未能启动，已恢复为原版本`;
    await content.giveUp(trial).catch(without(undefined));
  }
  // another terminal may have tried the same with more luck
  const { current } = content.read();
  if (current) {
    try {
      if (!content.begin(current)) throw new Error(`${current.version} never came up`);
      return await run(host, content, current);
    } catch (error) {
      processLog.error('[content] the installation runs its own', error);
      delete env[CONTENT_PLACE];
      env['CONTENT_VERSION'] = host.contentVersion;
      env[UPDATE_FAULT] = `版本 ${current.version} 的文件已损坏，已恢复为安装时的版本`;
      await content.giveUp(current).catch(without(undefined));
    }
  }
  await host.runOwn();
}

/** What runs here may be of the version before. */
function startAnew(): void {
  follow(startChild(process.env, 'inherit')).once('exit', (code) => process.exit(code ?? 1));
}

function startChild(env: NodeJS.ProcessEnv, stdio: StdioOptions): ChildProcess {
  return spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], { env, stdio });
}

/** Who ends this program means the one that it has started. */
function follow(child: ChildProcess): ChildProcess {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => child.kill(signal));
  return child;
}

async function run({ resource }: LaunchHost, content: InstalledContent, which: Content): Promise<void> {
  const appPath = content.pathOf(which);
  const place: ContentPlace = { resource, appPath, version: which.version };
  process.env[CONTENT_PLACE] = JSON.stringify(place);
  await import(pathToFileURL(join(appPath, PROGRAM)).href);
}

/** Resolves with its exit code when it has come up and has ended, or was closed before; with nothing when it failed. */
function tryOut(content: InstalledContent, longestStart = usualStart): Promise<number | undefined> {
  const child = follow(startChild({ ...process.env, [TRIAL]: '1' }, ['inherit', 'inherit', 'inherit', 'ipc']));
  return new Promise((resolve) => {
    let hasComeUp = false;
    let isLate = false;
    const late = setTimeout(() => {
      isLate = true;
      processLog.error('[content] the new version did not come up in time');
      end(child);
    }, longestStart);
    child.on('message', (message) => {
      if (message !== CAME_UP) return;
      hasComeUp = true;
      clearTimeout(late);
      // it runs all the same, and is tried out once more with the next start
      content.prove().catch((error) => processLog.error('[content]', error));
    });
    const ended = (code: number | null, why: unknown) => {
      clearTimeout(late);
      const isClosed = code === 0 && !isLate;
      if (!hasComeUp && !isClosed) processLog.error('[content] the new version ended at its start', code, why);
      resolve(hasComeUp || isClosed ? (code ?? 1) : undefined);
    };
    child.once('error', (error) => ended(1, error));
    child.once('exit', ended);
  });
}

/** What hangs may not hear that it shall end. Its processes and its browser end with it. */
function end(child: ChildProcess): void {
  child.kill();
  const force = setTimeout(() => child.kill('SIGKILL'), longestEnd);
  child.once('exit', () => clearTimeout(force));
}
