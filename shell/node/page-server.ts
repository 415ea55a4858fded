// Serves the pages on this machine, to nobody but the windows of this run.
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import { createReadStream, existsSync, readFileSync, statSync } from 'node:fs';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname, join, resolve, sep } from 'node:path';
import type { Socket } from '../../base/core/common/socket';
import { type FilePart, readAsset } from '../../base/core/node/packed-folder';
import { requestUrl } from '../../base/core/node/request-url';
import { wrapSocket } from '../../base/core/node/socket';
import { isOwnOrigin, windowHost } from '../common/hosts';
import { acceptSockets, mayUsePorts } from './direct';
import { type Entrance, places } from './entrance';

/** The part of a page's address that only its own frame or window is told. */
export const pageKey = 'c';

export interface PageServerOptions {
  /** The built pages, and the script that runs before each page's own. */
  pages: string;
  bridge: string;
  /** Where a page finds the packages that it imports by name: one copy of each serves a window. */
  packages: Record<string, string>;
  /** The file that an "/ob/…" address means, if there is one. */
  resolveAsset(path: string): string | FilePart | undefined;
  /** Where the page of the window with this number is. */
  windowPage(id: number): string | undefined;
  /** Gives our own browser its pass. */
  letIn(): Promise<unknown>;
  /** What the page with this key is told before its scripts run; nothing for a key that is not known. */
  boot(key: string): unknown;
  onPage(key: string, socket: Socket): void;
  onPort(name: string, socket: Socket): void;
}

const policy = (importMap: string, windows: string) => [
  "default-src 'self'",
  `script-src 'self' 'sha256-${createHash('sha256').update(importMap).digest('base64')}'`,
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: http: https:",
  "font-src 'self' data:",
  "connect-src 'self' ws://127.0.0.1:*",
  "worker-src 'self' blob:",
  'frame-src http: https:',
  `frame-ancestors 'self' ${windows}`,
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'self'",
];

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.wav': 'audio/wav',
};

export function typeOf(path: string): string {
  return types[extname(path).toLowerCase()] ?? 'application/octet-stream';
}

export class PageServer {
  private readonly servers: readonly Server[];
  private readonly secret = randomBytes(24).toString('hex');
  private readonly tickets = new Map<string, string>();
  private readonly importMap: string;
  private readonly policy: string;
  private isOpen = false;

  constructor(
    private readonly options: PageServerOptions,
    private readonly entrance: Entrance,
  ) {
    this.importMap = JSON.stringify({ imports: options.packages });
    this.policy = policy(this.importMap, this.origin).join('; ');
    const sockets = acceptSockets();
    this.servers = places.map(() => {
      const server = createServer((request, response) => this.answer(request, response));
      server.on('upgrade', (request, socket, head) => {
        const [, kind, name] = (request.url ?? '').split('/');
        const isPage = kind === 'bus' && this.isOwnPage(request) && this.isKnown(request);
        if (!name || !(isPage || (kind === 'port' && mayUsePorts(request, this.origin)))) return socket.destroy();
        sockets.handleUpgrade(request, socket, head, (ws) => {
          if (isPage) options.onPage(name, wrapSocket(ws));
          else options.onPort(name, wrapSocket(ws));
        });
      });
      return server;
    });
  }

  /** Of the windows' pages. */
  get origin(): string {
    return this.entrance.origin;
  }

  get portAddress(): string {
    return `ws://127.0.0.1:${this.entrance.port}/port`;
  }

  /** Who has come before waits for this. */
  open(): void {
    if (this.isOpen) return;
    this.isOpen = true;
    this.entrance.leadTo(this.servers);
  }

  /** What lets a browser in, as the browser's own control protocol takes it. */
  get pass(): object {
    return {
      name: this.cookie,
      value: this.secret,
      domain: `.${windowHost}`,
      path: '/',
      httpOnly: true,
      sameSite: 'Strict',
    };
  }

  /** An address that lets any browser in, once, and leads it to the page. */
  admit(path: string): string {
    const ticket = randomBytes(24).toString('hex');
    this.tickets.set(ticket, path);
    return `${this.origin}/enter?t=${ticket}`;
  }

  close(): void {
    for (const server of this.servers) {
      server.close();
      server.closeAllConnections();
    }
  }

  private get cookie(): string {
    return `shell-${this.entrance.port}`;
  }

  /** A page of ours asks, at its own address and for itself. */
  private isOwnPage({ headers }: IncomingMessage): boolean {
    const asked = `http://${headers.host}`;
    return isOwnOrigin(asked, this.origin) && [undefined, asked].includes(headers.origin);
  }

  private isKnown(request: IncomingMessage): boolean {
    const sent = new RegExp(`(?:^|;\\s*)${this.cookie}=([0-9a-f]+)`).exec(request.headers.cookie ?? '')?.[1] ?? '';
    return sent.length === this.secret.length && timingSafeEqual(Buffer.from(sent), Buffer.from(this.secret));
  }

