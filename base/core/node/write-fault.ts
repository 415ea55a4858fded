/** Why a file that the user wanted isn't there, in words that tell him what he can do. */
export function writeFault(error: unknown): string {
  const { code, message } = Object(error) as { code?: string; message?: string };
  switch (code) {
    case 'ENOSPC':
    case 'EDQUOT':
      return '磁盘空间不足，请清理磁盘或选择其他目录';
    case 'EBUSY':
    case 'EPERM':
    case 'EACCES':
      return '文件正被其他程序打开，或没有写入该目录的权限';
    case 'EROFS':
      return '该目录只读，请选择其他目录';
    case 'ENOENT':
    case 'ENOTDIR':
    case 'EEXIST':
      return '导出目录不存在，且无法创建，请选择其他目录';
    case 'EISDIR':
      return '已有同名的文件夹';
    case 'ENAMETOOLONG':
      return '文件路径过长，请选择其他目录';
    default:
      return `文件写入失败：${message ?? String(error)}`;
  }
}
