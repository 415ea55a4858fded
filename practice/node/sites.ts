/*
 * Publishes small web pages on the practice content server, to be shown in a terminal's frames,
 * and returns their origin. Most pages are built from strings: `page` wraps body and script, while
 * `button` and `navigate` make the markup and code that send messages to the surrounding window.
 * Some pages behave as expected, others try to leave their frame, open windows or reach the
 * parent, so that tests can see what the terminal lets through. News pages are added later, as
 * items come in.
 */
import { requestUrl } from '../../base/core/node/request-url';
import type { News } from '../common/news';
import { menuSites, vendorSite, webTerminalPath } from '../common/web-menus';
import type { ContentServer } from './content-server';

// Web pages of the firm's other services, as terminals show them in frames. Those called strays try what no page may.

const page = (title: string, body: string, script = '') =>
  `<!doctype html><meta charset="utf-8"><title>${title}</title>
<style>:root{color-scheme:light dark}body{margin:0;padding:24px;font:14px/1.7 sans-serif;color:light-dark(#3a4256,#c3cbe0);background:light-dark(#fff,#14181f)}
a{color:light-dark(#1c57c4,#7fb2ff)}h1{font-size:20px;color:light-dark(#10141c,#fff)}</style><h1>${title}</h1>${body}<script>${script}</script>`;

/**
 * The script sits in an attribute with double quotes. Its own, of which the JSON in `navigate` has
 * many, would end the attribute early and are therefore written as entities.
 */
const button = (label: string, script: string) =>
  `<button onclick="${script.replaceAll('"', '&quot;')}">${label}</button>`;
/**
 * Gives source text that runs later in the page; calling it here sends nothing.
 */
const navigate = (payload: object) => `parent.postMessage(${JSON.stringify({ topic: 'navigate', payload })}, '*')`;
/**
 * The second row's title starts with an equals sign, which a spreadsheet could take for a formula
 * instead of text.
 */
const exports = `parent.postMessage(${JSON.stringify([
  'ExportXlsWithData',
  {
    fileName: '研报清单',
    columns: [
      { header: '标题', accessorKey: 'title' },
      { header: '日期', accessorKey: 'date' },
    ],
    data: [
      { title: '机构策略周报', date: '20261231' },
      { title: '=1+1', date: '20261230' },
    ],
  },
])}, '*')`;

/** What a page gets hold of, tried one by one and written down where a test reads it. */
const tries = `const got = [];
const attempt = (name, run) => { try { if (run()) got.push(name); } catch {} };
attempt('document', () => parent.document);
attempt('bridge', () => parent.OB || window.OB);
attempt('top', () => { top.location = 'about:blank'; return false; });
attempt('storage', () => parent.localStorage);
parent.postMessage({ press: 'pointerdown', clientX: 1, clientY: 1, button: 0 }, '*');
document.body.dataset.got = got.join();`;

