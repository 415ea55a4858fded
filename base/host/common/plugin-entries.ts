import type { CallLbm } from '../../backend/common/base-info/host';
import { raceTimeout } from '../../core/common/async';
import type { Clock } from '../../core/common/clock';
import { safeJSONParse } from '../../core/common/json';
import type { Event } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';

export interface PluginEntry {
  /** '' when it can be opened. */
  errmsg: string;
  /** The address of its page, with query and fragment. */
  entry?: string;
  bizId?: string | number;
  /** Pages that run beside the plugin's own. */
  pluginProcess?: readonly Record<string, unknown>[];
}

export interface PluginEntriesHost {
  readonly clock: Clock;
  readonly callLBM: CallLbm;
  menu(menuid: number): { readonly linkplugins?: unknown } | undefined;
  /** The user's menus are known, or are others now. */
  readonly onMenus: Event<unknown>;
  /** What the machine's own settings put in the place of the firm's plugin, if they do. */
  supplied(menuid: number): Promise<PluginEntry | undefined>;
  /** Has the package checked and unpacked. Answers why it can't be used, or ''. */
  prepare(info: TradeRow): Promise<string>;
}

const MENUS = 30_000;

/** Menus whose pages the firm delivers: where such a page is, once its package is here and was checked. */
export class PluginEntries {
  private readonly known = new Map<number, Promise<PluginEntry>>();

  constructor(private readonly host: PluginEntriesHost) {}

  async getEntry(menuid: number, useCache = true, waitForMenu = false): Promise<PluginEntry> {
    const supplied = await this.host.supplied(menuid);
    if (supplied) return supplied;
    if (waitForMenu && !this.host.menu(menuid)) await this.menus(menuid);
    const known = useCache ? this.known.get(menuid) : undefined;
    const found = known ?? this.find(menuid);
    this.known.set(menuid, found);
    const answer = await found;
    if (answer.errmsg) this.known.delete(menuid);
    if (!known) processLog.info(`[${menuid}][getEntry]`, answer.errmsg || answer.entry);
    return answer;
  }

  private async menus(menuid: number): Promise<void> {
    let listening: { dispose(): void } | undefined;
    const bound = new Promise<void>((resolve) => {
      listening = this.host.onMenus(() => this.host.menu(menuid) && resolve());
    });
    await raceTimeout(bound, MENUS, undefined, this.host.clock);
    listening?.dispose();
  }

  private async find(menuid: number): Promise<PluginEntry> {
    const menu = this.host.menu(menuid);
    if (!menu) return { errmsg: `无此菜单权限: ${menuid}` };
    if (textOf(menu.linkplugins) !== '1') return { errmsg: `该菜单未关联配置插件模块信息：${menuid}` };
    const link = await this.first(PB_LBM.Q_OB_PLUGIN_MENU_LINK, { menuid });
    const plug_id = textOf(link?.['plug_id']);
    const row = plug_id ? await this.first(PB_LBM.Q_OB_PLUGIN_INFO, { plug_id }) : undefined;
    const info = safeJSONParse(textOf(row?.['plugin_version_info']));
    const plugin = isRecord(info) && isRecord(info['data']) ? info['data']['plugin'] : undefined;
    if (!isRecord(plugin)) return { errmsg: '插件信息查询失败，请稍后重试' };
    const errmsg = await this.host.prepare({ plug_id, plugin });
    if (errmsg) return { errmsg };
    const { bizId, query, hash } = linkOf(link?.['plug_config']);
    const record = recordOf(plugin['version_config']);
    const rest = `${query && `?${query}`}${hash && `#${hash}`}`;
    const folder = `/ob/${plug_id}/`;
    return {
      ...{ errmsg: '', entry: `${folder}${encodeURI(indexPage(record))}${rest}`, bizId: bizId || plug_id },
      pluginProcess: besidesOf(record, folder),
    };
  }

  private async first(funcid: number, params: object): Promise<TradeRow | undefined> {
    const { errcode, data } = await this.host.callLBM(funcid, params);
    return errcode === 0 ? data.flat()[0] : undefined;
  }
}

/** The first page of a plugin by its version record, whose `index` is 0 as long as nothing is known. */
export const indexPage = ({ index }: Record<string, unknown>): string =>
  `${textOf(index || 'index').replace(/\.html$/, '')}.html`;

export const besidesOf = ({ pluginProcess }: Record<string, unknown>, folder: string): Record<string, unknown>[] =>
  [pluginProcess ?? []]
    .flat()
    .filter(isRecord)
    .map((one) => ({ ...one, url: folder + textOf(one['url']) }));

/** A version record as the firm sends it, or as a text. */
export function recordOf(value: unknown): Record<string, unknown> {
  const record = typeof value === 'string' && value ? safeJSONParse(value) : value;
  return isRecord(record) ? record : {};
}

/** A menu's link is a record as JSON, or a fragment. */
function linkOf(config: unknown): { bizId: string; query: string; hash: string } {
  const text = textOf(config);
  const record = text.trim().startsWith('{') ? safeJSONParse(text) : undefined;
  if (!isRecord(record) || !Object.keys(record).length) return { bizId: '', query: '', hash: text };
  return { bizId: textOf(record['bizId']), query: textOf(record['query']), hash: textOf(record['hash']) };
}
