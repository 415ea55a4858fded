import type { CentreSites, TradeSite } from '../../base/core/common/vocabulary/trade-sites';

export const practiceSites = [
  { name: '仿真站点1', centre: 'northCentre' },
  { name: '仿真站点2', centre: 'northCentre' },
  { name: '仿真南方站点', centre: 'southCentre' },
] as const;

/** Servers for live quotes. */
export const quoteSites = ['仿真行情1', '仿真行情2'] as const;

/** Servers for books of the second level: the firm's cloud, and the exchanges' feed. */
export const level2Sites = ['仿真云行情1', '仿真云行情2'] as const;
export const amaSite = '仿真极速行情';

/** Where a terminal finds the practice firm. */
export interface PracticeAddresses {
  /** Of the content server. */
  origin: string;
  sites: CentreSites;
}

/** The content server's port comes first, then the sites'. */
export function practiceAddresses([content, ...ports]: readonly number[]): PracticeAddresses {
  const inCentre = (centre: string) =>
    practiceSites.flatMap((site, index) => (site.centre === centre ? entryOf(site.name, ports[index] ?? 0) : []));
  return {
    origin: `http://127.0.0.1:${content}`,
    sites: { northCentre: inCentre('northCentre'), southCentre: inCentre('southCentre') },
  };
}

function entryOf(NAME: string, PORT: number): TradeSite {
  return { NAME, HOST: 'ws://127.0.0.1', PORT, LOGIN_URL: `http://127.0.0.1:${PORT}` };
}

/** What terminals sign with when they ask the practice firm's file service. */
export const PRACTICE_SIGNING_KEY = 'practicefirmkey1';
