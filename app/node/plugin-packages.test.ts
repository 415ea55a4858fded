import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { zip } from '../../base/core/node/archive';
import { md5 } from '../../base/core/node/digest';
import { PluginPackages } from './plugin-packages';

vi.mock('../../base/core/common/process-log', () => ({ processLog: { info() {}, warn() {}, error() {} } }));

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
async function publish(version: string, content: Record<string, string>) {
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
