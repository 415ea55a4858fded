/*
 * Checks that settings left by an earlier version are still read, and that the user's new choices
 * win over them. Two maps stand for the two stores, and the steps build on each other, so their
 * order counts.
 */
import { expect, it, vi } from 'vitest';
import { conditionImportFileCode, conditionScanConfig, saveScanConfig, scanConfig } from './file-settings';

/**
 * Vitest lifts vi.mock above the imports, so the maps its factory uses have to be hoisted too.
 */
const { own, earlier } = vi.hoisted(() => ({
  own: new Map<string, unknown>(),
  earlier: new Map<string, unknown>(),
}));
vi.mock('@ob/renderer', () => ({
  User: { PB_USERINFO: { uid: 7 } },
  CacheStore: { sysParamValue: () => undefined },
  host: {
    configs: {
      getInstance: (type: string) => ({
        get: (key: string) => own.get(`${type}:${key}`),
        set: (key: string, value: unknown) => own.set(`${type}:${key}`, value),
      }),
    },
    privateStorage: { getItem: (key: string) => earlier.get(key) },
  },
}));

it('goes on with the folders that an earlier version watched, until the user chooses others', () => {
  const kept = { filePath: '/orders', handle: 'start', scanInterval: '500' };
  earlier.set('Settings:PBTrade:FoScanConfig:fileTrade_fileOrder', kept);
  earlier.set('Settings:PBTrade:ConditionScanConfig:conditionImport_fileOrder', { importFilePath: '/tasks' });
  earlier.set('Settings:PBTrade:code:sendFileCode2WK_conditionImport', 'utf8');
  // The earlier record says 'start', yet it must read as 'cease' until the user starts the scan
  // himself.
  expect(scanConfig()).toMatchObject({ ...kept, handle: 'cease' });
  expect(conditionScanConfig()).toMatchObject({ importFilePath: '/tasks', handle: 'cease', fileCode: 'utf8' });
  // The mocked set replaces the whole value, so the new record has no scanInterval. The '500'
  // expected next can only come from the earlier record, while path and 'start' come from the new
  // one.
  saveScanConfig({ filePath: '/others', handle: 'start' });
  expect(scanConfig()).toMatchObject({ ...kept, filePath: '/others' });
  conditionImportFileCode.change('gb2312');
  // The earlier 'utf8' is still there; the user's own value has to be found first.
  expect(conditionImportFileCode.init()).toBe('gb2312');
});
