import { describe, expect, it } from 'vitest';
import { logLine, textOf } from './line';

describe('a log line', () => {
  const time = Date.UTC(2023, 11, 24, 19, 44, 0, 123);

  it('shows China time, and the server time only when the clocks differ', () => {
    expect(logLine('info', time, 'text', time)).toBe('[lT:12-25T03:44:00.123Z] [info]: text\n');
    expect(logLine('warn', time, 'text', time + 1000, -500)).toBe(
      '[lT:12-25T03:44:00.123Z] [sT:12-25T03:44:00.623Z] [warn]: text\n',
    );
  });

  it('keeps the year when China is already in the next one', () => {
    const newYear = new Date(2023, 11, 31, 23, 59).getTime();
    const shown = new Date(newYear + 28_800_000).toISOString();
    expect(logLine('log', newYear, '', newYear)).toBe(`[lT:${shown.replace(/^2023-/, '')}] [log]: \n`);
  });

  it('takes the present for a time that is none', () => {
    expect(logLine('log', Number.NaN, 'x', time)).toBe(logLine('log', time, 'x', time));
  });

  it('writes what JSON would lose or refuse', () => {
    expect(textOf(new Error('no route'))).toContain('no route');
    expect(
      textOf({
        get broken() {
          throw new Error('gone');
        },
      }),
    ).toContain('gone');
    expect([null, undefined, 0, { a: 1, trdpwd: 'x' }].map(textOf)).toEqual(['', '', '0', '{"a":1,"trdpwd":"***"}']);
  });
});
