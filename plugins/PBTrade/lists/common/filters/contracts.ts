/*
 * Builds the filters for contracts, reservations and their dates. Those with several choices
 * mostly name a field and leave the comparison to codesFilter, while those with one choice bring
 * their own test, which gets the row, the chosen value and the place of the choice in the options.
 * The date filters work by place, so their tables and options must keep the same order. Today is
 * asked of the host whenever a row is tested, so the limits move on with the day.
 */
import {
  CashType,
  checkFilter,
  codesFilter,
  contractStatus,
  contractType,
  type DayShift,
  Dict,
  dayFilter,
  dayNumber,
  daysUntil,
  extendDetailStatus,
  PBDicts as F,
  type ListFilter,
  movedDay,
  numberOf,
  oneFilter,
  StkHolderMainFlag,
  SYS_PARAMS,
  specialContractStatus,
  type TradeRow,
  textOf,
  uderlying,
} from '@ob/trade';
import type { FilterHost } from './host';
import { optionsOf } from './instructions';

const ALL_STATES = '全部状态';
const contracts = optionsOf(Object.values(contractStatus), Dict.contractStatusCn);
/**
 * Taken from the list above, so order and names stay the same and only the invalid state is
 * missing.
 */
const designated = contracts.filter(({ value }) => value !== contractStatus.invalid);
const cashTypes = Object.values(CashType).map((value) => ({
  ...{ value, label: textOf((Dict.designatedContractTypeCn as Readonly<Record<string, string>>)[value]) },
}));

export function contractFilters(host: FilterHost) {
  // This list decides which counter states are offered and in what order; the dictionary only
  // names them.
  const counterStates = ['1', '2', '4', '5', '6', '8'];
  return {
    constractStatus: codesFilter({
      ...{ index: 'ConstractStatusIdx', name: '合约状态', all: ALL_STATES, isShown: true },
      ...{ options: () => contracts, initial: Object.values(contractStatus), field: F.FN_CONTRACT_STATUS },
    }),
    designatedConstractStatus: codesFilter({
      ...{ index: 'DCStatusIndex', name: '合约状态', all: ALL_STATES, isShown: true },
      ...{ options: () => designated, initial: ['0', '1'], field: F.FN_CONTRACT_STATUS },
    }),
    repurchaseConstractStatus: codesFilter({
      ...{ index: 'repurchaseConstractStatusIdx', name: '合约状态', all: ALL_STATES, isShown: true },
      ...{ options: () => optionsOf(counterStates, Dict.bprConstractStatusCn), field: F.FN_REPUR_BRP_CONTRACT_STATUS },
    }),
    constractType: codesFilter({
      ...{ index: 'constractTypeIndexIdx', name: '合约类型', all: '全部类型', initial: Object.values(contractType) },
      ...{ options: () => optionsOf(Object.values(contractType), Dict.compact_type_name), field: F.FN_CONTRACT_TYPE },
    }),
    contractDetailStatus: codesFilter({
      ...{ index: 'contractDetailStatusIndex', name: '合约状态', all: ALL_STATES, isShown: true, initial: ['0', '1'] },
      options: () => optionsOf(Object.values(extendDetailStatus), Dict.extendDetailStatusCn),
      field: 'refcompact_status',
    }),
    buybackContractStatus: oneFilter({
      ...{ index: 'buybackContractStatusIdx', value: 'buybackContractStatus', name: '合约状态', isShown: true },
      // The choice for all comes first and has no value. The codes follow, so code '0' is at place
      // 1, and the test compares text to keep 0 apart from nothing chosen.
      options: () => [{ label: ALL_STATES }, ...choicesOf(Dict.buybackContractStatusCn)],
      passes: (row, state) => textOf(row[F.FN_BB_STATUS]) === state,
    }),
    uderlyingStatus: oneFilter({
      ...{ index: 'UderlyingStatusIndex', value: 'UderlyingStatus', name: '标的状态', isShown: true },
      options: () => [
        { label: ALL_STATES },
        ...optionsOf(Object.values(uderlying), Dict.target_status as Readonly<Record<string, string>>),
      ],
      // The code may stand anywhere in the row's text: a field holding '1,3' passes for 1 and for
      // 3.
      passes: (row, state) => textOf(row[F.FN_SLO_STATUS]).includes(textOf(state)),
    }),
    designatedConstractType: {
      ...oneFilter({
        ...{ index: 'DCTypeIdx', value: 'DCType', name: '合约类型', isShown: true, initial: 1, hasNoAll: true },
        // There is no choice for all, so place 0 is a real type. The initial place and both
        // defaults must mean the same entry: place 1 has to be PRIVATE_CASH in the order of
        // CashType.
        options: () => cashTypes,
        passes: (row, type) => row[F.FN_CASH_TYPE] === type,
      }),
      defaults: { DCTypeIdx: 1, DCType: CashType.PRIVATE_CASH },
      exported: 'DCType',
    },
    specialContractStatus: oneFilter({
      ...{ index: 'SpecialContractStatusIdx', value: 'specialContractStatus', name: '合约状态', isShown: true },
      options: () => [
        { label: ALL_STATES, value: '-1' },
        ...optionsOf(Object.values(specialContractStatus), Dict.specialContractStatusCn),
      ],
      passes: (row, state) => row[F.FN_REFCOMPACT_STATUS] === state,
    }),
    fundReserveStatus: oneFilter({
      ...{ index: 'fundReserveIndex', value: 'fundReserveStatus', name: '预约状态', isShown: true, hasNoAll: true },
      options: () => reservationStates(host),
      // One choice stands for a group of states, joined by commas. Splitting compares whole codes,
      // so a group of '10,11' does not pass state 1.
      passes: (row, codes) => textOf(codes).split(',').includes(textOf(row['status'])),
    }),
    contractValidDate: oneFilter({
      ...{ index: 'ContractValidDateIdx', value: 'contractValidDate', name: '到期日', isShown: true },
      // The choice for all takes place 0, so each entry of the table is one place further on than
      // its own index.
      options: () => [{ label: '全部到期日', value: '-1' }, ...choicesOfDays(validUntil)],
      passes(row, _key, place) {
        const [today, day] = [host.now(), numberOf(row['valid_date'])];
        // Both ends count. On 31 January 2026 the choice for one month has place 2, reads entry 1
        // and passes 20260131 up to 20260228. Place 0 has no entry in the table and must not get
        // here.
        return dayNumber(today) <= day && day <= dayNumber(movedDay(today, validUntil[place - 1]![2]));
      },
    }),
    contractCreateDate: oneFilter({
      ...{ index: 'ContractCreateDateIdx', value: 'contractCreateDate', name: '创建日', isShown: true },
      options: () => [{ label: '全部创建日', value: '-1' }, ...choicesOfDays(createdSince)],
      // The shifts go backwards and only the earliest day is checked. For today the shift is
      // empty, so the contract must be from today or later.
      passes: (row, _key, place) =>
        numberOf(row['create_date']) >= dayNumber(movedDay(host.now(), createdSince[place - 1]![2])),
    }),
    contractDetailDate: oneFilter({
      ...{ index: 'contractDetailDateIndex', value: 'contractDetailDate', name: '期限', isShown: true },
      options: () => choicesOf(Dict.extendDetailDateCn),
      passes: (row, _key, place) => isDue(row, place, host.now()),
    }),
    designatedConstractOpenDate: dayFilter({
      ...{ field: 'DCOpenDate', name: '开仓日期', isShown: true, isForgotten: true },
      // The chosen day is compared with the order date. It is not kept for the next start, unlike
      // the other choices.
      day: (row) => row[F.FN_ORDERDATE],
    }),
    onlyDisplayMainCard: checkFilter({
      ...{ field: 'isOnlyDisplayMainCardChecked', name: '仅显示主卡', isShown: true },
      passes: (row) => textOf(row[F.FN_EX_MAINFLAG]) === StkHolderMainFlag.main,
    }),
  } satisfies Record<string, ListFilter>;
}

