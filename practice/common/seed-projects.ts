import {
  accountBusiFlag,
  asset_path_type,
  flowType_const,
  ftPositionType,
  marketType,
} from '../../base/core/common/vocabulary/codes';
import { companyName } from './names';
import { allotments, type Securities, underlyings } from './securities';

// The firm's 300 asset units ("projects"), each an account of one of its products. Twelve kinds take turns, so that a
// user with twelve projects has one of each.

export interface Project {
  projectid: number;
  projectname: string;
  fundid: number;
  fundname: string;
  busiflag: string;
  /** The counter that keeps the account. */
  pathtype: string;
  isActive: boolean;
  isFrozen: boolean;
  isProfessional: boolean;
  /** Whether agents can trade it without its password: they were given it, never, or it doesn't hold any more. */
  agency: 'open' | 'none' | 'frozen';
  /** How instructions are approved and carried out. */
  flowtype: string;
  cash: number;
}

export const PROJECTS = 300;
const FIRST_PROJECT = 1001;

const { stock, credit, futures, derivative, otcfund } = accountBusiFlag;
const { uf20, uft, ATP, uf20JG, hts } = asset_path_type;

const kinds: readonly (Partial<Project> & { name: string })[] = [
  { name: '普通一号', pathtype: uf20 },
  { name: '普通二号', agency: 'frozen', pathtype: uft },
  { name: '信用', busiflag: credit, pathtype: ATP },
  { name: '期货', busiflag: futures, pathtype: uf20 },
  { name: '期权', busiflag: derivative, pathtype: uf20 },
  { name: '待激活', isActive: false, pathtype: uft },
  { name: '已冻结', isFrozen: true, pathtype: uf20 },
  { name: '普通投资者', isProfessional: false, agency: 'none', pathtype: ATP },
  { name: '交易员执行', flowtype: flowType_const.FLOWTYPE_DIRECTOR_TRADER, pathtype: hts },
  { name: '信用二号', busiflag: credit, pathtype: uf20 },
  { name: '场外基金', busiflag: otcfund, pathtype: uf20 },
  { name: '机构柜台', pathtype: uf20JG },
];

/** Where others take part, each product's instructions take another way. */
const flows = [
  flowType_const.FLOWTYPE_DIRECTOR_TRADER,
  flowType_const.FLOWTYPE_DIRECTOR_APPROVER_N_TRADER,
  flowType_const.FLOWTYPE_DIRECTOR_APPROVER,
  flowType_const.FLOWTYPE_INSTRUCTOR_APPROVER_N_TRADER,
] as const;

export function seedProjects(count = PROJECTS): Project[] {
  return Array.from({ length: count }, (_, index) => {
    const { name, ...kind } = kinds[index % kinds.length]!;
    const product = Math.floor(index / kinds.length);
    return {
      projectid: FIRST_PROJECT + index,
      projectname: name,
      fundid: 501 + product,
      fundname: `${companyName(product * 7).name}${1 + product}号`,
      busiflag: stock,
      pathtype: uf20,
      isActive: true,
      isFrozen: false,
      isProfessional: true,
      agency: 'open',
      flowtype: flowType_const.FLOWTYPE_DIRECTOR,
      cash: 100_000_000,
      ...kind,
      // another counter keeps every second one
      ...(name === '信用二号' && product % 2 && { pathtype: hts }),
      ...(kind.flowtype && { flowtype: flows[product % flows.length] }),
    };
  });
}

/** Options belong to who has the first account for shares of the same product. */
export const coveringProject = ({ projectid }: Pick<Project, 'projectid'>): number => projectid - 4;

/** The projects that a user trades who has so many, or these. */
export function projectIds(projects: number | readonly number[]): number[] {
  if (typeof projects !== 'number') return [...projects];
  return Array.from({ length: projects }, (_, index) => FIRST_PROJECT + index);
}

/** Asked for each account of each user, and for each order. */
export function hasProject(projects: number | readonly number[], projectid: number): boolean {
  if (typeof projects !== 'number') return projects.includes(projectid);
  return Number.isInteger(projectid) && projectid >= FIRST_PROJECT && projectid < FIRST_PROJECT + projects;
}

/** The first account for shares of each product is hedged with its account for futures, in a scheme that both have. */
function hedgeScheme({ projectid, busiflag }: Project): [schemeid: number, name: string][] {
  const place = (projectid - FIRST_PROJECT) % kinds.length;
  const isHedged = place === 0 || busiflag === futures;
  return isHedged ? [[(projectid - place) * 10 + 9, '期现一号']] : [];
}

