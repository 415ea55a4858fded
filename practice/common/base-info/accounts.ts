import type { TradeRow } from '../../../base/core/common/trade/row';
import {
  accountBusiFlag,
  asset_fundacctstatus,
  asset_path_type,
  fund_info_fundswitch,
  marketType,
  PB_TradeRight,
  QXAlgoType,
  shareHolderCardType,
} from '../../../base/core/common/vocabulary/codes';
import { StkHolderMainFlag } from '../../../base/core/common/vocabulary/enums';
import type { Employee } from '../back-office/staff-records';
import { seatOf, traderCodes } from '../bonds/participants';
import { extendedTypeOf } from '../receipts';
import { coveringProject, type Project, seedSchemes } from '../seed-projects';

// Products, their accounts and shareholder cards as terminals load them.

const algorithms = Object.entries(QXAlgoType);

/** Second credit accounts have signed for the firm's own algorithms only. */
export function algorithmsOf({ projectname }: Project): string[] {
  const granted = projectname === '信用二号' ? algorithms.filter(([name]) => name.startsWith('QX')) : algorithms;
  return granted.map(([, type]) => type);
}

/** As the counter knows it. */
export const fundAccountOf = ({ projectid }: Pick<Project, 'projectid'>) => `88${projectid}0001`;

/** ATP keeps the money of some accounts in Shanghai and in Shenzhen. */
export const hasTwoCentres = ({ pathtype, busiflag }: Project): boolean =>
  pathtype === asset_path_type.ATP && busiflag === accountBusiFlag.stock;

const outsideCounters: readonly string[] = [asset_path_type.ATP, asset_path_type.hts];

/** What its counter calls an order. Those outside of the firm have numbers of 64 bits, beyond what JavaScript can count. */
export const counterNumberOf = ({ pathtype }: Project, date: number, ordersno: number): string =>
  outsideCounters.includes(pathtype)
    ? `${date}${String(ordersno).padStart(10, '0')}`
    : String(ordersno).padStart(8, '0');

/** Two accounts that follow each other belong to one client. */
export function clientOf(project: Project): string {
  const isOfOptions = project.busiflag === accountBusiFlag.derivative;
  return `20${Math.ceil((isOfOptions ? coveringProject(project) : project.projectid) / 2)}`;
}

export function assetRow(project: Project): TradeRow {
  const { projectid, projectname, fundid, fundname, busiflag, pathtype, flowtype } = project;
  const account = fundAccountOf(project);
  return {
    ...{ projectid, projectname, fundid, fundname, busiflag, pathtype, flowtype, combid: 0, orgid: '1001' },
    ...{ custid: clientOf(project), fundacct: account, exfundacct: account, fundacctfullname: fundname },
    fundacctstatus: project.isActive ? asset_fundacctstatus.yes : asset_fundacctstatus.no,
    isFreeze: project.isFrozen ? '1' : '0',
    prof_flag: project.isProfessional ? '1' : '0',
    ...{
      mm_status: project.agency === 'frozen' ? '1' : '0',
      mm_flag: project.agency === 'none' ? '0' : '1',
      is_multi_partitions: hasTwoCentres(project) ? '1' : '0',
      fundtype: '1',
      // every second product is analysed
      org_operation_tags: fundid % 2 ? '1,8' : '1',
      ext_fundtype: extendedTypeOf(fundid),
      algoright: algorithmsOf(project).join(),
    },
    ...traderCodes(project),
    ...{ version: pathtype === 'a' ? '40' : '', operflag: '1', qryflag: '1', creditflag: busiflag === '3' ? '1' : '0' },
  };
}

/** With what somebody may do with it. */
export const assetRowFor =
  ({ tradeRights, lookedAt }: Pick<Employee, 'tradeRights' | 'lookedAt'>) =>
  (project: Project): TradeRow => ({
    ...assetRow(project),
    operflag: lookedAt.has(project.projectid) ? '0' : '1',
    traderight: tradeRights.get(project.projectid) ?? PB_TradeRight.all,
  });

/** As the counter keeps them, and which of them an account's money is on. */
export const fundAccountRow = (project: Project): TradeRow => ({
  ...{ fundacct: fundAccountOf(project), exfundacct: fundAccountOf(project), fundacctname: project.projectname },
  ...{ custid: clientOf(project), orgid: '1001', pathtype: project.pathtype },
});
export const fundAccountLink = (project: Project): TradeRow => ({
  ...{ projectid: project.projectid, fundid: project.fundid, fundacct: fundAccountOf(project) },
});

export function fundRows(projects: readonly Project[]): TradeRow[] {
  const funds = new Map(projects.map(({ fundid, fundname }) => [fundid, fundname]));
  return [...funds].map(([fundid, fundname]) => ({
    ...{ fundid, fundname, fullname: `${fundname}私募证券投资基金`, fundcode: `P${fundid}`, fundtype: '1' },
    ...{
      fundswitch: switchesOf(fundid).join(),
      fundproperty: '1',
      status: '1',
      operation_tags: fundid % 2 ? '1,8' : '1',
      traderight: '@',
    },
    ...{ orgid: '1001', toporgid: '1001', opendate: '20200102', enddate: '20991231', qryflag: '1', operflag: '1' },
  }));
}

/** Schemes, as the back office calls them: combinations. */
export const combRows = (projects: readonly Project[]): TradeRow[] =>
  projects.flatMap((project) => {
    const { projectid, fundid } = project;
    return seedSchemes(project).map(([combid, combname]) => ({ combid, combname, projectid, fundid }));
  });

/** One product in ten may order by files, and not cancel by them. */
export const switchesOf = (fundid: number): string[] =>
  Object.values(fund_info_fundswitch).filter((one) => one !== permit_fo_instr_cancel || fundid % 10 !== 3);

const { permit_fo_instr_cancel } = fund_info_fundswitch;
const SHARES = new Set<string>([marketType.sh, marketType.sz]);

/** The number of a shareholder card. Only exchanges of shares have them. */
export function cardOf(projectid: number, market: string, card = 0): string {
  return SHARES.has(market) ? `${market === marketType.sh ? 'B88' : '089'}${projectid}00${card}` : '';
}

export const cardsOf = ({ projectid }: Pick<Project, 'projectid'>, market: string): string[] =>
  (withTwoCards.has(projectid % 12) ? [0, 1] : [0]).map((card) => cardOf(projectid, market, card));

/** Of each twelve accounts those at the desk for institutions, and the second ones for shares. */
const withTwoCards = new Set([4, 6]);

/**
 * One card for each exchange, or two. The main one tells how much of new issues the account may ask for: `newstkqty` at its
 * exchange, `newstiqty` on the STAR market.
 */
export function shareholderRows(
  projects: readonly Project[],
  quotasOf?: (projectid: number) => Readonly<{ sh: number; sz: number; sti: number }>,
): TradeRow[] {
  return projects.flatMap(({ projectid, fundid }) =>
    [marketType.sh, marketType.sz].flatMap((market) =>
      cardsOf({ projectid }, market).map((secuid, card) => ({
        ...{ projectid, fundid, market, secuid },
        accounttype: card ? shareHolderCardType.fund : shareHolderCardType.stock,
        seat: seatOf({ fundid }, market),
        mainflag: card ? StkHolderMainFlag.other : StkHolderMainFlag.main,
        ...(!card && quotasOf && quotaFields(market, quotasOf(projectid))),
      })),
    ),
  );
}

const quotaFields = (market: string, { sh, sz, sti }: { sh: number; sz: number; sti: number }): TradeRow =>
  market === marketType.sh ? { newstkqty: sh, newstiqty: sti } : { newstkqty: sz };
