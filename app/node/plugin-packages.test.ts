import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { zip } from '../../base/core/node/archive';
import { md5 } from '../../base/core/node/digest';
import { packFiles, readAsset } from '../../base/core/node/packed-folder';
import { pluginFile } from './app-urls';
import { PluginPackages } from './plugin-packages';
import { SuppliedPlugins } from './supplied-plugins';

vi.mock('../../base/core/common/process-log', () => ({ processLog: { info() {}, warn() {}, error() {}, debug() {} } }));

let folder: string;
let packages: PluginPackages;
let downloads: string[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'packages-'));
  downloads = [];
  const http = {
    async download(url: string, path: string, digest: string) {
      downloads.push(url);
      const source = join(folder, url.split('/').at(-1)!);
      if (md5(source, true) !== digest) throw new Error('digest');
      mkdirSync(dirname(path), { recursive: true });
      copyFileSync(source, path);
    },
  };
  packages = new PluginPackages({ userData: folder, http: http as never });
});
afterEach(() => rmSync(folder, { recursive: true }));

/** What the firm says of a version, and the package that it has for it. */
async function publish(version: string, content: Record<string, string | Buffer>) {
  const source = join(folder, version);
  for (const [name, text] of Object.entries(content)) {
    mkdirSync(dirname(join(source, name)), { recursive: true });
    writeFileSync(join(source, name), text);
  }
  await zip(source);
  const files = Object.fromEntries(Object.entries(content).map(([name, text]) => [name, md5(text)]));
  const urls = ['https://gone.example/none.zip', `https://content.example/${version}.zip`];
  return { plug_id: 'Quotes', plugin: { version, urls, md5: md5(`${source}.zip`, true), version_config: { files } } };
}
const page = () => readFileSync(join(folder, 'ob-plugins', 'Quotes', 'index.html'), 'utf8');

test('a package is unpacked once, again when a file was changed, and replaced by a new version', async () => {
  const first = await publish('1', { 'index.html': 'one', 'js/main.js': 'run()' });
  expect([await packages.prepare(first), page(), downloads.length]).toEqual(['', 'one', 2]);
  expect([await packages.prepare(first), downloads.length]).toEqual(['', 2]);
  for (const name of ['js/main.js', 'js/own.js']) {
    writeFileSync(join(folder, 'ob-plugins', 'Quotes', name), 'other()');
    expect(await packages.prepare(first)).toBe('');
    expect(existsSync(join(folder, 'ob-plugins', 'Quotes', 'js/own.js'))).toBe(false);
  }
  expect([await packages.prepare(await publish('2', { 'index.html': 'two' })), page()]).toEqual(['', 'two']);
});

test('what can not be checked is not used, and leaves what was there', async () => {
  const good = await publish('1', { 'index.html': 'one' });
  await packages.prepare(good);
  const next = await publish('2', { 'index.html': 'two' });
  const { plugin } = next;
  const refused = [
    { ...next, plugin: { ...plugin, md5: '' } },
    { ...next, plugin: { ...plugin, md5: md5('another') } },
    { ...next, plugin: { ...plugin, version_config: { files: { 'index.html': md5('three') } } } },
  ];
  for (const info of refused) expect(await packages.prepare(info)).not.toBe('');
  expect(page()).toBe('one');
});

test.each(['..', '../user', '', '.', 'a/b', 'edPlugins', 'C:', undefined])(
  'no plugin is called %s',
  async (plug_id) => {
    writeFileSync(join(folder, 'settings'), 'own');
    expect(await packages.prepare({ ...(await publish('1', { 'index.html': '' })), plug_id })).toContain(
      '插件标识无效',
    );
    expect([readFileSync(join(folder, 'settings'), 'utf8'), downloads]).toEqual(['own', []]);
  },
);

const textOf = (path: string) => {
  const file = pluginFile(join(folder, 'ob-plugins'), path);
  return file && readAsset(file).toString('utf8');
};

test('a packed plugin is read in its archive, and nothing else that lies beside it', async () => {
  const archive = (text: string) =>
    packFiles({ 'index.html': text, 'js/页 1.js': '', 'js/sub/main.js': `run('${text}')` });
  const announced = async (version: string, text: string, asarMd5 = md5(archive(text))) => {
    const info = await publish(version, { 'ob-app.asar': archive(text) });
    return { ...info, plugin: { ...info.plugin, version_config: JSON.stringify({ asarMd5 }) } };
  };
  const first = await announced('1', '一');
  for (const _again of [1, 2]) expect(await packages.prepare(first)).toBe('');
  expect(downloads).toHaveLength(2);
  expect(['index.html', 'js/页 1.js', 'js/sub/main.js'].map((name) => textOf(`Quotes/${name}`))).toEqual([
    ...['一', '', "run('一')"],
  ]);
  writeFileSync(join(folder, 'ob-plugins/Quotes/own.js'), 'other()');
  expect([textOf('Quotes/own.js'), textOf('Quotes/js')]).toEqual([undefined, undefined]);
  expect(await packages.prepare(await announced('2', '二', md5('other')))).toContain('不符');
  expect(textOf('Quotes/index.html')).toBe('一');
  writeFileSync(join(folder, 'ob-plugins/Quotes/ob-app.asar'), archive('三'));
  expect(await packages.prepare(first)).toBe('');
  expect(textOf('Quotes/index.html')).toBe('一');
});

test('who works on a plugin has it shown from a folder here, or from an address', async () => {
  const reports: string[] = [];
  const env: Record<string, string> = {};
  const answers: Record<string, unknown> = { 'http://dev.test/ob-app.json': { id: 'dev', entry: 'http://dev.test/a' } };
  const supplied = new SuppliedPlugins({
    ...{ env, userData: folder, report: (message) => reports.push(message) },
    http: { get: async (url: string) => ({ data: answers[url] ?? 'not found' }) } as never,
  });
  expect(await supplied.entryOf(7)).toBeUndefined();
  env['NOVRA_ED_PLUGINS_NO_UPDATE'] = '1';
  expect((await supplied.entryOf(7))?.errmsg).toContain('本地缓存文件不存在');
  expect(reports).toHaveLength(1);
  const own = join(folder, 'ob-plugins', 'edPlugins');
  mkdirSync(own, { recursive: true });
  const record = { id: 'otc', index: 'start', pluginProcess: [{ url: 'job.html' }] };
  writeFileSync(join(own, 'ob-app.asar'), packFiles({ 'ob-app.json': JSON.stringify(record), 'start.html': '' }));
  const pluginProcess = [{ url: '/ob/edPlugins/job.html' }];
  const entry = { errmsg: '', entry: '/ob/edPlugins/start.html', bizId: 'otc', pluginProcess };
  expect(await supplied.entryOf(7)).toEqual(entry);
  env['OB_PLUGIN_ENTRY_7'] = 'http://dev.test/pages/index.html#x';
  expect(await supplied.entryOf(7)).toEqual(entry);
  env['OB_DEBUG'] = '1';
  expect(await supplied.entryOf(7)).toEqual({ errmsg: '', entry: 'http://dev.test/a', bizId: 'dev' });
  const ids = ['ob://edPlugins/start.html#a', '/ob/other/start.html', 'http://dev.test/x/a.html', 'http://', ''].map(
    async (address) => (await supplied.getMetaInfo(address))['id'],
  );
  expect(await Promise.all(ids)).toEqual(['otc', undefined, 'dev', undefined, undefined]);
});
