/*
 * Checks a client's request to borrow a security and gives back either the values it read or the
 * text of the first refusal; a demand made from such values is turned into a row for display.
 * Projects, securities and trading days are asked of the rules that the caller passes in, and no
 * state is kept here. Inside, days are numbers such as 20261231, which compare in the order of the
 * calendar, and they become text with dashes at the edges.
 */
import { formatDate } from '../../../base/core/common/date';
import { isRecord, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import type { Security } from '../securities';
import type { Project } from '../seed-projects';
import { exchangeOf, LONGEST } from './offers';

// What clients ask the lender for, and what he says of it. A wrong field gets a refusal that names it.

export type DemandStatus = 'WAITING' | 'DISPATCHING' | 'PROCESSING' | 'SUCCESS' | 'FAIL' | 'CANCEL' | 'EXPIRED';

/**
 * The rate is a fraction between 0 and 1, both excluded: 0.08 stands for 8%.
 */
export interface Term {
  readonly days: number;
  readonly rate: number;
}

export interface Wanted {
  readonly project: Project;
  readonly security: Security;
  readonly qty: number;
  /**
   * 0 if the client named no least quantity; the row then shows it empty.
   */
  readonly least: number;
  readonly terms: readonly Term[];
  /** As 20261231. */
  readonly begin: number;
  readonly lastBegin: number | undefined;
}

export interface Demand extends Wanted {
  readonly id: number;
  readonly clientId: string;
  readonly channel: string;
  readonly created: number;
  status: DemandStatus;
  /**
   * While this is empty, the row has no confirm fields at all.
   */
  confirmed: readonly (Term & { qty: number })[];
  /** Steps since it came. */
  age: number;
}

export interface DemandRules {
  readonly today: number;
  isTradeDay(day: number): boolean;
  project(clientId: string): Project | undefined;
  security(code: string): Security | undefined;
}

/** "2026-12-31" as 20261231. */
export function dayIn(text: unknown): number | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(textOf(text)) ?? [];
  // `Date` rolls days over instead of failing: 2026-02-30 becomes 2 March, and as 2 isn't 30 the
  // text is refused.
  const date = new Date(Number(year), Number(month) - 1, Number(day));
  return year && date.getDate() === Number(day) ? Number(year + month + day) : undefined;
}

export const dayText = (day: number): string => String(day).replace(/(\d{4})(\d\d)(\d\d)/, '$1-$2-$3');
export const momentText = (ms: number): string => formatDate('yyyy-MM-dd hh:mm:ss', new Date(ms));

/**
 * Takes digits alone, so 1.5, -1 and 1e3 fail, as does 0. `most` itself is allowed.
 */
export const isWhole = (value: unknown, most: number): boolean =>
  /^\d+$/.test(textOf(value)) && Number(value) > 0 && Number(value) <= most;

/** What is wanted, or what is wrong with it. */
export function readDemand(asked: TradeRow, rules: DemandRules): Wanted | string {
  const { clientId, demandCode, demandNum, leastNum, beginDate, lastBeginDate, demandDurationList } = asked;
  const project = rules.project(textOf(clientId));
  if (!project) return `clientId不存在：${textOf(clientId)}`;
  const security = rules.security(textOf(demandCode));
  if (!security) return `demandCode不在出借范围：${textOf(demandCode)}`;
  // 300 passes, 250 doesn't.
  if (!isWhole(demandNum, 1e9) || Number(demandNum) % 100) return `demandNum应为100的整数倍：${textOf(demandNum)}`;
  const least = textOf(leastNum);
  // An empty text skips this check and ends as 0, which is what `Number('')` gives.
  if (least && !isWhole(least, Number(demandNum))) return `leastNum应为不大于demandNum的整数：${least}`;
  if (asked['orderChannel'] !== 'OBL') return `orderChannel不存在：${textOf(asked['orderChannel'])}`;
  if (!Array.isArray(demandDurationList) || !demandDurationList.length) return 'demandDurationList不能为空';
  const terms: Term[] = [];
  for (const entry of demandDurationList) {
    // An entry that isn't a record is read as an empty one and so is refused for its
    // `durationNum`.
    const { durationType, durationNum, rate }: TradeRow = isRecord(entry) ? entry : {};
    if (!isWhole(durationNum, LONGEST)) return `durationNum应为1至${LONGEST}的整数：${textOf(durationNum)}`;
    if (!textOf(durationType)) return 'durationType不能为空';
    // Written as a negated range so that NaN is refused too; 8 for 8% fails as well.
    if (!(Number(rate) > 0 && Number(rate) < 1)) return `rate应为小数：${textOf(rate)}`;
    terms.push({ days: Number(durationNum), rate: Number(rate) });
  }
  const begin = dayIn(beginDate);
  if (!begin || begin < rules.today || !rules.isTradeDay(begin))
    return `beginDate应为今后的交易日：${textOf(beginDate)}`;
  const lastBegin = textOf(lastBeginDate) ? dayIn(lastBeginDate) : undefined;
  if (textOf(lastBeginDate) && !(lastBegin && lastBegin >= begin)) return `lastBeginDate有误：${textOf(lastBeginDate)}`;
  // Several terms from today need a later last day. If today is 20260302, terms of 7 and 14 days
  // are refused without one and pass with 20260303.
  if (terms.length > 1 && begin === rules.today && (lastBegin ?? begin) === begin)
    return '当日借入一次只能申请一个期限';
  return { project, security, qty: Number(demandNum), least: Number(least), terms, begin, lastBegin };
}

const told = (values: readonly unknown[]) => values.map(String).join(',');

/**
 * Confirmed parts become lists in the same order: 100 for 7 days and 200 for 14 read '100,200' and
 * '7,14', so entries at the same place belong together.
 */
export function demandRow(demand: Demand): TradeRow {
  const { id, clientId, project, security, qty, least, terms, begin, lastBegin, status, channel, created } = demand;
  const { confirmed } = demand;
  return {
    ...{ id, clientId, clientName: project.fundname, exchangeType: exchangeOf(security), demandCode: security.code },
    ...{ demandNum: qty, leastNum: least || '', demandType: 'BORROW', demandMode: 'SINGLE', orderStatus: status },
    ...{ durations: terms.map(({ days }) => days).join(', '), rates: terms.map(({ rate }) => rate).join(', ') },
    ...{ beginDate: dayText(begin), lastBeginDate: lastBegin ? dayText(lastBegin) : null, orderChannel: channel },
    createdDate: momentText(created),
    ...(confirmed.length && {
      confirmDemandNum: told(confirmed.map((one) => one.qty)),
      confirmDurationNum: told(confirmed.map(({ days }) => days)),
      confirmRate: told(confirmed.map(({ rate }) => rate)),
    }),
  };
}
