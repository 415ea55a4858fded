import { add, div, round, sub } from '../../core/common/decimal';
import { formatQty } from '../../core/common/format';
import { isAgreedAtRate, isRepoTrade, isStockOptionFlag } from '../../core/common/trade/flags';
import {
  getCurrentProcessor,
  getFlowPoint,
  getFlowPointPost,
  getFlowText,
  getPreProcessor,
} from '../../core/common/trade/flow-point';
import {
  algoStatusText,
  basketNameOf,
  getBondQuoteType,
  instrNumber,
  instrSourceText,
  priceTypeText,
  quoteTypeText,
} from '../../core/common/trade/instr-texts';
import { isFtMarket } from '../../core/common/trade/markets';
import { calcMinstrStatus } from '../../core/common/trade/multi-instr';
import { getBsflagColor, getBsflagName, getStkName } from '../../core/common/trade/record-display';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { isHKMarket } from '../../core/common/trade/security-kinds';
import { captionIn, Dict } from '../../core/common/vocabulary/captions';
import { instr_status_const as status } from '../../core/common/vocabulary/codes';
import { Constants } from '../../core/common/vocabulary/constants';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { ValueOf } from './list-look';
import { progressOf } from './progress';
import { accountValues, currencyWord, type RowHost, yuanOf } from './row-host';

// What lists show of an instruction, by field. Every page that shows instructions takes its columns' values from here.

type Captions = Readonly<Record<string, string>>;

/** An instruction by itself, or inside a basket. */
export function instrValues(host: RowHost): Readonly<Record<string, ValueOf>> {
  return {
    ...accountValues(host),
    [F.FN_INSTRSNO_S]: (row: TradeRow) => {
      const { sno, reissued } = instrNumber(row, 'child');
      return reissued ? `${textOf(sno)} 已补` : sno;
    },
    [F.FN_DIRECTTIME_S]: (row: TradeRow) => row[F.FN_DIRECTTIME],
    [F.FN_STKNAME]: getStkName,
    [F.FN_BSFLAG_S]: (row: TradeRow) => getBsflagName(row, 'instr'),
    [F.FN_MARKET_S]: captionIn(Dict.MarketCn, F.FN_MARKET),
    [F.FN_EX_TRADE_MARKET]: captionIn(Dict.MarketCn, F.FN_MARKET),
    [F.FN_EX_SOURCE]: (row: TradeRow) => instrSourceText(row, host.dict),
    [F.FN_EX_QUOTE_TYPE]: quoteTypeText,
    [F.FN_BOND_QUOTE_TYPE]: getBondQuoteType,
    [F.FN_EX_PRICEMODE_S]: captionIn(Dict.price_mode, F.FN_PRICEMODE),
    [F.FN_EX_PRICETYPE_S]: (row: TradeRow) => priceTypeText(row, 'child'),
    [F.FN_MATCHQTY_INSTRQTY]: (row: TradeRow) => progressOf(row[F.FN_MATCHQTY], row[F.FN_INSTRQTY]),
    [F.FN_MATCHAMT_S]: (row: TradeRow) => row[F.FN_MATCHAMT],
    // none before the first trade, which the firm tells as 0
    [F.FN_AVG_MATCHPRIVE]: (row: TradeRow) => numberOf(row[F.FN_AVG_MATCHPRIVE]) || '',
    [F.FN_INSTRFROZEN_BAL_S]: (row: TradeRow) => row[F.FN_INSTRFROZEN_BAL],
    [F.FN_EX_NO_EXEC_COUNT]: notOrdered,
    [F.FN_EX_NO_EXEC_COUNT_S]: notOrdered,
    [F.FN_EX_EXEC_PROCESS]: (row: TradeRow) =>
      `${formatQty(row[F.FN_ORDERQTY] || 0)}/${formatQty(row[F.FN_INSTRQTY] || 0)}`,
    [F.FN_EX_INSTRSTATUS_S]: captionIn(Dict.ex_instr_status_cn, F.FN_EX_INSTRSTATUS),
    [F.FN_INSTRTYPE_S]: captionIn(Dict.instr_sub_type_const_cn, F.FN_INSTRSUBTYPE),
    [F.FN_CONFIRMSTATUS_S]: captionIn(Dict.confirm_status, F.FN_CONFIRMSTATUS),
    [F.FN_DISTRIBUTESTATUS_S]: captionIn(Dict.distribute_status, F.FN_DISTRIBUTESTATUS),
    [F.FN_EX_CURRENT_INSTROPERTYPE_S]: captionIn(Dict.current_instr_oper_type, F.FN_EX_CURRENT_INSTROPERTYPE),
    [F.FN_EX_ALGOSTATUS_S]: (row: TradeRow) => algoStatusText(row, host.dict),
    [F.FN_EX_FLOWTYPE_S]: (row: TradeRow) => getFlowText(row) ?? '',
    [F.FN_EX_FLOWPOINT_S]: (row: TradeRow) =>
      (Dict.postCn as Captions)[getFlowPointPost(row[F.FN_FLOWTYPE], getFlowPoint(row))] ?? '',
    [F.FN_EX_CURRENT_PROCESSOR]: (row: TradeRow) => getCurrentProcessor(getFlowPoint(row), row),
    [F.FN_EX_PREVIOUS_PROCESSOR]: (row: TradeRow) => getPreProcessor(getFlowPoint(row), row),
    [F.FN_SCHEMENAME]: (row: TradeRow) => row[F.FN_SCHEMENAME] || '无组合',
    [F.FN_EXCHANGECODE]: (row: TradeRow) => fundAfter(row).code,
    [F.FN_EXCHANGENAME]: (row: TradeRow) => fundAfter(row).name,
  };
}

