/*
 * Builds the filters for instructions and for orders. Plain ones compare a field with the chosen
 * codes; the others first work out something about the row, such as how far it has got, where it
 * came from or whether it can still be cancelled. The helpers below the filters do that from the
 * row alone, but for the right to cancel, which also needs the user. Options from the firm's
 * dictionaries are read through the host when asked for, while those from constants are made once.
 */
import {
  bsFlagConst,
  Constants,
  cancellableOrderStatuses,
  checkFilter,
  codesFilter,
  Dict,
  entrustProp,
  ex_instr_status_const as exStatus,
  PBDicts as F,
  type FilterOption,
  filterCancelData,
  InstrCompleteStatus,
  instr_status_const,
  instrSource,
  type ListFilter,
  MatchExcuteStatus,
  numberOf,
  OriParamValue,
  oneFilter,
  type RowTest,
  type TradeRow,
  textFilter,
  textOf,
} from '@ob/trade';
import type { FilterHost } from './host';

const ALL_STATES = '全部状态';

/** The codes with what they are called, in the order given. */
export function optionsOf(codes: readonly unknown[], names: Readonly<Record<string, unknown>>): FilterOption[] {
  return codes.map((code) => ({ value: textOf(code), label: textOf(names[textOf(code)]) }));
}

/**
 * Only these states are offered, in this order; a row in another one can't be picked by a choice
 * of its own.
 */
const shownStates = [
  ...[exStatus.NotApprove, exStatus.NotExec, exStatus.NotOrder, exStatus.OrderComplete, exStatus.canceled],
  ...[exStatus.ApproveReject, exStatus.ExecReject, exStatus.OrderFail, exStatus.AllMatch],
];

export function instructionFilters(host: FilterHost) {
  const matchStates = () => host.dict('match_status').filter(({ value }) => !['M', 'R', 'U'].includes(textOf(value)));
  return {
    exInstrStatus: codesFilter({
      ...{ index: 'exInstrStatusIndex', name: '指令状态', all: ALL_STATES, isShown: true },
      options: () => optionsOf(shownStates, Dict.ex_instr_status_cn),
      ...{ field: F.FN_EX_INSTRSTATUS, isCondition: true },
      // Besides testing rows, the choice is passed on under this name, as an array made from the
      // set.
      also: (codes) => ({ exInstrStatus: [...codes] }),
    }),
    instrMatchStatus: codesFilter({
      ...{ index: 'instrMatchStatusIndex', name: '成交类型', all: '全部类型', isShown: true },
      ...{ options: matchStates, field: F.FN_MATCHTYPE },
    }),
    instrCompleteStatus: codesFilter({
      ...{ index: 'instrCompleteStatusIndex', name: '完成情况', all: '全部完成情况' },
      options: () => completeStates,
      // A row can be in several of these states or in none, so one match with the choice is
      // enough.
      of: (codes) => (row) => completionsOf(row).some((state) => codes.has(state)),
    }),
    instrMatchCase: codesFilter({
      ...{ index: 'instrMatchCaseIndex', name: '成交情况', all: '全部成交情况' },
      ...{ options: () => host.dict('match_complete_status'), field: F.FN_MATCHEXECUTESTATUS2 },
    }),
    instrMatchType: codesFilter({
      ...{ index: 'instrMatchTypeIndex', name: '申报类型', all: '全部申报类型' },
      options: () => declarations,
      of(codes) {
        // Chosen codes become names and rows are compared by name. Thus a choice of BPB also
        // passes a row with BPH, as both are called the same. The set is made once per choice, not
        // per row.
        const names = new Set([...codes].map((code) => Dict.entrustPropQueryCn[code]));
        return (row) => names.has(Dict.entrustPropQueryCn[textOf(row[F.FN_REPUR_EX_ENTRUST_PROP_INSTR])]);
      },
    }),
    instrNo: textFilter({
      ...{ field: 'instrNo', name: '指令编号', placeholder: '指令编号查找' },
      of: (row) => [row[F.FN_INSTRSNO]],
    }),
    instrSource: sources('instrSource', ({ value }) => !notOffered.has(value)),
    instrStSource: sources('instrStSource', ({ value }) => !notOffered.has(value) && !notOfStocks.has(value)),
    instrFtSource: sources('instrFtSource', ({ value }) => ofFutures.has(value)),
    instrSubType: oneFilter({
      ...{ index: 'instrSubTypeIndex', value: 'instrSubType', name: '指令类别' },
      options: () => labels('全部', [subTypes['1'], subTypes['2']]),
      // The chosen value is the label itself, so the row's code is translated before comparing.
      passes: (row, label) => subTypes[textOf(row[F.FN_INSTRSUBTYPE])] === label,
    }),
    hedgeStrategyStatus: oneFilter({
      ...{ index: 'hedgeStrategyStatusIndex', value: 'hedgeStrategyStatus', name: '策略状态', isShown: true },
      options: () => [{ label: ALL_STATES }, ...hedgeStates],
      passes(row, state) {
        const { status } = hedgeOf(row[F.FN_HEDGEPARAMS]);
        // State 0 is a real one, so the check is for undefined and not for falsy. Comparing as
        // text lets the number 0 match '0'.
        return status !== undefined && textOf(status) === textOf(state);
      },
    }),
    allowCancelOrder: checkFilter({
      ...{ field: 'isAllowCancelOrderCheck', name: '仅显示可撤指令', isShown: true },
      passes: (row) => mayBeCancelled(row, host.uid()),
    }),
    connectIntention: checkFilter({
      ...{ field: 'isConnectIntention', name: '关联投资建议', initial: true, isShown: true },
      passes(row) {
        // The advice is asked for at each test, so the filter follows the order form. While there
        // is none, all rows pass, even though the box is ticked at first.
        const followed = textOf(host.adviceNumber());
        return !followed || textOf(row[F.FN_ADVICESNO]) === followed;
      },
    }),
  } satisfies Record<string, ListFilter>;
}

