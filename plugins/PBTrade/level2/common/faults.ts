import type { Level2Status } from '@ob/trade';

// Why what a source told is old. Nobody has to do anything about these: the book that is old says so, and the worker goes
// on trying. What else comes as an `errno` is the source's own refusal.

const told = {
  offline: [-1001, '行情中断，正在重新连接'],
  incomplete: [-1002, '行情不完整，正在重新获取'],
  silent: [-1003, '行情没有响应，正在重新获取'],
  late: [-1004, '行情延迟'],
  loggedOut: [-1005, '未登录'],
  auction: [-1006, '集合竞价期间没有盘口'],
} as const;
export type Fault = keyof typeof told;

export const GOOD: Level2Status = { errno: 0, errmsg: '' };

export function statusOf(fault: Fault | undefined): Level2Status {
  if (!fault) return GOOD;
  const [errno, errmsg] = told[fault];
  return { errno, errmsg };
}

const passing: ReadonlySet<number> = new Set(Object.values(told).map(([errno]) => errno));

export function isPassing(errno: number): boolean {
  return passing.has(errno);
}

/** A change that comes so much later than the exchange made it is old news. */
export const LATE = 3000;
