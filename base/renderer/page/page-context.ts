import type { ConfigMirror } from '../../../shared/common/mirror';
import type { Ipc } from '../../../shell/common/types';
import type { PageWorker } from '../../../shell/page/page';

/** What a page uses of the terminal around it. Tests and previews hand in another one. */
export interface PageContext {
  readonly ipc: Ipc;
  readonly config: Pick<
    ConfigMirror,
    'get' | 'set' | 'delete' | 'loadPrivate' | 'getPrivate' | 'setPrivate' | 'onChange'
  >;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly runEnvId: string;
  readonly shell: { openExternal(url: string): void };
  startWorker(name: string, data?: unknown): PageWorker;
  onQuit?(save: () => void | Promise<void>): void;
}

/** The running page's own, which the bridge script has left there. */
export function pageContext(): PageContext {
  return (window as unknown as { OB: PageContext }).OB;
}
