import type { LevelName } from './levels';

/** Pages, processes and worker threads post their entries here; the log thread writes them. */
export const LOG_CHANNEL = 'log';
/** The log thread answers here. */
export const LOG_SYNC_CHANNEL = 'log:sync';

/** What is posted on the log channel, in lists. */
export interface LogEntry {
  type: LevelName;
  time: number;
  msg: string[];
}

/** Asks the log thread whether it listens, and is its answer. */
export const READY = { type: 'READY' } as const;

export function isReady(message: unknown): boolean {
  return typeof message === 'object' && message !== null && (message as { type?: unknown }).type === READY.type;
}

/** The log thread died. Entries wait until the next one is ready. */
export const GONE = { type: 'GONE' } as const;