/** Names of a project's schemes by number. Accounts for shares have one or two of their own. */
export function seedSchemes(project: Project): [schemeid: number, name: string][] {
  return [...ownSchemes(project), ...hedgeScheme(project)];
}

function ownSchemes({ projectid, busiflag }: Project): [schemeid: number, name: string][] {
  if (busiflag !== stock) return [];
  const schemes: [number, string][] = [
    [projectid * 10 + 1, '红利精选'],
    [projectid * 10 + 2, '成长轮动'],
  ];
  return schemes.slice(0, projectid % 2 ? 2 : 1);
}

export interface SeedHolding {
  code: string;
  market: string;
  qty: number;
  /** Of the whole holding so much belongs to the scheme, which wants to have `targetqty`. */
  schemeid?: number;
  targetqty?: number;
  /** Without: bought. */
  direction?: string;
  /** Counts as standard bonds and can't be sold. */
  pledged?: number;
}

/** What a project holds when the day begins. */
export function seedHoldings(project: Project, securities: Securities): SeedHolding[] {
  const { projectid, projectname, busiflag } = project;
  const { sh, sz, CFFX, SHFE, DCE, CW } = marketType;
  const { Long, Short } = ftPositionType;
  const at = (market: string, first: number, qty: number): SeedHolding => ({
    market,
    code: String(first + ((projectid * 7) % 400)).padStart(6, '0'),
    qty,
  });
  if (busiflag === futures) {
    const contract = securities.all.findLast((security) => security.market === CFFX);
    const [, index] = securities.of((security) => security.market === CFFX);
    const sold = { market: CFFX, code: index?.code ?? '', qty: 3, direction: Short };
    const hedges = hedgeScheme(project).map(([schemeid]) => ({ ...sold, qty: 2, schemeid, targetqty: 2 }));
    // one bought, one sold elsewhere
    const goods = [SHFE, DCE].flatMap((market, at) => {
      const [first] = securities.of((security) => security.market === market);
      return first ? [{ market, code: first.code, qty: 4 - at, direction: at ? Short : Long }] : [];
    });
    return contract ? [{ market: CFFX, code: contract.code, qty: 5 }, sold, ...goods, ...hedges] : [];
  }
  if (busiflag === derivative) return [];
  if (busiflag === otcfund) return [11, 411, 811].map((first) => at(CW, first, 500_000 + first * 100));
  const shares = [at(sh, 600000, 20_000), at(sh, 603000, 5_000), at(sz, 2001, 12_300), at(sz, 300001, 8_000)];
  // one has what it wants, one too little, one too much
  const schemes = ownSchemes(project).flatMap(([schemeid], index) => [
    { ...shares[index]!, qty: 2_000, schemeid, targetqty: 2_000 },
    { ...shares[index + 1]!, qty: 1_000, schemeid, targetqty: 2_500 },
    { ...shares[index + 2]!, qty: 3_000, schemeid, targetqty: 1_000 },
  ]);
  // of each exchange some are pledged, so that money can be borrowed on them
  const pledged = [
    { market: sh, first: 19501 },
    { market: sz, first: 101501 },
  ].map(({ market, first }) => {
    const code = String(first + ((projectid * 7) % 200)).padStart(6, '0');
    return { market, code, qty: 1_500, pledged: 1_500 };
  });
  const bonds = busiflag === stock ? [at(sh, 175001, 500), ...pledged] : [];
  const hedged = hedgeScheme(project).flatMap(([schemeid]) =>
    [shares[1]!, shares[3]!].map((share) => ({ ...share, qty: 3_000, schemeid, targetqty: 3_000 })),
  );
  // what its client can write calls on
  const covers = Object.entries(projectname === kinds[0]!.name ? underlyings : {}).map(([market, code]) => ({
    ...{ market, code, qty: 200_000 },
  }));
  // so that two of them can agree on it
  const preferred = projectname === '机构柜台' ? [{ market: marketType.NT, code: '826001', qty: 5_000 }] : [];
  const allotted = busiflag === stock ? allotments.map(({ market, code }) => ({ market, code, qty: 50 })) : [];
  return [...shares, at(sh, 510010, 300_000), ...bonds, ...allotted, ...schemes, ...hedged, ...covers, ...preferred];
}