/**
 * The place in this table is what a choice refers to, so a new entry in the middle would change
 * what the later places mean. The third part is the shift from today to the last day that passes.
 */
const validUntil: readonly [string, string, DayShift][] = [
  ['today', '今日到期', {}],
  ['nextMonth', '近一月到期', { months: 1 }],
  ['nextThreeMonth', '近三月到期', { months: 3 }],
  ['nextSixMonth', '近六月到期', { months: 6 }],
  ['nextYear', '近一年到期', { months: 12 }],
];
const createdSince: readonly [string, string, DayShift][] = [
  ['today', '今日新合约', {}],
  ['lastWeek', '近一周创建', { days: -7 }],
  ['lastMonth', '近一月创建', { months: -1 }],
];

/**
 * Object.entries puts whole-number codes first in ascending order, whatever order the dictionary
 * is written in.
 */
function choicesOf(names: object) {
  return Object.entries(names).map(([value, label]) => ({ value, label: textOf(label) }));
}

/**
 * The shift is left out of the options; the tests find it again by place.
 */
function choicesOfDays(days: typeof validUntil) {
  return days.map(([value, label]) => ({ value, label }));
}

/** Each choice counts from tomorrow, but for what ends today. */
function isDue(row: TradeRow, place: number, today: Date): boolean {
  const left = daysUntil(textOf(row['valid_date']), today);
  if (place === 1) return left === 0;
  // Indexed by place: 2 gives three days, 3 gives seven and 4 gives fourteen. The first two
  // numbers only fill up, as place 1 has returned already. Place 5 finds nothing here and goes on
  // to the calendar month below.
  const last = [0, 0, 3, 7, 14][place];
  if (last !== undefined) return left >= 1 && left <= last;
  // A month has no fixed number of days, so the date itself is compared: from 31 January 2026 the
  // last one that passes is 20260228.
  return left >= 1 && numberOf(row['valid_date']) <= dayNumber(movedDay(today, { months: 1 }));
}

/** The firm groups the states, in an order of its own. The first choice passes whatever state it knows. */
function reservationStates(host: FilterHost) {
  const { FUND_RESERVE_STATUS1, FUND_RESERVE_STATUS2, FUND_RESERVE_STATUS3, FUND_RESERVE_STATUS4 } = SYS_PARAMS;
  // The fifth group comes second and the fourth is added last, so the places don't follow the
  // numbers in the names.
  const groups = [FUND_RESERVE_STATUS1, SYS_PARAMS.FUND_RESERVE_STATUS5, FUND_RESERVE_STATUS2, FUND_RESERVE_STATUS3];
  // Joined by commas, the known codes have the same form as the firm's groups, so one test serves
  // all choices.
  const known = host.dict('reservation_status').map(({ value }) => value);
  return [
    { label: '全部预约状态', value: known.join() },
    ...[...groups, FUND_RESERVE_STATUS4].map((id) => {
      // A parameter that the firm has not set still gets its choice, so the places of those after
      // it don't move.
      const { paramname, paramvalue } = host.sysParam(id) ?? {};
      return { label: textOf(paramname).replace('状态范围', ''), value: textOf(paramvalue) };
    }),
  ];
}
