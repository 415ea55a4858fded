import { spawn } from 'node:child_process';
import { closeSync, existsSync, openSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { copyFile, mkdir, rename } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import { Sequencer } from '../../../core/common/async';
import { processLog } from '../../../core/common/process-log';
import { unzip } from '../../../core/node/archive';
import { md5 } from '../../../core/node/digest';
import { rmrfAsync, temporaryName, writeWholeFile } from '../../../core/node/files';
import type { DownloadWatch, HttpClient } from '../../../core/node/http-client';
import type { InstallOutcome } from '../../common/login/login-services';
import { readUpdateRecord, UNPACKED, UPDATE_FILES, type UpdateRecord } from '../../common/update/package-files';
import { AppUpdateWay, type UpdateInfo } from '../../common/update/update-check';
import { freeInstallRoot, freeInstallUtils } from './free-install';

export interface UpdatesHost {
  /** PACKAGE_CONTAINER_VERSION, PACKAGE_CONTENT_VERSION; IS_ZQAR_EXEC is "0" where no encrypted package runs. */
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly paths: Readonly<Record<'userData' | 'downloads' | 'resource' | 'logToday', string>>;
  readonly http: Pick<HttpClient, 'download'>;
  /** The program that installs a new container, "" when there is none. */
  installer(): string;
}

const longestSilence = 30_000;
/** An installer that runs for so long has begun, also when it says nothing. */
const quietStart = 10_000;

/** Fetches what the firm offers, and has it installed. What can't be checked is never started. */
export class Updates {
  private attempts = 0;
  private readonly loads = new Sequencer();

  constructor(private readonly host: UpdatesHost) {}

  /** The path of what was fetched. Throws with what users read. Whatever happens, no part of a file is left. */
  load(info: UpdateInfo, watch: DownloadWatch): Promise<string> {
    // one that was ended still clears up
    return this.loads.queue(() => this.begin(info, watch));
  }

  private async begin(info: UpdateInfo, watch: DownloadWatch): Promise<string> {
    const { updateUrl } = info;
    // each attempt asks the next address
    const url = updateUrl[this.attempts++ % updateUrl.length];
    if (!url) throw new Error('没有可用的下载地址，请联系客服人员');
    const load = info.type === 'app' ? this.loadContainer : this.loadContent;
    return load.call(this, info, url, { longestSilence, largest: info.size || undefined, ...watch });
  }

  private async loadContent(info: UpdateInfo, url: string, watch: DownloadWatch): Promise<string> {
    const folder = join(this.host.paths.userData, 'update');
    processLog.info('start update content', 'Content dir at', folder, 'Downloading content from', plain(url));
    const [archive, unpacked] = [join(folder, UPDATE_FILES.package), join(folder, UNPACKED)];
    await this.dropUpdate();
    try {
      if (!info.md5) throw new Error('升级包缺少校验信息，不能使用');
      await this.host.http.download(url, archive, info.md5, undefined, watch);
      const { size } = statSync(archive);
      if (info.size && size !== info.size) throw new Error(`升级包大小不符[${size}]`);
      processLog.info('Content downloaded at', archive);
      await unzip(archive, unpacked);
      processLog.info('start handle update.json');
      const record = readUpdateRecord(readFileSync(join(unpacked, UPDATE_FILES.record), 'utf8'));
      const fault = this.faultOf(info, record, join(unpacked, UPDATE_FILES.encrypted));
      if (fault) throw new Error(fault);
      await rename(join(unpacked, UPDATE_FILES.content), join(folder, UPDATE_FILES.content));
      for (const done of [archive, unpacked]) await rmrfAsync(done);
      // who has ended it by now doesn't want it at the next start either
      watch.signal?.throwIfAborted();
      const { PACKAGE_CONTAINER_VERSION, PACKAGE_CONTENT_VERSION } = this.host.env;
      const targets = {
        targetContainerVersion: PACKAGE_CONTAINER_VERSION,
        targetContentVersion: PACKAGE_CONTENT_VERSION,
      };
      processLog.info('Write update.json');
      // the next start looks for this
      writeWholeFile(join(folder, UPDATE_FILES.record), JSON.stringify({ ...record, ...targets }));
      processLog.info('Ready to restart with update!');
      return folder;
    } catch (error) {
      processLog.error('Download failed due to:', error);
      await this.dropUpdate();
      throw error;
    }
  }

  private faultOf({ version }: UpdateInfo, record: UpdateRecord, encrypted: string): string {
    const { IS_ZQAR_EXEC, PACKAGE_CONTAINER_VERSION: own } = this.host.env;
    if (IS_ZQAR_EXEC === '0' && existsSync(encrypted) && md5(encrypted, true) === record.md5) {
      processLog.warn('非加密的容器版本不可升级加密升级包');
      return '升级包与客户端版本不匹配[NOT SUPPORT ZQAR]';
    }
    if (version !== record.contentVersion) {
      processLog.warn('接口获取的内容包版本与 update.json 中的版本号不一致');
      return `升级包版本不匹配[API:${version}, UPDATE: ${record.contentVersion}]`;
    }
    if (own !== record.containerVersion) {
      processLog.warn('升级包 update.json 中的容器版本号与本地不一致');
      return `升级包的容器版本与客户端容器版本不匹配[UPDATE:${record.containerVersion}, LOCAL: ${own}]`;
    }
    return '';
  }

  private async loadContainer(info: UpdateInfo, url: string, watch: DownloadWatch): Promise<string> {
    processLog.info('start update application');
    const name = fileNameOf(url) || `Ombrel-${info.version}`;
    // what is half there is cleared away with the other one, not left among the user's files
    const part = join(this.host.paths.userData, 'update', UPDATE_FILES.package);
    // new content for the old container is no use either
    await this.dropUpdate();
    try {
      await this.host.http.download(url, part, info.md5, undefined, watch);
      const path = placeFor(part, join(this.host.paths.downloads, name));
      await move(part, path);
      processLog.info('Application downloaded at', path);
      return path;
    } catch (error) {
      processLog.error('Download failed:', error);
      throw error;
    } finally {
      await this.dropUpdate();
    }
  }

  /** Of a container that was fetched. */
  async install({ md5: digest, way, version }: UpdateInfo, path: string): Promise<InstallOutcome> {
    if (!digest) return { kind: 'shown', fault: '安装包没有校验信息，请核对来源后自行安装' };
    if (md5(path, true) !== digest) return { kind: 'shown', fault: '安装包在下载后被改动，请重新下载' };
    if (way !== AppUpdateWay.free) return this.startInstaller(path);
    const root = freeInstallRoot(this.host.paths.resource);
    const fault = await freeInstallUtils({ packagePath: path, updateVersion: version }, root);
    if (fault) return { kind: 'shown', fault };
    await this.runScript(join(root, process.platform === 'linux' ? 'update.sh' : 'update.bat'));
    return { kind: 'restart', fault: '' };
  }

  private startInstaller(path: string): Promise<InstallOutcome> {
    processLog.info('start install');
    const program = this.host.installer();
    return new Promise((resolve) => {
      const fail = (error: unknown) => {
        processLog.error(`Spawn error: ${error}`);
        resolve({ kind: 'shown', fault: '安装程序未能启动，请手动安装' });
      };
      if (!program) return fail('there is no program to install with');
      // a pipe would end with the terminal, and the installer with it, just when people have done as it asks them to
      const log = join(this.host.paths.logToday, 'installer.log');
      const output = openSync(log, 'w');
      const child = spawn(program, [path], { detached: true, stdio: ['ignore', output, output] });
      closeSync(output);
      const begin = performance.now();
      const look = setInterval(() => {
        if (statSync(log).size || performance.now() - begin > quietStart) begun();
      }, 50);
      const begun = () => {
        clearInterval(look);
        processLog.info('installing');
        child.unref();
        resolve({ kind: 'installing', fault: '' });
      };
      const ended = (error: unknown) => {
        clearInterval(look);
        fail(error);
      };
      child.once('error', ended);
      // one that crashes has no code
      child.once('exit', (code, signal) => (code === 0 ? begun() : ended(`exit code ${code ?? signal}`)));
    });
  }

  /** What an installation wants to be done besides. It came with the files that were checked. */
  private runScript(script: string): Promise<void> {
    processLog.info(`[容器版本升级]执行bat:${script}`);
    if (!existsSync(script)) return Promise.resolve();
    const isWindows = process.platform === 'win32';
    const [program, ...args] = isWindows ? ['cmd', '/c', 'start', '', script] : [script];
    return new Promise((resolve) => {
      const child = spawn(program!, args, { detached: true, stdio: 'ignore', cwd: dirname(script) });
      child.once('spawn', () => {
        processLog.info('[容器版本升级]启动bat成功');
        child.unref();
        resolve();
      });
      child.once('error', (error) => {
        processLog.error('[容器版本升级失败]', error);
        resolve();
      });
    });
  }

  /** Also what a run that was killed has left. Other files there belong to others. */
  private async dropUpdate(): Promise<void> {
    const folder = join(this.host.paths.userData, 'update');
    await mkdir(folder, { recursive: true });
    const { record, ...others } = UPDATE_FILES;
    const own = [record, ...Object.values(others), UNPACKED];
    const left = readdirSync(folder).filter((name) => name.startsWith(UPDATE_FILES.package));
    for (const name of new Set([...own, ...left])) await rmrfAsync(join(folder, name));
  }
}

/** What lies there under the same name may be the user's own. The same file is there once. */
function placeFor(file: string, wanted: string): string {
  const digest = md5(file, true);
  const { dir, name, ext } = parse(wanted);
  let place = wanted;
  for (let count = 1; existsSync(place) && md5(place, true) !== digest; count++) {
    place = join(dir, `${name} (${count})${ext}`);
  }
  return place;
}

async function move(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true });
  try {
    await rename(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    const beside = temporaryName(to);
    await copyFile(from, beside);
    await rename(beside, to);
  }
}

/** What stands behind the "?" may be a credential. */
const plain = (url: string) => url.split('?')[0];

/** The last part of an address, as a name for a file here. */
function fileNameOf(url: string): string {
  try {
    const name = basename(decodeURIComponent(new URL(url).pathname)).replaceAll(/[\\/:*?"<>|\p{Cc}]/gu, '_');
    return /^\.*$/.test(name) ? '' : name;
  } catch {
    return '';
  }
}
