import type { TradeRow } from '../../../base/core/common/trade/row';
import { Bond_Investor_Type, marketType } from '../../../base/core/common/vocabulary/codes';
import { companyName } from '../names';
import type { Project } from '../seed-projects';

// With whom bonds and blocks can be traded by agreement: the firm's own accounts, and others whom only the practice
// firm speaks for. What these others do with a declaration follows from the last digit of their seat.

export interface Participant {
  /** Of its own account, where it is one of the firm's. */
  projectid?: number;
  market: string;
  seat: string;
  trader: string;
  tradername: string;
  /** The trading entity, which Shenzhen knows. */
  investor: string;
  investortype: string;
  /** The dealer. */
  company: string;
  companyname: string;
}

export type Manner = 'takes' | 'refuses' | 'waits';

const OUTSIDERS = 60;
const people = ['周岚', '陈默', '沈知秋', '陆远', '叶青', '顾长风'];
const exchanges = [marketType.sh, marketType.sz, marketType.NT] as const;
/** Of an account's own codes. */
const letters: Readonly<Record<string, string>> = { [marketType.sh]: 'T', [marketType.sz]: 'Z', [marketType.NT]: 'J' };
const companies: Readonly<Record<string, string>> = {
  [marketType.sh]: '0011',
  [marketType.sz]: '0012',
  [marketType.NT]: '0013',
};

const types = ['01', '02', Bond_Investor_Type.JGJJ, Bond_Investor_Type.GRJJ];

/** The same codes in each market. */
export const outsiders: readonly Participant[] = exchanges.flatMap((market) =>
  Array.from({ length: OUTSIDERS }, (_, index) => {
    const number = String(index + 1).padStart(3, '0');
    return {
      ...{ market, seat: `010${number}`, trader: `W${number}`, tradername: people[index % people.length]! },
      ...{
        investor: `WI${number}`,
        investortype: types[Math.floor(index / 10) % types.length]!,
        company: `9${number}`,
      },
      companyname: ['江海证券自营', '远山资产', '静水基金'][index] ?? companyName(index * 31 + 60).name,
    };
  }),
);

export function mannerOf({ projectid, seat }: Participant): Manner {
  if (projectid) return 'waits';
  return seat.endsWith('1') ? 'takes' : seat.endsWith('2') ? 'refuses' : 'waits';
}

export const seatOf = ({ fundid }: Pick<Project, 'fundid'>, market: string): string =>
  `${market === marketType.sh ? '2' : market === marketType.sz ? '0' : '9'}${String(fundid % 100_000).padStart(5, '0')}`;

/** An account as others see it in a market. */
export function participantOf(
  project: Pick<Project, 'projectid' | 'fundid' | 'fundname'>,
  market: string,
): Participant {
  const { projectid, fundname } = project;
  return {
    ...{ projectid, market, seat: seatOf(project, market), trader: `${letters[market] ?? ''}${projectid}` },
    ...{ tradername: fundname, investor: `I${projectid}`, investortype: '02', company: companies[market] ?? '' },
    companyname: '本公司',
  };
}

/** What terminals know of an account's own codes. */
export function traderCodes(project: Project): TradeRow {
  const [sh, sz, bj] = exchanges.map((market) => participantOf(project, market)) as [
    Participant,
    Participant,
    Participant,
  ];
  return {
    ...{ trader_id: sh.trader, trader_id_sz: sz.trader, trader_id_bj: bj.trader, investor_id_sz: sz.investor },
    ...{ agency_no: sh.company, agency_no_sz: sz.company, agency_no_bj: bj.company },
  };
}

/** Those of a market, outsiders first. */
export function participantsOf(projects: readonly Project[], markets: readonly string[]): Participant[] {
  const own = markets.flatMap((market) => projects.map((project) => participantOf(project, market)));
  return [...outsiders.filter(({ market }) => markets.includes(market)), ...own];
}
