// The package `@ob/common`, as plugins import it, without the environment that each room adds. What it exports is an
// interface: nothing may be taken away.

export {
  AutoOpenBarrier,
  Barrier,
  canceled,
  concurrency,
  Delayer,
  Limiter,
  MicrotaskDelay,
  raceTimeout,
  retry,
  retryWithTimeout,
  Sequencer,
  SequencerByKey,
  sleep,
  ThrottledDelayer,
  Throttler,
} from './async';
export {
  arriveTimerFormat,
  dateFormat,
  formatIntToTime,
  getCostTime,
  getDateTimeByTimeZone,
  toLocalISOString,
  toLocalTime,
  yyyyMMddFormat,
} from './date';
export { safeJSONParse, safeStringify } from './json';
export { assign, assignExceptNil, deepClone, getObjectKeysUnsafe, mixin, simpleAssign } from './objects';
export { isSingleInstance, noop, singletonify } from './singleton';
export { getUrlParams, searchParamsToString, toFileUri, toObUrl, urlFormat } from './urls';
