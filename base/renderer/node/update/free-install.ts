import { existsSync, readFileSync } from 'node:fs';
import { mkdir, readdir, rename } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { processLog } from '../../../core/common/process-log';
import { rmrfAsync, writeWholeFile } from '../../../core/node/files';

// A new container without an installer: its files take the place of the old ones, one by one, while the old program may
// still run. They are all there beside them before the first one moves, and a start that finds some still waiting moves
// them. What is new comes before what is replaced, so that each program finds its parts at any moment; the file with the
// version comes last.

const VERSION_FILE = 'VELTA_Update_Info.txt';
const PACKAGED = 'QX-Ombrel-VELTA-UAT';
/** Written once everything is unpacked. */
const READY = 'ready.json';

/** What was installed without an installer lies two folders below the one with its version. */
export function freeInstallRoot(resource: string): string {
  return dirname(dirname(resource));
}

/** Answers why it couldn't be done, or ''. Then the next start is of the new version. */
export async function freeInstallUtils(
  { packagePath, updateVersion }: { packagePath: string; updateVersion: string },
  root: string,
): Promise<string> {
  // that folder may be anybody's
  if (!existsSync(join(root, VERSION_FILE))) return '本机的终端不是免安装版，请手动安装';
  const temp = join(root, 'temp');
  try {
    const { unzip } = await import('../../../core/node/archive');
    await rmrfAsync(temp);
    await unzip(packagePath, temp);
    if (!existsSync(join(temp, PACKAGED))) throw new Error(`there is no ${PACKAGED} in it`);
    writeWholeFile(join(temp, READY), JSON.stringify({ updateVersion }));
  } catch (error) {
    processLog.error('[freeInstallUtils]', error);
    await rmrfAsync(temp).catch(() => {});
    return `解压安装包失败，err:${error}`;
  }
  try {
    await finishFreeInstall(root);
    return '';
  } catch (error) {
    processLog.error('[freeInstallUtils]', error);
    return `更新脚本和主程序文件失败，err:${error}。重新启动终端后会继续更新`;
  }
}

/** Moves what is still waiting. False when nothing was. */
export async function finishFreeInstall(root: string): Promise<boolean> {
  const temp = join(root, 'temp');
  const ready = join(temp, READY);
  if (!existsSync(join(root, VERSION_FILE)) || !existsSync(ready)) return false;
  const { updateVersion } = JSON.parse(readFileSync(ready, 'utf8')) as { updateVersion: string };
  const source = join(temp, PACKAGED);
  const entries = existsSync(source) ? await readdir(source, { recursive: true, withFileTypes: true }) : [];
  const names = entries
    .filter((entry) => !entry.isDirectory())
    .map((entry) => relative(source, join(entry.parentPath, entry.name)));
  const isThere = (name: string) => Number(existsSync(join(root, name)));
  for (const name of names.sort((a, b) => isThere(a) - isThere(b))) {
    if (name !== VERSION_FILE) await replace(join(source, name), join(root, name), join(temp, 'old', name));
  }
  writeWholeFile(join(root, VERSION_FILE), updateVersion);
  const updateInfoText = readFileSync(join(root, VERSION_FILE), 'utf8');
  processLog.info(
    `[freeInstallUtils] writeFile ${VERSION_FILE} success, updateVersion:${updateVersion} updateInfoText:${updateInfoText}`,
  );
  // what still runs of the old program can't be removed everywhere: the next update does it
  await rmrfAsync(ready);
  await rmrfAsync(temp).catch((error) => processLog.warn('[freeInstallUtils] left behind:', temp, error));
  return true;
}

async function replace(source: string, target: string, old: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  try {
    await rename(source, target);
  } catch (error) {
    // Windows replaces no program that runs, but lets it be moved away
    if (!['EPERM', 'EBUSY', 'EACCES'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    await mkdir(dirname(old), { recursive: true });
    await rename(target, old);
    await rename(source, target);
  }
}
