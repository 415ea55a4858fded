import { IPC_EVENTS } from '../../core/common/ipc-events';

interface Opening {
  OB: { ipc: { send(channel: string, path: unknown): void }; shell: { openPath(path: string): void } };
}
const bridge = () => (window as unknown as Opening).OB;

/** Each with the program that the user's system has for it. */
export function openFiles(paths: readonly string[]): void {
  for (const path of paths) bridge().shell.openPath(path);
}

export function openFolderOf(path: string | undefined): void {
  bridge().ipc.send(IPC_EVENTS.request.openFileFolder, path);
}
