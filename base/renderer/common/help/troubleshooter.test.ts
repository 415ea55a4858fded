/*
 * Runs the Troubleshooter and the SecuritiesRepair against hosts made of plain functions, with a
 * manual clock for the waiting. What the troubleshooter finds is checked in two ways: on its own
 * fields, and in the JSON texts it logs, which a spy on processLog passes to `told`. The repair is
 * checked by its tips and by whether it came to rewrite the table.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import { unreachable } from '../login/login-services';
import { SecuritiesRepair } from './securities-repair';
import { Troubleshooter, type TroubleshooterHost } from './troubleshooter';

const plugin = { currentTestPlugin: 'abc', cacheVersion: '1', currentAsarMd5: 'aa', systemPermission: true };
/**
 * version_config is JSON within JSON, and its asarMd5 is in capitals: "AA" equals the plugin's
 * 'aa' only because testPlugin lowers it first.
 */
const info = { data: { plugin: { version: '2', urls: ['http://a/p.zip'], version_config: '{"asarMd5":"AA"}' } } };
const site = (name: string) => ({ name, url: name });

const told = vi.fn();
beforeEach(() => {
  // `logged` takes the first call that fits, so one left over from an earlier test would answer
  // for a later one.
  told.mockClear();
  vi.spyOn(processLog, 'info').mockImplementation((...args) => void told(...args));
  vi.spyOn(processLog, 'error').mockReturnValue();
});
/**
 * The second argument of the log call is the JSON text. When no call has the title, JSON.parse
 * gets undefined and throws, which fails the test.
 */
const logged = (title: string) => JSON.parse(told.mock.calls.find(([one]) => String(one).includes(title))?.[1]);

/**
 * A host on which all goes well but for 'file' and 'gone'. `more` is spread last, so a test
 * replaces just the answers it is about.
 */
function open(more: Partial<TroubleshooterHost> = {}) {
  const clock = new ManualClock();
  const shooter = new Troubleshooter({
    ...{ clock, wasMultiOpen: false, webPages: [site('web')], contentFiles: [site('file')] },
    tradeSites: [site('fast'), site('gone')],
    checkPlugins: async () => plugin,
    pluginInfo: async () => JSON.stringify(info),
    probe: async (url) => (url === 'file' ? 404 : 200),
    // A site counts as reached when its speed is below `unreachable`, so 'gone' gets errcode -1
    // and 'fast', with 5, gets 0.
    measureSite: async (url) => (url === 'gone' ? unreachable : 5),
    lockStatus: async () => 'EXCLUSIVE',
    countSecurities: async () => 7,
    askView: () => undefined,
    isMultiOpen: async () => false,
    ...more,
  });
  return { clock, shooter };
}

it('writes down what support staff need to know', async () => {
  const { shooter } = open();
  await shooter.run();
  const found = logged('排障工具-插件');
  // Compared as entries, since toEqual on objects would let the order of the keys in the log pass
  // unnoticed.
  expect(Object.entries(found)).toEqual([
    ...[
      ['currentTestPlugin', 'abc'],
      ['currentAsarMd5', 'aa'],
      ['currentVersion', '2'],
      ['cacheVersion', '1'],
    ],
    ...[
      ['cdnConnectivity', true],
      ['systemPermission', true],
      ['OB_IS_MUTIOPEN', '0'],
      ['isMultiOpen', false],
    ],
    ...[
      ['isAsarMd5Same', true],
      ['sdbCurrentLock', 'EXCLUSIVE'],
      ['sdbDataVolume', 7],
      ['ipcConnect', ''],
    ],
  ]);
  expect(logged('排障工具-web iframe')).toEqual([
    ...[
      { url: 'web', errcode: 0 },
      { url: 'file', errcode: -1 },
    ],
    ...[
      { url: 'fast', errcode: 0 },
      { url: 'gone', errcode: -1 },
    ],
  ]);
});

it('waits a second for what may never answer, and goes on after a check that fails', async () => {
  const never = () => new Promise<never>(() => {});
  const { shooter, clock } = open({ countSecurities: never, askView: never });
  const running = shooter.run();
  // The limit is 1000 ms: at 999 both checks are still waited for, and one more gives them -1 and
  // false.
  await clock.advanceAsync(999);
  expect(shooter.isRunning).toBe(true);
  await clock.advanceAsync(1);
  await running;
  expect(shooter).toMatchObject({ isRunning: false, sdbDataVolume: -1, ipcConnect: false });
  // checkPlugins fails before anything with a time limit is started, so this clock needn't move.
  // The sites are tested beside it and still have their results.
  const broken = open({ checkPlugins: () => Promise.reject(new Error('gone')) }).shooter;
  await broken.run();
  expect(broken).toMatchObject({ isRunning: false, fault: 'gone', testSpeedResult: [{ errcode: 0 }, { errcode: -1 }] });
});

// In each row: the markets that reload names as failed, what rewrite answers, the tips, and the
// steps taken. A failed market must leave the steps empty, as the table may not be touched then.
it.each([
  ['all are there', [], true, '证券信息修复完成', ['rewrite']],
  ['a market failed', ['2'], true, '部分市场的证券信息未能取得，本地证券信息表未改动，请稍后重试', []],
  ['another terminal writes', [], false, '其他Ombrel客户端正在写入证券信息，请稍后重试', ['rewrite']],
])('builds the securities anew when %s', async (_name, failed, isWritten, tips, steps) => {
  const done: string[] = [];
  const repair = new SecuritiesRepair({
    ...{ clock: new ManualClock(), reload: async () => failed, report() {} },
    base: {
      isNeeded: () => true,
      async rewrite() {
        done.push('rewrite');
        return isWritten;
      },
    },
  });
  const running = repair.restoreStkInfo();
  // Set before the first await, so a second call at this point would return at once.
  expect(repair.isRestoring).toBe(true);
  await running;
  expect([repair.isRestoring, repair.infoRestoreTips, done]).toEqual([false, tips, steps]);
});
