import { existsSync, readdirSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { Sequencer } from '../../base/core/common/async';
import { processLog } from '../../base/core/common/process-log';
import { isRecord, textOf } from '../../base/core/common/trade/row';
import { unzip } from '../../base/core/node/archive';
import { md5 } from '../../base/core/node/digest';
import type { HttpClient } from '../../base/core/node/http-client';
import { recordOf } from '../../base/host/common/plugin-entries';
import { PACKED } from './app-urls';
import { OWN } from './supplied-plugins';

/** A name that is a folder of its own wherever it is put: no dots, no separators. */
const plainName = /^[A-Za-z0-9][\w-]{0,63}$/;
const digestForm = /^[\da-f]{32}$/i;

export interface PluginPackagesHost {
  /** The terminal serves what lies in its folder "ob-plugins". */
  readonly userData: string;
  readonly http: Pick<HttpClient, 'download'>;
}

/**
 * Plugins that the firm delivers as packages. Whatever is served has been compared with the digests that the firm named,
 * this time: what takes long is waited for, and what can't be checked isn't used.
 */
export class PluginPackages {
  private readonly folder: string;
  private readonly incoming: string;
  private readonly queue = new Sequencer();

  constructor(private readonly host: PluginPackagesHost) {
    this.folder = join(host.userData, 'ob-plugins');
    this.incoming = join(host.userData, 'ob-plugins-incoming');
  }

  /** Makes the plugin ready to be opened. Answers why it isn't, or ''. */
  prepare(info: unknown): Promise<string> {
    return this.queue.queue(async () => {
      const { plug_id, plugin } = Object(info) as { plug_id?: unknown; plugin?: unknown };
      const id = textOf(plug_id);
      if (!plainName.test(id) || id.toLowerCase() === OWN.toLowerCase()) return `插件标识无效：${id.slice(0, 64)}`;
      try {
        return await this.renew(id, isRecord(plugin) ? plugin : {});
      } catch (error) {
        processLog.error(`[${id}] 插件更新失败`, error);
        return '插件下载或校验失败，请稍后重试';
      }
    });
  }

  private async renew(id: string, plugin: Record<string, unknown>): Promise<string> {
    const { md5: digest, urls, version, version_config } = plugin;
    const record = recordOf(version_config);
    const target = join(this.folder, id);
    if (existsSync(target) && isAsAnnounced(target, record)) return '';
    if (!digestForm.test(textOf(digest))) return '插件安装包缺少校验信息，不能使用';
    processLog.info(`[${id}]发现新版本`, textOf(version));
    const [package_, unpacked] = [join(this.incoming, `${id}.zip`), join(this.incoming, id)];
    try {
      await this.download([urls].flat().map(textOf), package_, textOf(digest));
      await rm(unpacked, { recursive: true, force: true });
      await unzip(package_, unpacked);
      if (isAsAnnounced(unpacked, record) === false) return '插件文件与版本信息不符，不能使用';
      await mkdir(this.folder, { recursive: true });
      await rm(target, { recursive: true, force: true });
      await rename(unpacked, target);
      return '';
    } finally {
      for (const left of [package_, unpacked]) await rm(left, { recursive: true, force: true });
    }
  }

  /** From the first address that has the package which was announced. */
  private async download(urls: readonly string[], path: string, digest: string): Promise<void> {
    let failure: unknown = new Error('no address');
    for (const url of urls.filter((one) => /^https?:\/\//.test(one))) {
      try {
        return await this.host.http.download(url, path, digest);
      } catch (error) {
        processLog.warn('[plugin] not from here:', url.split('?')[0], error);
        failure = error;
      }
    }
    throw failure;
  }
}

/** Nothing when the record names no digests for what is in the folder. */
function isAsAnnounced(folder: string, { files, asarMd5 }: Record<string, unknown>): boolean | undefined {
  const packed = join(folder, PACKED);
  if (existsSync(packed)) return asarMd5 ? md5(packed, true) === textOf(asarMd5).toLowerCase() : undefined;
  return isRecord(files) ? isAsListed(folder, files) : undefined;
}

/** Every listed file is there as announced, and nothing else that could run. */
function isAsListed(folder: string, files: Readonly<Record<string, unknown>>): boolean {
  const there = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => !entry.isDirectory());
  const names = there.map((entry) =>
    join(entry.parentPath, entry.name)
      .slice(folder.length + 1)
      .replaceAll(sep, '/'),
  );
  const listed = Object.keys(files);
  const isComplete = listed.length > 0 && listed.every((name) => names.includes(name));
  const fault = names.find((name, index) => {
    // the record itself holds the digests, and runs nowhere
    if (name === 'ob-app.json') return false;
    const digest = Object.hasOwn(files, name) ? textOf(files[name]).toLowerCase() : '';
    return !there[index]!.isFile() || !digest || md5(join(folder, name), true) !== digest;
  });
  if (fault !== undefined) processLog.warn('文件不存在或指纹不匹配', folder, fault);
  return isComplete && fault === undefined;
}
