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

/** In a page, the script that installs the logger and the page's own scripts each have a copy of this module. */
const place = Symbol.for('process-log');
const everywhere = globalThis as { [place]?: Log };

/** The first logger of a process stays: a later one changes nothing and gets false. */
export function installProcessLog(log: Log): boolean {
  if (everywhere[place]) return false;
  everywhere[place] = log;
  return true;
}

export const processLog: Log = {
  error: (...args) => (everywhere[place] ?? console).error(...args),
  warn: (...args) => (everywhere[place] ?? console).warn(...args),
  silent: (...args) => everywhere[place]?.silent(...args),
  info: (...args) => (everywhere[place] ?? console).info(...args),
  log: (...args) => (everywhere[place] ?? console).log(...args),
  debug: (...args) => everywhere[place]?.debug(...args),
};
