import { join } from 'node:path';
import { processLog } from '../../base/core/common/process-log';
import { isRecord, textOf } from '../../base/core/common/trade/row';
import type { HttpClient } from '../../base/core/node/http-client';
import { readAsset } from '../../base/core/node/packed-folder';
import { besidesOf, indexPage, type PluginEntry, recordOf } from '../../base/host/common/plugin-entries';
import { pluginFile } from './app-urls';

/** The folder among the plugins that nobody but people at this machine fill. */
export const OWN = 'edPlugins';

export interface SuppliedPluginsHost {
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly http: Pick<HttpClient, 'get'>;
  readonly userData: string;
  report(message: string): void;
}

/** Who works on a plugin has the terminal show it in the place of the firm's: from an address, or from a folder here. */
export class SuppliedPlugins {
  constructor(private readonly host: SuppliedPluginsHost) {}

  /** Nothing where the firm's plugin is to be shown. */
  async entryOf(menuid: number): Promise<PluginEntry | undefined> {
    const { env, userData, report } = this.host;
    const address = env['OB_DEBUG'] ? env[`OB_PLUGIN_ENTRY_${menuid}`] : undefined;
    const isOwn = !address && env['NOVRA_ED_PLUGINS_NO_UPDATE'] === '1';
    if (!address && !isOwn) return undefined;
    if (isOwn) processLog.info('[getEntry] 已设置NOVRA_ED_PLUGINS_NO_UPDATE，不触发插件更新');
    const source = address ?? join(userData, 'ob-plugins', OWN);
    processLog.info(`[getEntry] 本地缓存路径${source}`);
    const record = address ? await this.ask(address) : this.read('ob-app.json');
    const bizId = textOf(record['id']);
    if (!bizId) {
      report(`[getEntry] 本地缓存路径${source}，未找到版本信息`);
      return { errmsg: '本地缓存文件不存在，请检查' };
    }
    if (address) return { errmsg: '', entry: textOf(record['entry']) || address, bizId };
    const page = indexPage(record);
    if (!this.find(page)) return { errmsg: '本地缓存文件不存在，请检查' };
    const folder = `/ob/${OWN}/`;
    return { errmsg: '', entry: folder + encodeURI(page), bizId, pluginProcess: besidesOf(record, folder) };
  }

  /** The version record of the plugin that a page belongs to. Its `index` is 0 where nothing is known. */
  async getMetaInfo(address: string): Promise<Record<string, unknown>> {
    const [, plugin] = /^(?:ob:\/\/+|\/ob\/)([^/?#]+)\//.exec(address) ?? [];
    const record = plugin ? this.read('ob-app.json', plugin) : isWeb(address) ? await this.ask(address) : {};
    processLog.debug('[view]getMetaInfo', address.split(/[?#]/)[0], record['id']);
    return record['id'] ? record : { index: 0 };
  }

  private find(name: string, plugin = OWN) {
    return pluginFile(join(this.host.userData, 'ob-plugins'), `${plugin}/${name}`);
  }

  private read(name: string, plugin?: string): Record<string, unknown> {
    const file = this.find(name, plugin);
    return file ? recordOf(readAsset(file).toString('utf8')) : {};
  }

  /** Beside the page, else at the root of its server. */
  private async ask(address: string): Promise<Record<string, unknown>> {
    const { origin, pathname } = new URL(address);
    for (const folder of new Set([pathname.replace(/[^/]*$/, ''), '/'])) {
      const answer = await this.host.http.get(`${origin}${folder}ob-app.json`).catch(() => undefined);
      if (isRecord(answer?.data) && answer.data['id']) return answer.data;
    }
    return {};
  }
}

const isWeb = (address: string) => /^https?:\/\//.test(address) && URL.canParse(address);
