import { safeStringify } from '../json';
import type { LevelName } from './levels';
import { mayHoldSecret, redact, redactText } from './redact';

/** Log files show China's time, whatever the machine's time zone. */
const chinaTime = 28_800_000;

/**
 * One line of a log file: "[lT:12-25T03:44:00.123Z] [info]: text". With a difference to the server's time it also
 * tells when, by the server's clock, the line was written.
 */
export function logLine(level: LevelName, time: number, text: string, now: number, serverTimeDiff = 0): string {
  const at = isDate(time + chinaTime) ? time : now;
  const year = `${new Date(at).getFullYear()}-`;
  const server = serverTimeDiff ? ` [sT:${stamp(now + serverTimeDiff, year)}]` : '';
  return `[lT:${stamp(at, year)}]${server} [${level}]: ${text}\n`;
}

function stamp(time: number, year: string): string {
  const text = new Date(time + chinaTime).toISOString();
  return text.startsWith(year) ? text.slice(year.length) : text;
}

function isDate(time: number): boolean {
  return !Number.isNaN(new Date(time).getTime());
}

/** What a logged value looks like in a line. Never throws, and never shows a secret. */
export function textOf(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (value instanceof Error) return redactText(value.stack ?? `${value.name}: ${value.message}`);
  if (typeof value !== 'object') return redactText(String(value));
  try {
    const text = safeStringify(value) ?? '';
    return mayHoldSecret(text) ? safeStringify(redact(value)) : text;
  } catch (error) {
    return `[unreadable value: ${error}]`;
  }
}
