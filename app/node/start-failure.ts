import { mkdtempSync, rmSync, statfsSync } from 'node:fs';
import { join } from 'node:path';
import { processLog } from '../../base/core/common/process-log';
import type { AppPaths } from '../../base/core/node/env';
import { hasDisplay, openAlone } from '../../shell/node/chromium';
import { prepareProfile } from '../../shell/node/profile';

// The terminal could not start. Nothing of it may be needed to say so: the disk may be full, and no page server runs.

export interface FailureText {
  message: string;
  detail: string;
}

export function failureText(error: unknown, userData: string): FailureText {
  const { code, message } = Object(error) as { code?: string; message?: string };
  const where = `用户数据文件夹：${userData}`;
  switch (code) {
    case 'ENOSPC':
    case 'EDQUOT':
    case 'SQLITE_FULL':
      return { message: '磁盘空间不足，终端无法启动', detail: `${where}\n请清理磁盘空间后重新打开终端。` };
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
    case 'ENOENT':
    case 'ENOTDIR':
    case 'EEXIST':
    case 'SQLITE_CANTOPEN':
    case 'SQLITE_READONLY':
      return {
        message: '用户数据文件夹无法写入，终端无法启动',
        detail: `${where}\n请检查该文件夹的权限，或联系管理员。`,
      };
    default:
      return { message: '终端无法启动', detail: String(message ?? error) };
  }
}

/** On the console, and in a box where there is a screen. Resolves when the box was closed. */
export async function tellFailedStart(error: unknown, { userData, temp }: AppPaths): Promise<void> {
  processLog.error('[main] not started', error);
  const text = failureText(error, userData);
  console.error(`${text.message}\n${text.detail}`);
  if (process.env['NOVRA_HEADLESS'] === '1' || !hasDisplay()) return;
  let profile = '';
  try {
    profile = mkdtempSync(join([temp, memory].find(hasRoom) ?? temp, 'ombrel-'));
    const page = `data:text/html;charset=utf-8,${encodeURIComponent(boxPage(text))}`;
    const size = { width: 480, height: 260 };
    prepareProfile(profile, page, size);
    await openAlone(profile, page, size);
  } catch (failure) {
    console.error(String(failure));
  } finally {
    if (profile) rmSync(profile, { recursive: true, force: true, maxRetries: 3 });
  }
}

/** Linux keeps what is here in memory, so it has room when the disk has none. */
const memory = '/dev/shm';
/** What the browser needs to open without complaints of its own. */
const browserRoom = 20_000_000;

function hasRoom(folder: string): boolean {
  try {
    const { bavail, bsize } = statfsSync(folder);
    return bavail * bsize > browserRoom;
  } catch {
    return false;
  }
}

function boxPage({ message, detail }: FailureText): string {
  const text = (given: string) => given.replace(/[&<]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  return `<!doctype html><html lang="zh-CN" translate="no"><meta charset="utf-8"><title>Ombrel</title><style>
    body { margin: 0; height: 100vh; display: flex; flex-direction: column; background: #1a1c24; color: #a3abbd;
      font: 12px/1.6 "Microsoft YaHei", "PingFang SC", "Noto Sans CJK SC", sans-serif; }
    main { flex: 1; display: flex; gap: 14px; padding: 22px 18px 6px; overflow: auto; }
    i { flex: none; width: 26px; height: 26px; border: 1px solid; border-radius: 50%; color: #f55b5b;
      font: 600 17px/24px sans-serif; text-align: center; }
    h1 { margin: 0 0 8px; font: inherit; font-size: 14px; color: #f3f5f9; }
    p { margin: 0; white-space: pre-wrap; overflow-wrap: anywhere; }
    footer { padding: 12px 14px; text-align: right; }
    button { min-width: 72px; height: 28px; border: 0; border-radius: 3px; background: #2f6fd6; color: #fff; font: inherit; }
  </style><main role="alert"><i>×</i><div><h1>${text(message)}</h1><p>${text(detail)}</p></div></main>
  <footer><button autofocus onclick="window.close()">关闭</button></footer>
  <script>onkeydown = ({ key }) => { if (key === 'Escape') close(); };</script></html>`;
}
