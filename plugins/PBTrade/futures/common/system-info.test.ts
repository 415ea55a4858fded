import { expect, test } from 'vitest';
import { SystemInfo } from './system-info';

test('a machine without the add-on tells nothing, and is asked again', () => {
  const told: string[] = [];
  const loads: (() => unknown)[] = [
    () => {
      throw new Error('未找到该模块');
    },
    () => ({}),
    () => ({ InitLog: (path: string) => told.push(path), GetSystemInfo: () => '{"origin_len":5}' }),
  ];
  const info = new SystemInfo({ load: () => loads.shift()!(), logPath: 'addon.log', push: (text) => told.push(text) });
  for (let at = 0; at < 4; at++) info.getSystemInfo();
  expect(told).toEqual(['addon.log', '{"origin_len":5}', '{"origin_len":5}']);
});
