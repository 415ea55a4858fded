import { processLog } from '../../../core/common/process-log';
import { isRecord, textOf } from '../../../core/common/trade/row';

// The terminal has two layers that are renewed apart: the container, which is what was installed, and the content, its
// scripts and pages. The firm says which versions there are; another one than the running one is an update.

export const AppUpdateType = { app: 'app', content: 'content' } as const;
/** How a new container comes: by its installer, or as files that take the place of the old ones. */
export const AppUpdateWay = { installer: 'installer', free: 'free' } as const;

export interface Running {
  readonly containerVersion: string;
  readonly contentVersion: string;
  /** As Node names them. */
  readonly platform: string;
  readonly arch: string;
}

export interface UpdateInfo {
  readonly type: keyof typeof AppUpdateType;
  readonly way: string;
  readonly version: string;
  readonly oldVersion: string;
  readonly updateUrl: readonly string[];
  /** What is new. */
  readonly text: string;
  /** Of the file at these addresses; nothing of it runs unless it has this digest. "" when the firm names none. */
  readonly md5: string;
  /** In bytes, 0 when the firm doesn't say. */
  readonly size: number;
  /** Nobody may go on without it. */
  readonly forceUpdate: boolean;
  /** A page from which people can fetch it themselves. */
  readonly site: string;
  readonly containerVersionTag: string;
  readonly version_text: string;
}

export type UpdateCheck = [true, UpdateInfo] | [false, Pick<UpdateInfo, 'version_text'>];

/** What the firm says of the versions against those that run. The container goes first. */
export function checkIsNeedUpdate(remoteConfig: unknown, running: Running): UpdateCheck {
  processLog.info('Remote config:', remoteConfig);
  const remote = recordOf(remoteConfig);
  const way = textOf(remote['container_update_way']);
  const container = recordOf(way === AppUpdateWay.free ? remote['container_zip'] : remote['container']);
  const content = recordOf(remote['content']);
  const isDue = ({ version }: Row, runs: string) => textOf(version) !== '' && textOf(version) !== runs;
  const [app, pages] = [isDue(container, running.containerVersion), isDue(content, running.contentVersion)];
  processLog.info(`upate info, containerConfig.update:${app}, contentConfig.update:${pages}`);
  const version_text = textOf(remote['version_text']);
  if (app) {
    processLog.info('Need to update software');
    const updateUrl = urlsOf(forMachine(container['urls'], running));
    processLog.info('updataUrl: ', updateUrl);
    const named = forMachine(container['md5'], running);
    const info = describe(container, { way, version_text, oldVersion: running.containerVersion });
    return [true, { ...info, type: 'app', updateUrl, md5: textOf(named).toLowerCase() }];
  }
  if (pages) {
    processLog.info('Need to update content');
    const updateUrl = urlsOf(content['urls']);
    if (!updateUrl.length) processLog.info("But there's no update url");
    const info = describe(content, { way, version_text, oldVersion: running.contentVersion });
    return [true, { ...info, type: 'content', updateUrl, md5: textOf(content['md5']).toLowerCase() }];
  }
  processLog.info('No need to update');
  return [false, { version_text }];
}

type Row = Readonly<Record<string, unknown>>;

function describe(layer: Row, more: Pick<UpdateInfo, 'way' | 'version_text' | 'oldVersion'>) {
  return {
    ...more,
    version: textOf(layer['version']),
    text: textOf(layer['text']),
    size: Number(layer['size']) || 0,
    forceUpdate: layer['mustUpdate'] === true || ['1', 'true'].includes(textOf(layer['mustUpdate'])),
    site: textOf(layer['site']),
    containerVersionTag: textOf(layer['version_tag']),
  };
}

/** One value for all, or one for each kind of machine. */
function forMachine(values: unknown, { platform, arch }: Running): unknown {
  if (!isRecord(values)) return values;
  return values[`${platform}-${arch}`] ?? values[arch] ?? values[platform];
}

function urlsOf(value: unknown): string[] {
  return [value].flat().map(textOf).filter(Boolean);
}

function recordOf(value: unknown): Row {
  return isRecord(value) ? value : {};
}
