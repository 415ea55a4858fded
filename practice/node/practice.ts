import { randomBytes } from 'node:crypto';
import { rmSync, writeFileSync } from 'node:fs';
import type { ListenOptions } from 'node:net';
import { join } from 'node:path';
import {
  CONTENT_FILES,
  type LoginPictures,
  type StationFile,
  type UpdatingNotice,
} from '../../base/backend/common/content-files';
import { type Clock, systemClock } from '../../base/core/common/clock';
import type { CentreSites } from '../../base/core/common/vocabulary/trade-sites';
import { type PracticeAddresses, practiceAddresses, practiceSites } from '../common/addresses';
import type { Exchange } from '../common/exchange/exchange';
import { Faults } from '../common/faults';
import { type ContentServer, openContentServer } from './content-server';
import { createFirm } from './firm';
import { openTradeSite } from './trade-site';

// The practice firm as one: a content server and three trade sites, all on this machine only.

export interface PracticeOptions {
  /** What must outlast the servers, and the key to the control address. */
  folder: string;
  /** Where to listen, unless any free ports will do: the content server's place, then the sites'. */
  places?: readonly ListenOptions[];
  clock?: Clock;
  /** Another one makes other securities and other luck. */
  seed?: number;
}

export interface Practice extends PracticeAddresses {
  faults: Faults;
  /** The truth that a terminal's records must agree with. */
  exchange: Exchange;
  stop(): Promise<void>;
  /** The addresses alone, for a terminal's settings. */
  toJSON(): object;
}

const anywhere: ListenOptions = { port: 0, host: '127.0.0.1' };

export async function startPractice({
  folder,
  places = [],
  clock = systemClock,
  seed = 1,
}: PracticeOptions): Promise<Practice> {
  const faults = new Faults(clock);
  const controlKey = randomBytes(16).toString('hex');
  const content = await openContentServer(places[0] ?? anywhere, faults, controlKey);
  const firm = await createFirm({ clock, folder, seed, faults, content });
  const opened = await Promise.all(
    practiceSites.map((site, index) => openTradeSite({ ...site, place: places[index + 1] ?? anywhere }, firm, faults)),
  );
  const { origin, sites } = practiceAddresses([content.port, ...opened.map(({ port }) => port)]);
  publishLoginFiles(content, sites, firm.logins.publicKey);
  content.open();
  const control = join(folder, 'control');
  const header = `header = "Authorization: Bearer ${controlKey}"`;
  writeFileSync(control, `url = "${content.origin}/control/faults"\n${header}\n`, { mode: 0o600 });
  return {
    origin,
    sites,
    faults,
    exchange: firm.exchange,
    toJSON: () => ({ origin, sites }),
    async stop() {
      firm.exchange.dispose();
      rmSync(control, { force: true });
      await Promise.all([content.stop(), ...opened.map((site) => site.stop())]);
    },
  };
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
