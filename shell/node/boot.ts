import type { ContentsId } from '../common/types';

/** What the main process tells a child process or worker thread at its start. */
export interface NodeBoot {
  id: ContentsId;
  /** The registry name of a process, the program's name of a worker. */
  name: string;
  /** Where the terminal's pages come from: sockets from pages of any other origin are refused. */
  origin: string;
  /** What its maker gave it. */
  data?: unknown;
}
