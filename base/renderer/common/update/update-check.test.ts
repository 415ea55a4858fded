/*
 * Checks the choice between the two layers and what is told of the chosen one. Each row of the
 * table gives the firm's answer and the expected type, new version, old version, addresses and
 * digest, or undefined when nothing is due.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { processLog } from '../../../core/common/process-log';
import { checkIsNeedUpdate } from './update-check';

const running = { containerVersion: '1.0', contentVersion: '1.5', platform: 'linux', arch: 'x64' };
/**
 * The keys overlap on purpose: platform with processor wins over the processor, and that over the
 * platform, so this machine gets `a`.
 */
const urls = { 'linux-x64': 'a', x64: ['b', 'c'], linux: 'd' };
/**
 * The digest is in capitals and the size is text, to show that they come out as `ab` and 12.
 */
const content = { version: '1.6', urls: ['x', 'y'], md5: 'AB', size: '12', text: '修复', mustUpdate: true };

// `void` keeps the spy from being returned: Vitest would call a returned function as cleanup after
// each test.
beforeEach(() => void vi.spyOn(processLog, 'info').mockReturnValue());

// Any other version is due, even 0.9 against 1.0, and so is one without an address. With `free`
// the version is read from `container_zip`, so 3 is offered although `container` names the running
// 1.0.
it.each([
  ['the content alone', { container: { version: '1.0' }, content }, ['content', '1.6', '1.5', ['x', 'y'], 'ab']],
  ['the container first', { container: { version: '2', urls }, content }, ['app', '2', '1.0', ['a'], '']],
  ['an older one', { container: { version: '0.9', urls } }, ['app', '0.9', '1.0', ['a'], '']],
  [
    'a package for the same processor',
    { container: { version: '2', urls: { x64: ['b', 'c'], linux: 'd' }, md5: { x64: 'D1', linux: 'D2' } } },
    ['app', '2', '1.0', ['b', 'c'], 'd1'],
  ],
  [
    'files in place of an installer',
    { container_update_way: 'free', container: { version: '1.0' }, container_zip: { version: '3', urls: 'z' } },
    ['app', '3', '1.0', ['z'], ''],
  ],
  ['one without an address', { content: { version: '2', urls: [] } }, ['content', '2', '1.5', [], '']],
  ['what runs', { container: { version: '1.0' }, content: { version: '1.5' } }, undefined],
  ['layers without a version', { container: {}, content: { version: '' } }, undefined],
  ['nothing that can be read', 'nonsense', undefined],
])('offers %s', (_name, remote, expected) => {
  const [isDue, info] = checkIsNeedUpdate(remote, running);
  expect(isDue).toBe(expected !== undefined);
  // Without an update there is only `version_text`; the return also narrows the type for the
  // fields below.
  if (!isDue) return;
  expect([info.type, info.version, info.oldVersion, info.updateUrl, info.md5]).toEqual(expected);
});

it('knows whether anybody may go on without it', () => {
  expect(checkIsNeedUpdate({ content }, running)[1]).toMatchObject({ forceUpdate: true, size: 12, text: '修复' });
  const optional = { ...content, mustUpdate: false };
  expect(checkIsNeedUpdate({ content: optional }, running)[1]).toMatchObject({ forceUpdate: false });
});
