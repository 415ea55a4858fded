/** The lower, the more severe. An entry is kept when its number is at most the logger's threshold. */
export const LogLevel = { error: 0, warn: 1, silent: 2, info: 3, log: 4, debug: 5 } as const;

export type LevelName = keyof typeof LogLevel;

export function isLevelName(name: unknown): name is LevelName {
  return typeof name === 'string' && Object.hasOwn(LogLevel, name);
}

/** A name that is none means "log": everything but debug entries. */
export function levelNumber(name: unknown): number {
  return LogLevel[isLevelName(name) ? name : 'log'];
}

/** What a row of the back end's log store is about. The values are the firm's, misspelt name included. */
export const DB = {
  UNKNOWN: '-1',
  HEDGE_ORDER_TRACE: '0',
  SYSTEM_ERROR_TRACE: '1',
  FO_ORDER_TRACE: '3',
  LEVEL2_TRADER_TRACE: '9',
  AUTO_EXEC_PROCESS: '4',
  CLIENT_UPDARE_ERROR: '5',
  MSG_FILL_UP: '6',
  RELOAD_MSG: '7',
  SYS_INFO: '100',
} as const;

export type TraceType = (typeof DB)[keyof typeof DB];