/** The fund that a conversion ends in. Pushes have other names for it than answers. */
export const fundAfter = (row: TradeRow) => ({
  code: row[F.FN_EXCHANGECODE] || row[F.FN_OTHERSTKCODE],
  name: row[F.FN_EXCHANGENAME] || row[F.FN_OTHERSTKNAME],
});

/**
 * What was paid for a piece. Amounts of futures and options are those of what their contracts stand for, and repos have a
 * rate for their price: there the firm alone knows it.
 */
export function averagePrice(row: TradeRow, decimals = 4): unknown {
  const [flag, market] = [textOf(row[F.FN_BSFLAG]), textOf(row[F.FN_MARKET])];
  if (isFtMarket(market) || isStockOptionFlag(flag) || isRepoTrade(flag) || isAgreedAtRate(flag, market)) {
    return numberOf(row[F.FN_AVG_MATCHPRIVE]) || '';
  }
  const [amount, matched] = [numberOf(row[F.FN_MATCHAMT]), numberOf(row[F.FN_MATCHQTY])];
  return matched ? round(div(amount || 0, matched), decimals) : '';
}

/** What is not ordered yet. */
export function notOrdered(row: TradeRow): number {
  return Math.max(0, sub(numberOf(row[F.FN_INSTRQTY]) || 0, numberOf(row[F.FN_ORDERQTY]) || 0));
}

const statusColors = new Map<string, string>([
  ...[status.AllMatch, status.settle, status.ExecComplete].map((code) => [code, 'green'] as const),
  ...[status.ApproveReject, status.ExecReject, status.confirmRejected, status.dispatchRejected].map(
    (code) => [code, 'red'] as const,
  ),
  ...[status.OrderFail, status.ExecFail].map((code) => [code, 'red'] as const),
  [status.canceled, 'gray'],
]);

/** The colour of a value: of the side, of how far it has come, or of what names it. */
export function instrColor(field: string, row: TradeRow): string {
  switch (field) {
    case F.FN_STKCODE:
    case F.FN_STKNAME:
      return 'yellow1';
    case F.FN_MATCHQTY:
      return 'highlight';
    case F.FN_DIRECTTIME_S:
    case F.FN_INSTRSNO_S:
    case F.FN_REMARK:
      return 'gray';
    case F.FN_BSFLAG_S:
    case F.FN_REPUR_ENTRUST_BS:
      return getBsflagColor(row, 'instr') || 'white';
    case F.FN_EX_INSTRSTATUS_S:
      return statusColors.get(textOf(row[F.FN_EX_INSTRSTATUS])) ?? 'yellow';
    default:
      return 'white';
  }
}

const numbers = new Set<string>([
  ...[F.FN_INSTRPRICE, F.FN_MATCHQTY, F.FN_INSTRFROZEN_BAL, F.FN_INSTRQTY, F.FN_INSTRQTY_S],
  ...[F.FN_MATCHAMT, F.FN_MATCHAMT_S, F.FN_ORDERQTY, F.FN_INSTRAMT, F.FN_AVG_MATCHPRIVE, F.FN_EX_NO_EXEC_COUNT],
  ...[F.FN_ORDERAMT, F.FN_HS_CLEARAMT, F.FN_HS_CLEARFEE, F.FN_ACCRUED_INTR, F.FN_MATCHQTY_INSTRQTY],
]);

