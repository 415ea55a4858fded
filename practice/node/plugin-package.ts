import { createHash } from 'node:crypto';
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import { packFiles } from '../../base/core/node/packed-folder';
import type { ContentServer } from './content-server';

// The page of one menu comes from the firm: a small plugin, packed as all of them are.

export const PACKAGED_PLUGIN = 't0MutiTrade';

const html = `<!doctype html>
<html lang="zh-CN" translate="no">
  <head>
    <meta charset="utf-8" />
    <title>多账户指令</title>
    <link rel="stylesheet" href="./main.css" />
    <script type="module" src="./js/main.js"></script>
  </head>
  <body></body>
</html>
`;
const css = `body { padding: 16px; background: var(--tm-panel); color: var(--tm-text); }
h1 { margin: 0 0 12px; font-size: 14px; }
table { border-collapse: collapse; }
td, th { padding: 4px 24px 4px 0; border-bottom: 1px solid var(--tm-line); text-align: left; font-weight: normal; }
th { color: var(--tm-text-weak); }
`;
const script = `const packages = ['@ob/renderer', 'react', 'react-dom/client'].map((name) => import(name));
const [{ CacheStore, openViewPage, User }, { createElement: h }, { createRoot }] = await Promise.all(packages);
const error = await openViewPage().viewApi.ready();
const row = (cell, texts) => h('tr', { key: texts[0] }, texts.map((text) => h(cell, { key: text }, text)));
const accounts = CacheStore.getAllAsset().slice(0, 20);
createRoot(document.body).render(error ? error.errmsg : [
  h('h1', { key: 'title' }, '多账户指令（仿真插件）· ' + User.PB_USERINFO.uname),
  h('table', { key: 'accounts' }, h('tbody', null, [
    row('th', ['资金账户', '产品', '账户']),
    ...accounts.map((one) => row('td', [one.exfundacct, one.fundname, one.projectname])),
  ])),
]);
`;

/** What the firm says of the plugin's version, once its package can be had from the content server. */
export async function publishPlugin(content: ContentServer): Promise<object> {
  const version = '1.0.0';
  const record = { id: PACKAGED_PLUGIN, version, index: 'index' };
  const files = { 'ob-app.json': JSON.stringify(record), 'index.html': html, 'main.css': css, 'js/main.js': script };
  const packed = packFiles(files);
  const zip = new ZipFile();
  zip.addBuffer(packed, 'ob-app.asar');
  zip.end();
  const body = await buffer(zip.outputStream as NodeJS.ReadableStream);
  const path = `/plugins/${PACKAGED_PLUGIN}.zip`;
  content.publish(path, { type: 'application/zip', body });
  const version_config = { ...record, asarMd5: digest(packed) };
  return { plugin: { version, md5: digest(body), urls: [content.origin + path], version_config } };
}

const digest = (bytes: Buffer): string => createHash('md5').update(bytes).digest('hex');
