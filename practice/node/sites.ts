import type { News } from '../common/news';
import { menuSites } from '../common/seed-menus';
import type { ContentServer } from './content-server';

// Web pages of the firm's other services, as terminals show them in frames.

const page = (title: string, body: string) =>
  `<!doctype html><meta charset="utf-8"><title>${title}</title>
<style>body{margin:0;padding:24px;font:14px/1.7 sans-serif;color:#c3cbe0;background:#14181f}a{color:#7fb2ff}
h1{font-size:20px;color:#fff}</style><h1>${title}</h1>${body}`;

/** Answers the origin on which they lie. */
export function publishSites(content: ContentServer, news: News): string {
  const publish = (path: string, title: string, body: string) =>
    content.publish(path, { type: 'text/html; charset=utf-8', body: page(title, body) });
  const links = (path: string) =>
    `<p><a href="${path}/list" target="_blank">策略列表</a></p>
<p><button onclick="window.open('${path}/list')">新窗口打开</button> <button onclick="window.open('file:///etc/hosts')">本机文件</button></p>
<p><input aria-label="备注" placeholder="备注"></p>`;
  for (const [path, title] of Object.values(menuSites).map(
    (path) => [path, path.endsWith('quant') ? '量化平台' : '投研平台'] as const,
  )) {
    publish(path, title, links(path));
    publish(`${path}/list`, `${title} · 策略列表`, `<p><a href="${path}">返回</a></p>`);
  }
  publish('/sites/manual', '操作手册', '<p>选择账户，填写委托，确认后下达。</p>');
  news.onItem(({ infoid, title, roundup }) => publish(`/sites/news/${infoid}`, title, `<p>${roundup}</p>`));
  return content.origin;
}
