import { type FileResult, failuresOf, type UploadStatus } from './strategy-files';

// How an upload is told to its user.

/** While files are on their way. */
export function progressText({ files, finish, exec, isStopped }: UploadStatus): string {
  if (isStopped) return '正在终止上传...';
  if (!files.length) return '准备上传中...';
  if (files.length < 2) return `已上传${exec}%`;
  return `正在上传第${finish.length + 1}个文件 （共${files.length}个文件） 当前文件已上传${exec}%`;
}

export interface UploadTold {
  readonly message: string;
  /** Files that aren't there, where there was more than one. */
  readonly failures: readonly FileResult[];
}

/** When it is over. */
export function resultText(status: UploadStatus, isEdit = false): UploadTold {
  const { files, timeout } = status;
  const failures = failuresOf(status);
  const isMany = files.length > 1;
  if (!failures.length) return { message: isMany ? '全部文件上传成功' : '文件上传成功', failures };
  const [first] = failures;
  if (isEdit) {
    const reason = first!.errmsg.replace('上传失败，错误信息：', ' ').replace('上传失败,', '');
    return { message: `配置文件上传失败,原因:${timeout ? '网络超时' : reason}。请重新上传全部文件`, failures: [] };
  }
  if (!isMany) return { message: `文件上传失败,原因：${first!.errmsg}`, failures: [] };
  return { message: `上传成功${files.length - failures.length}个文件, 失败 ${failures.length} 个文件`, failures };
}
