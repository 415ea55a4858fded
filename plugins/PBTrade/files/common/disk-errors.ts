import { isRecord } from '@ob/trade';

/** What a user can do about a file that can't be written or read. */
export function diskFaultOf(error: unknown): string {
  const { code, message } =
    isRecord(error) || error instanceof Error ? (error as { code?: string; message?: string }) : {};
  return reasons[code ?? ''] ?? `${message ?? error}`;
}

const inUse = '文件被其他程序占用';
const reasons: Readonly<Record<string, string>> = {
  ...{ ENOSPC: '磁盘空间不足', EDQUOT: '磁盘空间配额不足', EROFS: '磁盘为只读' },
  ...{ EBUSY: inUse, ETXTBSY: inUse, EPERM: `${inUse}或没有权限`, EACCES: `${inUse}或没有权限` },
  ...{ ENOENT: '文件或目录不存在', ENOTDIR: '目录不存在', EMFILE: '打开的文件过多', EIO: '磁盘读写出错' },
  ...{ ENAMETOOLONG: '文件名过长' },
};
