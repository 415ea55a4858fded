import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { join, resolve, sep } from 'node:path';
import { processLog } from '../../base/core/common/process-log';
import { appendUrlQuery, toLoadableUrl, type UrlParams } from '../../base/core/common/urls';
import { type AppPaths, getPaths } from '../../base/core/node/env';
import { type FilePart, packedFiles } from '../../base/core/node/packed-folder';

type Folders = Pick<AppPaths, 'appPath' | 'userData'>;

/** In the folder of a plugin that came packed. What else lies there was compared with nothing, and isn't served. */
export const PACKED = 'ob-app.asar';

/**
 * The file that an `ob://` address means, given what stands behind "ob://" or "/ob/", still encoded. It lies in the
 * application's folder or among the downloaded plugins, and nowhere else: not by dots, not by links.
 */
export function resolveAsset(path: string, { appPath, userData }: Folders = getPaths()): string | FilePart | undefined {
  const asked = decode(path.split(/[?#]/)[0] ?? '');
  const name = asked.startsWith('images/') ? `base/${asked}` : asked;
  const file = fileInside(appPath, name) ?? pluginFile(join(userData, 'ob-plugins'), name);
  if (!file) processLog.error('[ob-protocol][req] file does not exist', path, name);
  return file;
}

/**
 * The address under which a window loads a page, given its name ("login"), its path, or the folder of an "index" page.
 * Fragments are kept, and so are complete addresses; `ob://` becomes what the page server answers to.
 */
export function formatAppUrl(address: string, params?: UrlParams, { appPath }: Folders = getPaths()): string {
  const asked = address.trim();
  if (!asked) return '';
  if (/^([a-z]+:\/\/|\/(pages|ob)\/)/.test(asked)) return appendUrlQuery(toLoadableUrl(asked), params);
  const [, path = '', rest = ''] = /^([^?#]*)(.*)$/.exec(asked) ?? [];
  const page = pagePath(join(appPath, 'pages'), builtPages(appPath), path.replace(/^[./\\]+|[/\\]+$/g, ''));
  return appendUrlQuery(`/pages/${encodeURI(page)}${rest}`, params);
}

function pagePath(folder: string, pages: Record<string, string>, path: string): string {
  const name = path.replaceAll('\\', '/').replace(/\.html$/, '');
  const known = pages[name];
  if (known) return known;
  const page = path.endsWith('.html') ? `${name}.html` : `${name}/index.html`;
  if (!existsSync(join(folder, page))) processLog.warn('[formatAppUrl]文件不存在', join(folder, page));
  return page;
}

/** The build lists where it put each page, by the page's name. */
function builtPages(appPath: string): Record<string, string> {
  const list = join(appPath, 'pages.json');
  return existsSync(list) ? JSON.parse(readFileSync(list, 'utf8')) : {};
}

/** What the plugin in the folder of that name has under this path, packed or not. */
export function pluginFile(root: string, name: string): string | FilePart | undefined {
  const [, plugin = '', inside = ''] = /^([^/]+)\/(.*)$/.exec(name) ?? [];
  const packed = fileInside(root, `${plugin}/${PACKED}`);
  return packed ? packedFiles(packed).get(inside) : fileInside(root, name);
}

function fileInside(root: string, name: string): string | undefined {
  try {
    const file = realpathSync(resolve(root, `./${name}`));
    return file.startsWith(realpathSync(root) + sep) && statSync(file).isFile() ? file : undefined;
  } catch {
    return undefined;
  }
}

/** Once: what is still encoded then is part of a name. */
function decode(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