  private answer(request: IncomingMessage, response: ServerResponse): void {
    response.setHeader('Content-Security-Policy', this.policy);
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'no-referrer');
    const refuse = (status: number) => void response.writeHead(status).end();
    // pages of one origin share a process unless each asks for its own; sites from elsewhere stay out of a window's for it
    response.setHeader('Origin-Agent-Cluster', '?1');
    const url = requestUrl(request);
    if (!url || !this.isOwnPage(request) || request.method !== 'GET') return refuse(403);
    const kind = url.pathname.split('/')[1];
    if (kind === 'enter') {
      const ticket = url.searchParams.get('t') ?? '';
      const path = this.tickets.get(ticket);
      this.tickets.delete(ticket);
      if (!path) return refuse(403);
      const cookie = `${this.cookie}=${this.secret}; Domain=${windowHost}; Path=/; HttpOnly; SameSite=Strict`;
      // who was led here by another site goes on with the cookie only when this page itself leads on
      return void response.writeHead(200, { Refresh: `0; url=${path}`, 'Set-Cookie': cookie }).end();
    }
    if (kind === 'window') return void this.leadToWindow(request, url, response);
    if (!this.isKnown(request)) return refuse(403);
    if (url.pathname === '/bridge.js') return this.sendFile(this.options.bridge, response, 'no-cache');
    if (kind === 'pages') {
      const path = resolve(this.options.pages, `.${decode(url.pathname.slice(6))}`);
      if (!path.startsWith(this.options.pages + sep)) return refuse(404);
      if (extname(path) === '.html') return this.sendPage(path, url, response);
      // the builder names these files by their contents
      return this.sendFile(path, response, 'max-age=31536000, immutable');
    }
    const asset = kind === 'ob' ? this.options.resolveAsset(url.pathname.slice(4)) : undefined;
    if (!asset) return refuse(404);
    const isPage = extname(nameOf(asset)) === '.html';
    if (url.searchParams.has(pageKey) && isPage) return this.sendPage(asset, url, response);
    this.sendFile(asset, response, 'no-cache');
  }

  /** A browser's first question may come before its pass: then it asks again. */
  private async leadToWindow(request: IncomingMessage, url: URL, response: ServerResponse): Promise<void> {
    const isKnown = this.isKnown(request);
    if (!isKnown && !url.search) await this.options.letIn().catch(() => {});
    const page = isKnown ? this.options.windowPage(Number(url.pathname.split('/')[2])) : undefined;
    if (page) response.writeHead(302, { Location: page }).end();
    else if (isKnown || url.search) response.writeHead(isKnown ? 404 : 403).end();
    else response.writeHead(302, { Location: `${url.pathname}?again` }).end();
  }

  /** With what it is told and the script that runs before its own. */
  private sendPage(page: string | FilePart, url: URL, response: ServerResponse): void {
    const boot = this.options.boot(url.searchParams.get(pageKey) ?? '');
    if (boot === undefined) return void response.writeHead(403).end();
    let html: string;
    try {
      html = readAsset(page).toString('utf8');
    } catch {
      return void response.writeHead(404).end();
    }
    const data = JSON.stringify(boot).replaceAll('<', '\\u003c');
    const scripts = [
      `<script type="importmap">${this.importMap}</script>`,
      `<script type="application/json" id="shell-boot">${data}</script>`,
      '<script src="/bridge.js"></script>',
    ].join('');
    response.writeHead(200, { 'Content-Type': types['.html'], 'Cache-Control': 'no-store' });
    response.end(html.replace(/<head[^>]*>/, (head) => head + scripts));
  }

  private sendFile(file: string | FilePart, response: ServerResponse, cache: string): void {
    const { path, start, size } = typeof file === 'string' ? { path: file, start: 0, size: sizeOf(file) } : file;
    if (size === undefined) return void response.writeHead(404).end();
    response.writeHead(200, {
      'Content-Type': typeOf(nameOf(file)),
      'Content-Length': size,
      'Cache-Control': cache,
    });
    if (!size) return void response.end();
    createReadStream(path, { start, end: start + size - 1 })
      .on('error', () => response.destroy())
      .pipe(response);
  }
}

const nameOf = (file: string | FilePart): string => (typeof file === 'string' ? file : file.name);

/** Nothing when there is no such file, and when a file can't be called that. */
function sizeOf(path: string): number | undefined {
  try {
    const file = statSync(path);
    return file.isFile() ? file.size : undefined;
  } catch {
    return undefined;
  }
}

function decode(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return '';
  }
}

/** What the build made for the page server. */
export function builtFiles(dist: string): Pick<PageServerOptions, 'pages' | 'bridge' | 'packages'> {
  const list = join(dist, 'packages.json');
  const packages = existsSync(list) ? JSON.parse(readFileSync(list, 'utf8')) : {};
  return { pages: join(dist, 'pages'), bridge: join(dist, 'bridge.js'), packages };
}
