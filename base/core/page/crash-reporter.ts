import type { Ipc } from '../../../shell/common/types';
import { CRASH_EVENTS } from '../common/ipc-events';
import { processLog } from '../common/process-log';

// What went wrong in a page. The main process keeps the notes, and sends the reports if the build says where to.

/** An error that was caught: nobody else tells of it. */
export function captureException(error: unknown, context: object = {}): void {
  processLog.error('[captureException]', error, context);
  reportException(error, context);
}

/** For whoever has logged it. */
export function reportException(error: unknown, context: object = {}): void {
  const { name = 'Error', message = String(error), stack } = error instanceof Error ? error : {};
  send(CRASH_EVENTS.exception, { name, message, stack }, context);
}

/** Reports of one tag are counted together. */
export function captureMessage(message: unknown, tag = ''): void {
  const text = typeof message === 'string' ? message : JSON.stringify(message);
  processLog.info(tag, text);
  send(CRASH_EVENTS.message, text, tag);
}

export const CrashReporter = {
  /** Also noted on this machine, and in the firm's log store from the next login on. */
  writeToFile(message: string, tag = ''): void {
    processLog.info(tag, message);
    send(CRASH_EVENTS.note, message, tag);
  },
};

/** Pages of a test have no terminal around them. */
function send(channel: string, ...args: unknown[]): void {
  const { OB } = globalThis as { OB?: { ipc: Pick<Ipc, 'send'> } };
  OB?.ipc.send(channel, ...args);
}
