/*
 * Builds update packages on request and publishes them for download. A fault of kind `update`
 * carries words in its text, such as "shell", "free", "dead", "damaged" or "forced", that choose
 * what `make` packs and how it is announced. The package is put together in a temporary folder,
 * read into memory and handed to the content server; its `Offer` then stays in a map under the
 * same text. `describe` answers with that offer when the faults name it, and otherwise with the
 * versions it was given.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, sep } from 'node:path';
import { zipFiles } from '../../base/core/node/archive';
import { md5 } from '../../base/core/node/digest';
import { env, getPaths } from '../../base/core/node/env';
import { UPDATE_FILES } from '../../base/renderer/common/update/package-files';
import type { Faults } from '../common/faults';
import type { ContentServer } from './content-server';

// Versions of the terminal that the firm can offer. Unless it is told to, it has none but the running one, or every
// login would begin with an update.

/** Above what was ever built here. */
const NEW = { content: '90.1.0', deadContent: '90.2.0', container: '91.0.0' };

interface Offer {
  version: string;
  /**
   * A list for content, an object by processor architecture for the shell.
   */
  urls: unknown;
  size: number;
  md5: string;
  text: string;
  mustUpdate: boolean;
}

export class Updates {
  /** Once they can be fetched. */
  private readonly offers = new Map<string, Promise<Offer> | Offer>();

  constructor(
    private readonly content: ContentServer,
    private readonly faults: Faults,
  ) {
    faults.onAdd(({ kind, text = '' }) => {
      if (kind !== 'update' || this.offers.has(text)) return;
      const making = this.make(text);
      // Stored while still a promise, so that the same text isn't built twice and `ready` has
      // something to wait for. The finished offer replaces it, since `describe` can't wait.
      this.offers.set(text, making);
      void making.then((offer) => this.offers.set(text, offer));
    });
  }

  /** Resolves when whoever logs in is offered what was asked for. */
  async ready(): Promise<void> {
    // The replacement above was attached to each promise first, so it has run by the time this
    // resolves.
    await Promise.all(this.offers.values());
  }

  /** `ob_version_info` for a terminal of these versions. */
  describe(containerVersion: string, contentVersion: string): object {
    const none = { urls: [], text: '', size: 0, md5: '', mustUpdate: false };
    const told = {
      container_update_way: '',
      container: { version: containerVersion, ...none } as object,
      container_zip: { version: containerVersion, ...none } as object,
      content: { version: contentVersion, ...none } as object,
      version_text: '',
    };
    const kind = this.faults.offered();
    // An empty text is a kind of its own, the plain content update, hence the comparison with
    // undefined.
    const offer = kind === undefined ? undefined : this.offers.get(kind);
    // An offer still being made counts as none.
    if (!offer || offer instanceof Promise) return told;
    if (!kind?.includes('shell')) return { ...told, content: offer };
    return kind.includes('free')
      ? { ...told, container_update_way: 'free', container_zip: offer }
      : { ...told, container: offer };
  }

  private async make(kind: string): Promise<Offer> {
    const isShell = kind.includes('shell');
    const isDead = kind.includes('dead');
    // The shell takes precedence: "shell dead" gets 91.0.0, "dead" 90.2.0, and no word at all
    // 90.1.0.
    const version = isShell ? NEW.container : isDead ? NEW.deadContent : NEW.content;
    const folder = await mkdtemp(join(tmpdir(), 'update-'));
    try {
      const made = join(folder, 'made.zip');
      if (isShell && kind.includes('free')) await packShell(folder, made, version);
      else if (isShell) await writeFile(made, `仿真安装包 ${version}`);
      else await packContent(folder, made, version, isDead);
      // Held in memory because the folder is gone once this method ends.
      const body = readFileSync(made);
      const path = `/updates/${encodeURIComponent(kind || 'content')}/Ombrel-${version}.${isShell ? 'run' : 'zip'}`;
      this.content.publish(path, { type: 'application/octet-stream', body });
      const url = this.content.origin + path;
      // For "damaged" the digest is that of another text, so it doesn't match the body, while the
      // size stays true.
      return {
        version,
        urls: isShell ? { x64: url, arm64: url } : [url],
        size: body.length,
        md5: kind.includes('damaged') ? md5('something else') : md5(body),
        text: '修复若干问题，提升运行稳定性（仿真）',
        mustUpdate: kind.includes('forced'),
      };
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }
}

/** The same program under another version, for one that was put into "Ombrel/resources" without an installer. */
async function packShell(folder: string, archive: string, version: string): Promise<void> {
  const { resource } = getPaths();
  const [named, script] = [join(folder, 'package.json'), join(folder, 'update.sh')];
  // `version` comes after the spread and so replaces the one in the running package.
  await writeFile(
    named,
    JSON.stringify({ ...JSON.parse(readFileSync(join(resource, 'package.json'), 'utf8')), version }),
  );
  await writeFile(script, '#!/bin/sh\necho "$(date) updated" >> update.log\n', { mode: 0o755 });
  const root = 'QX-Ombrel-VELTA-UAT';
  await zipFiles(
    [
      { path: named, name: `${root}/Ombrel/resources/package.json` },
      { path: script, name: `${root}/update.sh` },
    ],
    archive,
  );
}

/** The same scripts and pages as those that run, under another version. */
async function packContent(folder: string, archive: string, contentVersion: string, isDead: boolean): Promise<void> {
  const inner = join(folder, UPDATE_FILES.content);
  if (isDead) {
    await writeFile(join(folder, 'dead.js'), "throw new Error('this version never starts');");
    // The archive holds just this script, which throws as soon as it is loaded.
    await zipFiles([{ path: join(folder, 'dead.js'), name: 'node/terminal.js' }], inner);
  } else {
    const { appPath } = getPaths();
    // Judged by the bare file name: "main.js.map" stays out, while "begun.js" goes in because only
    // the exact name "begun" is skipped.
    const files = readdirSync(appPath, { recursive: true, withFileTypes: true }).filter(
      (entry) => entry.isFile() && !/\.map$|^\.built$|^begun$|^in-use-/.test(entry.name),
    );
    const paths = files.map((entry) => join(entry.parentPath, entry.name));
    // With an `appPath` of "/app", "/app/node/a.js" becomes "node/a.js": the 1 covers the
    // separator, and names in a zip take forward slashes on every platform.
    const nameOf = (path: string) => path.slice(appPath.length + 1).replaceAll(sep, '/');
    await zipFiles(
      paths.map((path) => ({ path, name: nameOf(path), compress: false })),
      inner,
    );
  }
  const record = join(folder, UPDATE_FILES.record);
  const containerVersion = env['PACKAGE_CONTAINER_VERSION'] ?? '';
  // Needs the finished inner archive, whose digest it records.
  await writeFile(record, JSON.stringify({ contentVersion, containerVersion, md5: md5(inner, true) }));
  await zipFiles(
    [
      { path: inner, name: UPDATE_FILES.content, compress: false },
      { path: record, name: UPDATE_FILES.record },
    ],
    archive,
  );
}
