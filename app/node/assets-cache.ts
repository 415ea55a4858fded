import { existsSync, readFileSync, rmSync } from 'node:fs';
import { extname, join } from 'node:path';
import { processLog } from '../../base/core/common/process-log';
import { md5 } from '../../base/core/node/digest';
import { writeWholeFile } from '../../base/core/node/files';
import { type HttpClient, isSuccess } from '../../base/core/node/http-client';
import { windowHost } from '../../shell/common/hosts';
import type { CachedFile } from '../../shell/node/cached-files';
import { typeOf } from '../../shell/node/page-server';

export interface AssetsCacheConfig {
  /** The folder of the copies. */
  cacheLocation: string;
  /** Addresses that contain one of these are never kept. */
  exclude: string[];
  /** The digest of each file that the content server lists, by path. */
  fileMd5List: Record<string, string>;
  /** What stands before those paths in an address. */
  projectsRoot: string[];
}

const cacheable = ['.js', '.css', '.gif', '.png', '.jpg', '.jpeg', '.webp', '.mp4'];

/** Local copies of what pages load from the content server, each checked against the server's list of digests. */
export class AssetsCache {
  readonly disabled: boolean;
  private readonly config: AssetsCacheConfig;

  constructor(
    private readonly client: Pick<HttpClient, 'get'>,
    userData: string,
    config: Partial<AssetsCacheConfig> = {},
    env = process.env,
  ) {
    this.disabled = env['OB_CACHE_REMOTE_ASSETS'] !== '1';
    this.config = {
      cacheLocation: join(userData, 'cache', 'http-assets'),
      exclude: ['http://127.0.0.1', 'http://localhost', windowHost],
      fileMd5List: {},
      projectsRoot: [],
    };
    this.updateConfig(config);
  }

  /** Digests, exclusions and roots are added to those known. */
  updateConfig({ cacheLocation, exclude = [], fileMd5List, projectsRoot = [] }: Partial<AssetsCacheConfig>): void {
    const { config } = this;
    config.cacheLocation = cacheLocation ?? config.cacheLocation;
    config.fileMd5List = { ...config.fileMd5List, ...fileMd5List };
    config.exclude = [...new Set([...config.exclude, ...exclude])];
    config.projectsRoot = [...new Set([...config.projectsRoot, ...projectsRoot])];
  }

  isCanBeCached(url: unknown): boolean {
    if (this.disabled || typeof url !== 'string' || !url.startsWith('http')) return false;
    if (this.config.exclude.some((part) => url.includes(part))) return false;
    if (URL.canParse(url)) return cacheable.includes(extname(new URL(url).pathname));
    processLog.warn('[isCanBeCached]url parse failed', url);
    return false;
  }

  /** A file without a listed digest is valid. A bad file is removed. */
  isValidFile(address: string, file: string | Buffer): boolean {
    const expected = this.digestOf(address);
    if (!expected) return true;
    const digest = md5(file, typeof file === 'string');
    if (digest === expected) return true;
    processLog.warn('[AssetsCache]文件指纹不匹配：', digest, expected, address);
    if (typeof file === 'string') {
      processLog.warn('[AssetsCache]移除无效的缓存文件', file);
      rmSync(file, { force: true });
    }
    return false;
  }

  hasCacheResource(url: string, key = md5(url)): boolean {
    const path = this.pathOf(key);
    return existsSync(path) && this.isValidFile(url, path);
  }

  /** The local copy, fetched when there is none; false when it can't be had, "404" when it isn't the listed file. */
  async getCacheResourcePath(url: string): Promise<string | false> {
    if (!this.mayKeep(url)) return false;
    const key = md5(url);
    const path = this.pathOf(key);
    if (this.hasCacheResource(url, key)) {
      processLog.debug('[AssetsCache]使用缓存：', url, path);
      return path;
    }
    const content = await this.fetch(url);
    if (!content) return false;
    if (!this.isValidFile(url, content)) {
      processLog.warn('[AssetsCache]远程下载的文件指纹不匹配：', url);
      return '404';
    }
    processLog.info('[AssetsCache]缓存新文件：', url, path);
    writeWholeFile(path, content);
    return path;
  }

  /** For the pages; nothing while the cache is off. */
  get serve(): CachedFile | undefined {
    if (this.disabled) return undefined;
    return async (url) => {
      const path = this.isCanBeCached(url) && (await this.getCacheResourcePath(url));
      if (!path) return undefined;
      if (path === '404') return 'refused';
      return { body: readFileSync(path), type: typeOf(new URL(url).pathname) };
    };
  }

  async getFileBuffer(url: string): Promise<Buffer | false> {
    const path = await this.getCacheResourcePath(url);
    return path === false || path === '404' ? false : readFileSync(path);
  }

  private async fetch(url: string): Promise<Buffer | undefined> {
    try {
      const { response, body } = await this.client.get(url);
      if (isSuccess(response) && body.length > 0) return body;
      processLog.warn('[AssetsCache]下载文件失败', url, response.statusCode);
    } catch (error) {
      processLog.warn('[AssetsCache]下载文件失败', url, error);
    }
    return undefined;
  }

  /** A script that somebody slipped in on the way would run from here for ever: one needs a digest or a certificate. */
  private mayKeep(url: string): boolean {
    const { protocol, pathname } = new URL(url);
    return protocol === 'https:' || extname(pathname) !== '.js' || this.digestOf(url) !== undefined;
  }

  private digestOf(address: string): string | undefined {
    const { fileMd5List, projectsRoot } = this.config;
    const root = projectsRoot.find((prefix) => address.includes(prefix));
    if (root) return fileMd5List[address.slice(address.indexOf(root) + root.length).split('?')[0]!];
    return fileMd5List[address.startsWith('http') && URL.canParse(address) ? new URL(address).pathname : address];
  }

  private pathOf(key: string): string {
    return join(this.config.cacheLocation, key.slice(0, 3), key);
  }
}
