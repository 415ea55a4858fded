// Long work of the back office: what the lines mean that it tells on its way, and how it stands.

/** The code of a line. */
export const PERCENT_CODE = {
  PERCENT_TITLE: 1000,
  PERCENT_DETAIL: 1001,
  PERCENT_TITLE_WARNING: 2001,
  PERCENT_DETAIL_WARNING: 2002,
  PERCENT_TITLE_ERROR: 3001,
  PERCENT_DETAIL_ERROR: 3002,
} as const;

/** A line of these levels is an error whatever its code. */
export const ERROR_LEVELS: readonly number[] = [120, 220];

/** Whether it is done: 70012 and 70017. */
export const FINISH_FLAG = { open: '0', done: '1', failed: '2' } as const;

/** What is being done about it: 70030. */
export const WORK_STATE = { waiting: '0', running: '1', done: '2', failed: '3' } as const;

/** Of the firm: it takes no more orders, and its day is settled. */
export const SYSTEM_STATE = { closing: '2', closed: '9' } as const;

/** What a day-end step is done with in the terminal. */
export const STEP_SCREEN = { backup: 'dataBackup', subSteps: 'handlerForSubStep', archive: 'DataFiling' } as const;

/** A step of this delivery type begins the next trading day. */
export const SYSTEM_INIT = '3';

/** What is backed up. */
export const TRADE_DATABASE = 2;