export function labels(first: string, others: readonly (string | undefined)[]) {
  // The first choice has no value and means all; each of the others uses its label as its value.
  return [{ label: first }, ...others.map((label) => ({ label: label ?? '', value: label }))];
}

const subTypes = Dict.instr_sub_type_const_cn as Readonly<Record<string, string>>;
const hedgeStates = Object.entries(Dict.hedgeStrategyStatusCn).map(([code, label]) => ({
  value: Number(code),
  label: textOf(label),
}));

function hedgeOf(params: unknown): TradeRow {
  // The parameters may have been read already or may still be text. The caller takes status from
  // the result, so text that can't be read must lead to a missing status.
  return typeof params === 'object' && params !== null ? (params as TradeRow) : OriParamValue.getVal(params);
}

// How far

const { UnfinishedAndPendingOrder, UnfinishedNoPendingOrder, FinishedAndMatched, FinishedAndRevoked } =
  InstrCompleteStatus;
const completeStates: FilterOption[] = [
  { value: UnfinishedAndPendingOrder, label: '未完成有挂单' },
  { value: UnfinishedNoPendingOrder, label: '未完成无挂单' },
  { value: FinishedAndMatched, label: '已完成全部成交' },
  { value: FinishedAndRevoked, label: '已完成已撤销' },
];

function completionsOf(row: TradeRow): string[] {
  const state = textOf(row[F.FN_INSTRSTKSTATUS]);
  const isMatched = textOf(row[F.FN_MATCHEXECUTESTATUS2]) === MatchExcuteStatus.complete;
  // A missing or unreadable quantity counts as 0, otherwise the comparisons with NaN below would
  // all fail.
  const [ordered, matched] = [numberOf(row[F.FN_ORDERQTY]) || 0, numberOf(row[F.FN_MATCHQTY]) || 0];
  const isValid = state === instr_status_const.valid;
  // what is ordered for an amount has no quantity that could be open
  const isThrownOut = textOf(row[F.FN_EX_INSTRSTATUS]) === exStatus.OrderFail;
  // Without a quantity the number of orders has to tell. One order, not matched and not failed, is
  // out; with the state OrderFail it is not, and the row then counts as having nothing pending, 0
  // ordered being equal to 0 matched.
  const isOut = !numberOf(row[F.FN_INSTRQTY]) && numberOf(row[F.FN_ORDER_COUNTS]) > 0 && !isMatched && !isThrownOut;
  const found: string[] = [];
  // With 500 ordered and 200 matched, 300 are pending. While it is being cancelled, an instruction
  // counts as pending whatever its quantities are.
  if ((isValid && (ordered > matched || isOut)) || state === instr_status_const.cancelling) {
    found.push(UnfinishedAndPendingOrder);
  }
  if (isValid && ordered === matched && !isMatched && !isOut) found.push(UnfinishedNoPendingOrder);
  // These two don't exclude each other: a cancelled row that is also marked as fully matched gets
  // both.
  if (isMatched) found.push(FinishedAndMatched);
  if (state === instr_status_const.canceled) found.push(FinishedAndRevoked);
  return found;
}

// Where from

const p = entrustProp;
/** One of each name: it stands for all declarations that are called so. */
const declarations = optionsOf(
  [
    ...[p.XYHGYXSB, p.XYHGCJSB, p.XYHGDQXZ, p.XYHGJCZY, p.XYHGHQSB, p.XYHGTQZZ, p.XYHGDQQR, p.XYHGCQSBQR],
    ...[p.XYHGCQSBJJ, p.XYHGDQXZQR, p.XYHGDQXZJJ, p.XYHGJCZYQR, p.XYHGJCZYJJ, p.XYHGCSJY, p.XYHGHQSBQR],
    ...[p.XYHGHQSBJJ, p.XYHGTQZZQR, p.XYHGHGGHJY, p.XYHGTQZZJJ],
  ],
  Dict.entrustPropQueryCn,
).filter(({ label }, at, all) => all.findIndex((other) => other.label === label) === at);

