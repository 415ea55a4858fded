import {
  applyDetailChannel,
  applyDetailMode,
  applyDetailStatus,
  applyDetailType,
  type Day,
  fractionOf,
  isSameRate,
  listOf,
  type TradeRow,
  textOf,
  writeDay,
} from '@ob/trade';
import { type DurationOption, demandDurationList, OTHERS } from './durations';
import type { LendingDays } from './lending-rules';
import type { LendingDemand, LendingService } from './lending-service';

// What is sent to the lender, and what he has already.

const { WAITING, DISPATCHING, PROCESSING } = applyDetailStatus;
/** Nothing has come of these yet. */
export const openStatuses: readonly string[] = [WAITING, DISPATCHING, PROCESSING];

/** What is asked before the same goes out again, or what nobody could compare. */
export const REPEATED = '存在重复的券源申请，确认是否继续?';
export const UNCHECKED = '未能核对是否有重复的券源申请，确认是否继续?';
export const UNHEARD = '此前相同的券源申请结果未知，可能已受理，确认是否继续?';

export interface Applied {
  readonly id: string;
  readonly clientId: string;
  readonly stkcode: string;
  readonly demandNum: string;
  readonly leastNum: string;
  readonly durations: readonly DurationOption[];
  readonly beginDate: Day;
  readonly lastBeginDate: Day;
}

/**
 * What is wanted for today alone is asked for term by term, of which each may come or not. Otherwise, and as a change of
 * what was asked before, it is one demand.
 */
export function demandsOf(applied: Applied, today: Day): LendingDemand[] {
  const { id, clientId, stkcode, demandNum, leastNum, durations, beginDate, lastBeginDate } = applied;
  const terms = demandDurationList(durations);
  const demand = {
    ...{ id, clientId, demandCode: stkcode, demandNum, leastNum, beginDate: writeDay(beginDate) },
    ...{ lastBeginDate: lastBeginDate && writeDay(lastBeginDate), orderChannel: applyDetailChannel.OBL },
  };
  const isForToday = beginDate === today && (lastBeginDate || beginDate) === today;
  if (id || !isForToday || terms.length < 2) return [{ ...demand, demandDurationList: terms }];
  return terms.map((term) => ({ ...demand, demandDurationList: [term] }));
}

export interface Borrowed {
  readonly clientId: string;
  readonly demandCode: string;
  readonly demandNum: string;
  /** Days. */
  readonly duration: string;
  /** Per cent. */
  readonly rate: string;
  readonly beginDate: Day;
  readonly lastBeginDate?: Day;
  readonly leastNum?: string;
}

const shared = {
  ...{ demandType: applyDetailType.BORROW, orderChannel: applyDetailChannel.OBL, demandMode: applyDetailMode.SINGLE },
} as const;

/** From a sheet. Its fields stand in this order. */
export function importedDemand(row: Borrowed): LendingDemand {
  const { clientId, demandCode, demandNum, duration: durationNum, beginDate, lastBeginDate, leastNum = '' } = row;
  const rate = fractionOf(row.rate);
  const { demandType, orderChannel, demandMode } = shared;
  return {
    ...{ beginDate: writeDay(beginDate), clientId, demandCode },
    ...{ demandDurationList: [{ durationType: OTHERS, durationNum, rate }], demandNum, demandType, orderChannel },
    ...{ demandMode, durationType: OTHERS, durationNum, rate },
    ...{ lastBeginDate: lastBeginDate ? writeDay(lastBeginDate) : null, leastNum, expiredDate: null },
  };
}

/** Of a source that the lender offers. */
export function mergedDemand({ clientId, demandCode, demandNum, duration, rate, beginDate }: Borrowed): LendingDemand {
  return {
    ...{ clientId, ...shared, demandCode, demandNum, leastNum: '' },
    demandDurationList: [{ durationType: OTHERS, durationNum: duration, rate: fractionOf(rate) }],
    ...{
      beginDate: writeDay(beginDate),
      durationNum: '',
      durationTypeBak: '',
      durationBakNum: '',
      rate: '',
      rateBak: '',
    },
    ...{ expiredDate: '', lastBeginDate: '' },
  };
}

const isSameNumber = (one: unknown, other: unknown) => Number(textOf(one)) === Number(textOf(other));
const isOpen = ({ orderStatus }: TradeRow) => openStatuses.includes(textOf(orderStatus));
const isOfSame = (row: TradeRow, code: unknown, qty: unknown) =>
  isOpen(row) && isSameNumber(row['demandCode'], code) && isSameNumber(row['demandNum'], qty);

/** The lender has the same already, or a part that is asked for by itself, and hasn't answered it. */
export function isRepeated(row: TradeRow, applied: Applied, today: Day): boolean {
  const { id, clientId, stkcode, demandNum, durations } = applied;
  if (!isOfSame(row, stkcode, demandNum) || textOf(row['id']) === id || textOf(row['clientId']) !== clientId)
    return false;
  const [days, rates] = [listOf(row['durations']), listOf(row['rates'])];
  const parts = demandsOf(applied, today).map(({ demandDurationList: terms }) => terms);
  return [demandDurationList(durations), ...parts].some(
    (terms) =>
      terms.length === days.length &&
      terms.every(({ durationNum, rate }, at) => isSameNumber(days[at], durationNum) && isSameRate(rates[at], rate)),
  );
}

export interface Repetition {
  readonly clients: readonly string[];
  /** Of one security. */
  readonly code?: string;
  /** That the same has arrived meanwhile, or that nobody knows what became of it; or ''. Asked when the lender has said what he has. */
  doubt(): string;
  /** The same stands there twice by itself. */
  readonly isTwice?: boolean;
  /** A sheet may be chosen once more when all of it has been granted: what was asked for today counts, too. */
  readonly isSheet?: boolean;
  /** An open application asks for the same. */
  isSame(row: TradeRow): boolean;
}

/**
 * Whether what the lender may have already goes to him once more. He is asked what he has, and again after the yes to what nobody
 * knew: he may have taken it by then, or even granted it.
 */
export async function mayBorrowAgain(
  { service, days }: { service: Pick<LendingService, 'queryOpenDemands'>; days: Pick<LendingDays, 'today'> },
  { clients, code, doubt, isTwice = false, isSheet = false, isSame }: Repetition,
  agrees: (question: string) => Promise<boolean>,
): Promise<boolean> {
  const isThere = async (today?: Day) => {
    const { rows, fault } = await service.queryOpenDemands(clients, code ? { code } : {}, today);
    return fault ? undefined : rows.some((row) => isSame({ ...row, orderStatus: WAITING }));
  };
  const isKnown = isTwice || (await isThere(isSheet ? days.today() : undefined));
  const told = isKnown ? REPEATED : doubt();
  if (told === REPEATED) return agrees(told);
  if (isKnown === false && !told) return true;
  if (!(await agrees(told || UNCHECKED))) return false;
  const isBack = (await isThere(days.today())) || doubt() === REPEATED;
  return !isBack || agrees(REPEATED);
}

/** One of its terms is that of the row. */
export function isRepeatedTerm(row: TradeRow, { clientId, demandCode, demandNum, duration, rate }: Borrowed): boolean {
  if (!isOfSame(row, demandCode, demandNum) || textOf(row['clientId']) !== clientId) return false;
  const [days, rates] = [listOf(row['durations']), listOf(row['rates'])];
  return rates.some((one, at) => isSameRate(one, fractionOf(rate)) && isSameNumber(days[at], duration));
}