/** Colour and place of a cell in a list of instructions. */
export function instrCellClass(field: string, row: TradeRow): string {
  if (field === F.FN_EX_EXEC_PROCESS) return 'white text-right';
  return `${instrColor(field, row)} ${numbers.has(field) ? 'data' : 'text-left'}${currencyWord(field, row)}`;
}

const wholes = new Set<string>([F.FN_EX_SOURCE, F.FN_TRANSLOCATION_LIST]);

/** A basket, by the instructions inside it and their sums. It has no price of its own. */
export function instrGroupValues(host: RowHost) {
  const values = instrValues(host);
  return (members: readonly TradeRow[], sums: Readonly<Record<string, number>>): TradeRow => {
    const [first = {}] = members;
    const plain = Object.entries(first).filter(([field, value]) => typeof value !== 'object' || wholes.has(field));
    const group: TradeRow = { ...Object.fromEntries(plain), instrDetail: members };
    Object.assign(group, calcMinstrStatus(group), sums);
    const dollars = members.map((row) => textOf(row[F.FN_MARKET])).filter(isHKMarket);
    // dollars and yuan have no sum, but at the rate of a day that is known
    const isMixed = dollars.length > 0 && dollars.length < members.length;
    const isUnsummed = isMixed && !dollars.every((market) => host.yuanFor?.(market, false));
    if (isMixed) {
      for (const field of [F.FN_INSTRAMT, F.FN_MATCHAMT])
        group[field] = isUnsummed ? '' : add(0, ...members.map(yuanOf(host, field)));
    }
    const basket = basketNameOf(group);
    return {
      ...group,
      ...Object.fromEntries(ofWhole.map((field) => [field, values[field]!(group)])),
      ...{ [F.FN_STKCODE]: basket.id, [F.FN_STKNAME]: basket.name, [F.FN_REMARK]: '' },
      [F.FN_INSTRSNO_S]: instrNumber(group, 'parent').sno,
      [F.FN_BSFLAG_S]: textOf(group[F.FN_BSFLAG]) === Constants.common_val ? '混合' : getBsflagName(group, 'instr'),
      [F.FN_EX_PRICETYPE_S]: priceTypeText(group, 'parent'),
      // the clearing amount is there only after the day, and what the first has paid isn't the others' price
      [F.FN_AVG_MATCHPRIVE]: isUnsummed ? '' : averagePrice({ ...group, [F.FN_AVG_MATCHPRIVE]: '' }),
      [F.FN_INSTRPRICE]: '',
    };
  };
}

/** What a basket says as an instruction does. */
const ofWhole = [
  ...[F.FN_FUNDNAME_PROJECTNAME, F.FN_DIRECTTIME_S, F.FN_MATCHQTY_INSTRQTY, F.FN_EX_INSTRSTATUS_S, F.FN_EX_PRICEMODE_S],
  ...[F.FN_EX_SOURCE, F.FN_EX_CURRENT_INSTROPERTYPE_S, F.FN_EX_FLOWTYPE_S, F.FN_EX_FLOWPOINT_S, F.FN_SCHEMENAME],
  ...[F.FN_EX_CURRENT_PROCESSOR, F.FN_EX_PREVIOUS_PROCESSOR, F.FN_EX_ALGOSTATUS_S, F.FN_MATCHAMT_S, F.FN_INSTRTYPE_S],
  ...[
    F.FN_EX_EXEC_PROCESS,
    F.FN_INSTRFROZEN_BAL_S,
    F.FN_EX_NO_EXEC_COUNT,
    F.FN_EX_NO_EXEC_COUNT_S,
    F.FN_EX_QUOTE_TYPE,
    F.FN_CUSTID_S,
  ],
  F.FN_EX_FUNDACCT,
];

/** What a basket's row adds up of its instructions. */
export const instrGroupSums: readonly string[] = [
  ...[F.FN_INSTRQTY, F.FN_INSTRAMT, F.FN_INSTRFROZEN_BAL, F.FN_ORDERQTY, F.FN_MATCHQTY, F.FN_MATCHAMT],
  ...[F.FN_HS_CLEARFEE, F.FN_HS_CLEARAMT],
];