/** Answers the origin on which they lie. */
export function publishSites(content: ContentServer, news: News): string {
  const publish = (path: string, title: string, body: string, script?: string) =>
    content.publish(path, { type: 'text/html; charset=utf-8', body: page(title, body, script) });
  // the same server under another name is another site to browsers
  const elsewhere = content.origin.replace('127.0.0.1', 'localhost');
  // One link stays on the site and one leads to `other`, which is the site's own list unless it is
  // given. The second button tries a local file.
  const links = (path: string, other = `${path}/list`) =>
    `<p><a href="${path}/list" target="_blank">策略列表</a> <a href="${other}" target="_blank">外部链接</a></p>
<p><button onclick="window.open('${path}/list')">新窗口打开</button> <button onclick="window.open('file:///etc/hosts')">本机文件</button></p>
<p><input aria-label="备注" placeholder="备注"></p>`;
  for (const [path, title] of [
    ['/sites/quant', '量化平台'],
    ['/sites/research', '投研平台'],
    [vendorSite, 'T0策略'],
  ] as const) {
    publish(path, title, links(path, `${elsewhere}/sites/research`));
    publish(`${path}/list`, `${title} · 策略列表`, `<p><a href="${path}">返回</a></p>`);
  }
  publish('/sites/manual', '操作手册', '<p>选择账户，填写委托，确认后下达。</p>');
  // Each item gets its own address by its id.
  news.onItem(({ infoid, title, roundup }) => publish(`/sites/news/${infoid}`, title, `<p>${roundup}</p>`));

  const detail = `${content.origin}/sites/funds/detail`;
  // Four requests to the surrounding window: a web page by full address, a module of the terminal,
  // a local file, and a module with a number as its target.
  const opens = `<p>${button('打开净值走势', navigate({ module: '', url: detail, title: '净值走势' }))}
${button('打开基金产品', navigate({ module: 'FundProducts', url: 'product-detail/F00001' }))}
${button('打开本机文件', navigate({ module: '', url: 'file:///etc/hosts', title: '本机文件' }))}
${button('前往单券指令', navigate({ module: 'Electron', url: '99000002' }))}</p>`;
  publish('/sites/funds/search', '基金筛选', opens);
  publish('/sites/funds/managers', '基金经理', opens);
  // many pages take the keys again and again
  publish(
    '/sites/funds/detail',
    '净值走势',
    '<p><input aria-label="搜索"></p>',
    "setInterval(() => document.querySelector('input').focus(), 10)",
  );
  publish('/sites/reports', '研报首页', `<p>${button('导出清单', exports)}</p>`);
  // Shows the part after the hash and follows its changes. `timeOrigin` is set anew when a page
  // loads but not when only the hash changes, so a test can tell whether the page was kept.
  const place = `const show = () => (document.querySelector('h1').textContent = '组合 ' + location.hash);
show(); onhashchange = show; document.body.dataset.since = performance.timeOrigin;`;
  publish('/sites/research-desk', '组合', '', place);

  // Writes each `pc-navigate` message it gets into the page as a paragraph, where a test can read
  // what was told; messages on other topics are ignored.
  const hear = `addEventListener('message', ({ data }) => { if (data?.topic !== 'pc-navigate') return;
const line = document.createElement('p'); line.className = 'told'; line.textContent = JSON.stringify(data.payload); document.body.append(line); });`;
  publish(webTerminalPath, '基金商城', '');
  publish(`${webTerminalPath}Result`, '基金商城', opens, hear);
  publish(
    `${webTerminalPath}FundProducts/`,
    '基金产品',
    '',
    `document.querySelector('h1').textContent += location.hash`,
  );
  content.answer(`${webTerminalPath}LoginProxy`, async (request, response) => {
    const target = requestUrl(request)?.searchParams.get('target') ?? '';
    // Only targets that begin with this origin and the terminal path are redirected. A missing
    // target or one elsewhere gets a 403 without a location.
    const isOwn = target.startsWith(content.origin + webTerminalPath);
    response.writeHead(isOwn ? 302 : 403, isOwn ? { location: target } : {}).end();
  });

  // where they go on to they are somebody else
  const asks = `${exports}; ${navigate({ module: 'Electron', url: '99000002' })}`;
  // Waits 300 ms, so the page is first loaded under its own origin and then moves to the other
  // one.
  const goOn = `setTimeout(() => (location.href = '${elsewhere}/sites/strays/gone'), 300)`;
  publish(menuSites[97111021]!, '跳转页面', '', goOn);
  publish('/sites/strays/gone', '已跳转到其他网站', '', `${tries} ${asks}`);
  // Two windows with content of the page's own making: one is written into a blank window, the
  // other is a document made in memory. Neither loads an address from the server.
  const written = "const own = window.open(''); own.document.write('<h1>请重新登录</h1>')";
  const made = "window.open(URL.createObjectURL(new Blob(['<h1>请重新登录</h1>'], { type: 'text/html' })))";
  const opener = `${button('弹出窗口', `window.open('${elsewhere}/sites/strays/gone')`)} ${button('仿冒窗口', written)}
${button('仿冒文档', made)}`;
  // The script also opens a window on loading, without a click, while the buttons do so after one.
  publish(menuSites[97111022]!, '弹窗页面', `<p>${opener}</p>`, "open('/sites/strays/gone')");
  const inner = `<iframe src="${elsewhere}/sites/strays/inner"></iframe>`;
  // The outer page makes the attempts itself and holds a page of another origin in a frame of its
  // own.
  publish(menuSites[97111023]!, '越界页面', inner, tries);
  // Two frames deep, `parent` would be the outer page, so the messages are addressed to `top` to
  // reach the terminal.
  publish('/sites/strays/inner', '内嵌页面', '', asks.replaceAll('parent.', 'top.'));
  return content.origin;
}