const allSources = optionsOf(Object.values(instrSource), Dict.instr_source_const_cn);
/**
 * The general and the stock filter leave these out. The futures filter works the other way round
 * and offers only what its own set names.
 */
const notOffered = new Set<unknown>([instrSource.universal, instrSource.innertype_fix, instrSource.schemestock]);
const notOfStocks = new Set<unknown>([instrSource.futures, instrSource.simpleOrder]);
const ofFutures = new Set<unknown>([instrSource.futures, instrSource.hedge, instrSource.fileOrder]);

function sources(key: string, isOffered: (option: FilterOption) => boolean) {
  // The options come from constants, so they are picked once here and not at each request.
  const options = allSources.filter(isOffered);
  return codesFilter({
    ...{ index: `${key}Idx`, name: '指令类型', all: '全部指令类型' },
    options: () => options,
    of: comesFrom,
  });
}

/** What came from a file is shown only to who asks for files, whatever else it is. */
function comesFrom(codes: ReadonlySet<string>): RowTest {
  return (row) => {
    const derived = row[F.FN_EX_SOURCE];
    const kinds = Array.isArray(derived) ? derived.map(textOf) : [];
    // This comes first because the raw source in the next line could otherwise let a file's row
    // in: kinds F and a with only a chosen are refused here.
    if (kinds.includes(instrSource.fileOrder) && !codes.has(instrSource.fileOrder)) return false;
    // All derived kinds must be chosen, or else the raw source. A row without derived kinds
    // passes, as every is true for an empty array.
    return kinds.every((kind) => codes.has(kind)) || codes.has(textOf(row[F.FN_INSTRSOURCE]));
  };
}

// What can be cancelled

const reservations = new Set<string>([
  ...[bsFlagConst.YYQRSG, bsFlagConst.YYQRQX, bsFlagConst.YYQRRG, bsFlagConst.YYSH, bsFlagConst.YYSHQX],
]);
/**
 * In these states the answer is yes without asking about the user; any other state is left to
 * filterCancelData.
 */
const stillOpen = new Set<string>([
  ...[exStatus.valid, exStatus.NotApprove, exStatus.NotExec, exStatus.OrderComplete],
  ...[exStatus.ExecComplete, exStatus.OrderFail],
]);

function mayBeCancelled(row: TradeRow, uid: unknown): boolean {
  const [wanted, matched] = [numberOf(row[F.FN_INSTRQTY]) || 0, numberOf(row[F.FN_MATCHQTY]) || 0];
  const state = textOf(row[F.FN_EX_INSTRSTATUS]);
  // Something must be left to cancel: 300 of 1000 matched goes on, 1000 of 1000 does not. With
  // both at 0, as when ordering for an amount, it goes on too.
  if (!(matched < wanted || (!matched && !wanted))) return false;
  // This must come before the next line, because OrderComplete is among the open states and would
  // let these reservations through.
  if (reservations.has(textOf(row[F.FN_BSFLAG])) && state === exStatus.OrderComplete) return false;
  return stillOpen.has(state) || filterCancelData(row, uid);
}

// Orders

const { common_val: UNFINISHED } = Constants;
const { completeRevoke, complete, wasteOrder } = Constants.order_status_const;
const finished = new Set<string>([completeRevoke, complete, wasteOrder]);

export function orderFilters(host: FilterHost) {
  // The three lists share the test but keep their choices under separate names, so choosing in one
  // leaves the others alone.
  const states = (index: string) =>
    codesFilter({
      ...{ index, name: '委托状态', all: ALL_STATES, isShown: true },
      options: () => host.dict('order_status'),
      of(codes) {
        // As the sole choice, this code means whatever is not finished: states 2 and s1 pass, 8
        // and 9 don't. Next to other codes it is compared like any of them.
        const isUnfinished = codes.size === 1 && codes.has(textOf(UNFINISHED));
        return ({ [F.FN_ORDERSTATUS]: state }) =>
          isUnfinished ? !finished.has(textOf(state)) : codes.has(textOf(state));
      },
    });
  return {
    ipoOrderStatus: states('ipoOrderIndex'),
    blackTradeOrderStatus: states('blackTradeOrderIndex'),
    instrOrderStatus: states('instrOrderIndex'),
    canCancelOrder: checkFilter({
      ...{ field: 'isCanCancelOrderCheck', name: '仅显示可撤委托', isShown: true },
      passes: (row) => cancellableOrderStatuses.has(textOf(row[F.FN_ORDERSTATUS])),
    }),
  } satisfies Record<string, ListFilter>;
}
