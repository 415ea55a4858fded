import { randomBytes } from 'node:crypto';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  CONTENT_FILES,
  type LoginPictures,
  type StationFile,
  type UpdatingNotice,
} from '../../base/backend/common/content-files';
import { type Clock, systemClock } from '../../base/core/common/clock';
import type { CentreSites, TradeSite } from '../../base/core/common/vocabulary/trade-sites';
import type { Exchange } from '../common/exchange/exchange';
import { Faults } from '../common/faults';
import { type ContentServer, openContentServer } from './content-server';
import { createFirm } from './firm';
import { openTradeSite } from './trade-site';

// The practice firm as one: a content server and three trade sites, all on this machine only.

export interface PracticeOptions {
  /** What must outlast the servers, and the key to the control address. */
  folder: string;
  /** Free ones unless given: the content server's, then the sites'. */
  ports?: readonly number[];
  clock?: Clock;
  /** Another one makes other securities and other luck. */
  seed?: number;
}

export interface Practice {
  /** Of the content server. */
  origin: string;
  sites: CentreSites;
  faults: Faults;
  /** The truth that a terminal's records must agree with. */
  exchange: Exchange;
  stop(): Promise<void>;
  /** The addresses alone, for a terminal's settings. */
  toJSON(): object;
}

const sites = [
  { name: '仿真站点1', centre: 'northCentre' },
  { name: '仿真站点2', centre: 'northCentre' },
  { name: '仿真南方站点', centre: 'southCentre' },
] as const;

export async function startPractice({
  folder,
  ports = [],
  clock = systemClock,
  seed = 1,
}: PracticeOptions): Promise<Practice> {
  const faults = new Faults(clock);
  const controlKey = randomBytes(16).toString('hex');
  const content = await openContentServer(ports[0] ?? 0, faults, controlKey);
  const firm = await createFirm({ clock, folder, seed, faults, content });
  const opened = await Promise.all(
    sites.map(async (site, index) => {
      const server = await openTradeSite({ ...site, port: ports[index + 1] ?? 0 }, firm, faults);
      return { ...site, server, entry: entryOf(site.name, server.port) };
    }),
  );
  const inCentre = (centre: string) => opened.filter((site) => site.centre === centre).map(({ entry }) => entry);
  const stations = { northCentre: inCentre('northCentre'), southCentre: inCentre('southCentre') };
  publishLoginFiles(content, stations, firm.logins.publicKey);
  const control = join(folder, 'control');
  const header = `header = "Authorization: Bearer ${controlKey}"`;
  writeFileSync(control, `url = "${content.origin}/control/faults"\n${header}\n`, { mode: 0o600 });
  return {
    origin: content.origin,
    sites: stations,
    faults,
    exchange: firm.exchange,
    toJSON: () => ({ origin: content.origin, sites: stations }),
    async stop() {
      firm.exchange.dispose();
      rmSync(control, { force: true });
      await Promise.all([content.stop(), ...opened.map(({ server }) => server.stop())]);
    },
  };
}

function entryOf(NAME: string, PORT: number): TradeSite {
  return { NAME, HOST: 'ws://127.0.0.1', PORT, LOGIN_URL: `http://127.0.0.1:${PORT}` };
}

function publishLoginFiles(content: ContentServer, stations: CentreSites, login_public_key: string): void {
  const everyone = { rule: '*', uid: [], orgid: [], menuid: '', stations, autoPreferedSelect: true };
  const configs: StationFile = { station_config: [everyone], station_connection_check: {}, login_public_key };
  const notice: UpdatingNotice = { serverUpdating: false, serverUpdateDate: '', serverUpdatingTips: '' };
  const pictures = ['#1f4e8c', '#7a3b2e', '#2e6b57'].map((colour, index) => {
    const path = `/pictures/${index + 1}.svg`;
    content.publish(path, { type: 'image/svg+xml', body: picture(colour) });
    return content.origin + path;
  });
  const lists: LoginPictures = { professional: pictures, financial: pictures };
  for (const [name, value] of [
    [CONTENT_FILES.stations, configs],
    [CONTENT_FILES.notice, notice],
    [CONTENT_FILES.pictures, lists],
  ] as const) {
    content.publish(`/${name}`, { type: 'application/json; charset=utf-8', body: JSON.stringify(value) });
  }
}

function picture(colour: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 533"><defs><linearGradient id="a" x2="1" y2="1">
<stop stop-color="${colour}"/><stop offset="1" stop-color="#10151f"/></linearGradient></defs>
<rect width="600" height="533" fill="url(#a)"/><g fill="none" stroke="#fff" stroke-opacity=".35" stroke-width="2">
<path d="M0 420 90 380 150 400 240 300 320 330 420 210 500 240 600 130"/></g>
<text x="48" y="88" fill="#fff" font-family="sans-serif" font-size="26">仿真环境</text></svg>`;
}
