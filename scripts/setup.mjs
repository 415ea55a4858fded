// Makes a fresh clone on a fresh machine able to run: packages and a browser, for tests also a screen that nobody sees.
// Uses nothing but Node itself.
import { spawn, spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync, rmSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Who needs no database yet has no wish to `compile` it, and waits for `compiling()` later. */
export function setup({ browser = true, screen = false, compile = true } = {}) {
  installPackages();
  if (compile && !existsSync(database)) run('npm', compileDatabase, noDatabase, compilerAt('-O2'));
  if (browser) installBrowser();
  if (screen) installScreen();
}

/** npm keeps a list of what it has installed, written at the end. */
const installed = join(root, 'node_modules', '.package-lock.json');

function installPackages() {
  if (hasPackages()) return;
  console.log('正在安装程序依赖 …');
  // beside those that are there only what has changed is fetched, and the database stays compiled. What was interrupted begins
  // anew: npm would take packages that are there in part for whole ones
  const how = existsSync(installed) ? ['install', '--no-save'] : ['ci'];
  rmSync(installed, { force: true });
  const install = [...how, '--ignore-scripts', '--no-audit', '--no-fund', '--loglevel=error'];
  run('npm', install, '安装程序依赖失败，程序未启动。请检查网络后重试。');
}

/** The one package that may have to be compiled, which takes most of a minute on one core. */
const database = join(root, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node');
const compileDatabase = ['rebuild', 'better-sqlite3', '--loglevel=error'];
/** Node comes with what is compiled against it, as a rule: then nothing has to be fetched from elsewhere. */
const node = dirname(dirname(process.execPath));
const headers = existsSync(join(node, 'include/node/node.h')) && { npm_config_nodedir: node };
/** At -O1 it is there in half the time, and takes a twentieth longer to read and write: for a clone that is only tested. */
const compilerAt = (level) => ({ JOBS: 'max', CFLAGS: level, CXXFLAGS: level, ...headers, ...process.env });
const noDatabase = '编译本地数据库失败，程序未启动。请检查网络和编译环境后重试。';

/** The same beside other work, once in a process, however often Vitest reads its settings. */
export function compiling() {
  if (existsSync(database)) return Promise.resolve();
  globalThis.databaseCompiler ??= new Promise((resolve) => {
    const compiler = spawn('npm', compileDatabase, {
      ...{ cwd: root, env: compilerAt('-O1'), stdio: ['ignore', 'ignore', 'inherit'] },
    });
    compiler.on('error', () => fail(noDatabase));
    compiler.on('close', (status) => (status ? fail(noDatabase) : resolve()));
  });
  return globalThis.databaseCompiler;
}

/** For who leaves that to another program. */
export async function compiled() {
  while (!existsSync(database)) await setTimeout(200);
}

/** Packages for other systems are wanted but not there. */
function hasPackages() {
  if (!existsSync(installed)) return false;
  const [wanted, there] = [join(root, 'package-lock.json'), installed].map(
    (path) => JSON.parse(readFileSync(path, 'utf8')).packages,
  );
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => !path || optional || there[path]?.version === version,
  );
}

/** Debian's Chromium, unless one is there or named by NOVRA_CHROMIUM. Fonts so that Chinese texts can be read. */
function installBrowser() {
  if (process.env.NOVRA_CHROMIUM || onPath('chromium') || onPath('chromium-browser') || onPath('google-chrome')) return;
  if (process.platform !== 'linux' || !onPath('apt-get')) {
    console.error('没有找到 Chromium。请安装后重试，或用环境变量 NOVRA_CHROMIUM 指定它的路径。');
    process.exit(1);
  }
  console.log('正在安装 Chromium …');
  install(['chromium', 'fonts-noto-cjk'], '安装 Chromium 失败，程序未启动。请手动安装 chromium 后重试。');
}

/**
 * Windows are tested where they are seen: on a virtual screen, with two window managers that place them differently. All
 * else runs in a browser without windows, which costs less.
 */
function installScreen() {
  if (['Xvfb', 'openbox', 'fluxbox', 'chromium-headless-shell'].every(onPath)) return;
  if (process.platform !== 'linux' || !onPath('apt-get')) return console.log('没有虚拟屏幕，窗口位置的测试将被跳过。');
  console.log('正在安装虚拟屏幕和窗口管理器 …');
  install(
    ['xvfb', 'openbox', 'fluxbox', 'chromium-headless-shell'],
    '安装虚拟屏幕失败，测试未运行。请手动安装 xvfb、openbox、fluxbox 和 chromium-headless-shell 后重试。',
  );
}

function install(packages, failed) {
  const admin = process.getuid?.() === 0 ? [] : ['sudo'];
  const apt = (...args) => run([...admin, 'apt-get'][0], [...admin, 'apt-get', ...args].slice(1), failed);
  apt('-qq', 'update');
  apt('-qq', '-y', '--no-install-recommends', 'install', ...packages);
}

function run(command, args, failed, environment = process.env) {
  const env = { ...environment, DEBIAN_FRONTEND: 'noninteractive' };
  const done = spawnSync(command, args, { cwd: root, env, stdio: ['ignore', 'pipe', 'inherit'], encoding: 'utf8' });
  if (done.status !== 0) fail(`${done.stdout ?? ''}\n${failed}`);
}

function fail(text) {
  console.error(text);
  process.exit(1);
}

export function onPath(name) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, name), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}
