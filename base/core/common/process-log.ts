// Where helpers that belong to no service report. A program hands in its logger as soon as it has one; what is said
// earlier goes to the console, so that nothing is lost.

export interface Log {
  error(...args: unknown[]): void;
  warn(...args: unknown[]): void;
  /** Written to the file, never shown on a console. */
  silent(...args: unknown[]): void;
  info(...args: unknown[]): void;
  log(...args: unknown[]): void;
  debug(...args: unknown[]): void;
}

declare const console: Omit<Log, 'silent'>;

let target: Log | undefined;

/** The first logger of a process stays: a later one changes nothing and gets false. */
export function installProcessLog(log: Log): boolean {
  if (target) return false;
  target = log;
  return true;
}

export const processLog: Log = {
  error: (...args) => (target ?? console).error(...args),
  warn: (...args) => (target ?? console).warn(...args),
  silent: (...args) => target?.silent(...args),
  info: (...args) => (target ?? console).info(...args),
  log: (...args) => (target ?? console).log(...args),
  debug: (...args) => target?.debug(...args),
};
