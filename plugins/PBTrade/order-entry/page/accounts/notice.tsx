import { confirm } from '@ob/ui';

/** Says it, and resolves when it was read. */
export async function showNotice(...lines: string[]): Promise<void> {
  const message = lines.map((line) => <span key={line}>{line}</span>);
  await confirm({ message: <span className="notice-lines">{message}</span>, confirmText: '确定', cancelText: '' });
}
