import { Dict } from '../vocabulary/captions';
import { instrSource, marketType, PriceMode, instr_sub_type_const as subType } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { PBDicts } from '../vocabulary/pbdicts';
import { bsFlagConst } from '../vocabulary/trade-types';
import { getAlgoStatus, storedAlgoStatus } from './algo-status';
import * as flags from './flags';
import { filterCombineFunc, filterConditionFunc, filterInstrSource, isAlgoInstr } from './instr-source';
import { calcInstrHedgeStatus } from './instr-status';
import { OriParamValue } from './ori-param-value';
import { detailsOf, type TradeRow, textOf } from './row';

// What an instruction reads as in the columns that no single field fills.

const {
  FN_BASTKETID,
  FN_BASTKETNAME,
  FN_BSFLAG,
  FN_EX_PRICETYPE_S,
  FN_EX_SOURCE,
  FN_FIXIDINCOME_TYPE,
  FN_HEDGEPARAMS,
  FN_INSTRSNO,
  FN_INSTRSOURCE,
  FN_INSTRSUBTYPE,
  FN_LOCAL_GROUP_NAME,
  FN_LOCAL_GROUP_NO,
  FN_MARKET,
  FN_ORI_PARAM_VALUE_INSTR_STK,
  FN_PARAMVALUESTK,
  FN_PRICEMODE,
  FN_PRICETYPE,
  FN_REPUR_EX_ENTRUST_PROP_INSTR,
  FN_STRATEGY_ID,
} = PBDicts;

/** The caption of a code in one of the server's dictionaries, "" when it has none. */
export type DictName = (dict: string, code: string) => string;

/** A basket with its instructions, one of these, or an instruction on its own. */
export type RowLevel = 'parent' | 'child' | 'common';

// Source

/** Sources that are told before others, and before what an algorithm or a chase is called. */
const leading = [instrSource.fileOrder, instrSource.apiConn, instrSource.instrImport];

/** Where an instruction comes from, in one word: 单券, 协议, 文件单 or the name of its algorithm. */
export function instrSourceName(row: TradeRow, name: DictName): string {
  const sources = sourcesOf(row);
  const source = leading.find((code) => sources.includes(code)) ?? sources[0] ?? '';
  const flag = textOf(row[FN_BSFLAG]);
  if (source === instrSource.instr && isAgreed(flag)) return '协议';
  if (isAlgoInstr(row)) return namesOf(row[FN_STRATEGY_ID], (id) => name('QXAlgo_type', id));
  if (flags.isSZBondLendingAgreement(flag, textOf(row[FN_MARKET]))) return '债券借贷';
  return Dict.instr_source_const_cn[source] ?? source;
}

/** The same, with the file or interface that an algorithmic or chased instruction came through: 文件单,TWAP */
export function instrSourceText(row: TradeRow, name: DictName): string {
  const source = textOf(row[FN_INSTRSOURCE]);
  const isImportedChase = textOf(row[FN_INSTRSUBTYPE]) === subType.autoAddOrder && source === instrSource.instrImport;
  const isLed = isAlgoInstr(row) && leading.some((code) => code === source);
  const text = instrSourceName(row, name);
  return isLed || isImportedChase ? `${Dict.instr_source_const_cn[source]},${text}` : text;
}

function sourcesOf(row: TradeRow): string[] {
  const stored = row[FN_EX_SOURCE];
  if (Array.isArray(stored)) return stored.map(textOf);
  return typeof stored === 'string' ? stored.split(',') : filterInstrSource(row);
}

function isAgreed(flag: string): boolean {
  return flags.isAgreementTrade(flag) || flags.isPreferredStockAssign(flag) || flags.isRepurchaseAgreement(flag);
}

function namesOf(codes: unknown, nameOf: (code: string) => string): string {
  return (Array.isArray(codes) ? codes.map(textOf) : textOf(codes).split(',')).map(nameOf).join(',');
}

// Price type

/** Baskets of several price types read 混合. Rows outside baskets have no such text. */
export function priceTypeText(row: TradeRow, level: RowLevel): string | undefined {
  if (level === 'common') return undefined;
  return level === 'parent' && textOf(row[FN_PRICETYPE]) === Constants.common_val ? '混合' : priceTypeOf(row);
}

function priceTypeOf(row: TradeRow): string {
  const type = textOf(row[FN_PRICETYPE]);
  const mode = textOf(row[FN_PRICEMODE]);
  const isCondition = filterConditionFunc(row);
  const stored = isCondition || filterCombineFunc(row) ? storedPriceType(row) : '';
  if (stored) return stored;
  if (!isCondition && flags.isStockOptionFlag(textOf(row[FN_BSFLAG]))) return Dict.stockoption_price_type[type] ?? '';
  // a price that was typed in needs no type
  return mode === PriceMode.LIMIT_PRICE || mode === PriceMode.ANY_PRICE ? '' : (Dict.price_type[type] ?? '');
}

/** What the order panel called the price type when the instruction was placed. */
function storedPriceType(row: TradeRow): string {
  const panel = panelOf(row);
  return textOf((Object.keys(panel).length ? panel : row)[FN_EX_PRICETYPE_S]);
}

const panelOf = (row: TradeRow) =>
  OriParamValue.getVal(row[FN_ORI_PARAM_VALUE_INSTR_STK], OriParamValue.Module.TradePanel);

// Basket

const SALE = 'Sale';

export interface BasketName {
  readonly id: unknown;
  readonly name: unknown;
}

/** The group of an order file, or of a sheet, that became one basket. */
export function groupNameOf(instr: TradeRow): BasketName {
  const isImported = textOf(instr[FN_INSTRSOURCE]) === instrSource.instrImport;
  const { [FN_LOCAL_GROUP_NO]: id, [FN_LOCAL_GROUP_NAME]: name } = isImported ? panelOf(instr) : instr;
  return { id, name };
}

/** What is sold out of all holdings, or out of a scheme's, belongs to no basket that was drawn up. */
export function basketNameOf(instr: TradeRow): BasketName {
  const panel = panelOf(instr);
  if (panel['opType'] === SALE && textOf(panel['templetType']) === '') {
    return panel['schemeid'] ? { id: panel['schemeid'], name: panel['schemename'] } : { id: '0', name: '总仓' };
  }
  const group = groupNameOf(instr);
  return { id: group.id || instr[FN_BASTKETID], name: group.name || instr[FN_BASTKETNAME] || '组合指令' };
}

// Quote type

const AUCTION = '竞价交易';

/** How an instruction meets its counterpart. */
export function quoteTypeText(row: TradeRow): string {
  const flag = textOf(row[FN_BSFLAG]);
  const market = textOf(row[FN_MARKET]);
  const declared = textOf(row[FN_REPUR_EX_ENTRUST_PROP_INSTR]);
  if (flags.isPreferredStockAssign(flag)) return '协议转让';
  if (flags.isFixedIncomeFlag(flag)) return '固收交易';
  if (flags.isBlockTradeFlag(flag)) return '大宗交易';
  if (flags.isSHRepurchaseAgreement(row)) return `上海-${Dict.entrustPropQueryCn[declared] ?? ''}`;
  if (flags.isSZRepurchaseAgreement(row)) {
    return `深圳-${Dict.entrustPropQueryCnSZ[declared] ?? Dict.entrustPropQueryCn[declared] ?? ''}`;
  }
  if (flags.isSZBondLendingAgreement(flag, market)) return `深圳-${Dict.BondLendingEntrustPropsType[flag] ?? ''}`;
  return flags.isNonTrading(flag) || market === marketType.CW ? '非交易类' : AUCTION;
}

export function isAuctionTrade(row: TradeRow): boolean {
  return quoteTypeText(row) === AUCTION;
}

const bondQuoteTypes: Readonly<Record<string, string>> = {
  [bsFlagConst.DZJYB]: '成交申报',
  [bsFlagConst.DZJYS]: '成交申报',
  [bsFlagConst.DJB]: '定价申报',
  [bsFlagConst.DJS]: '定价申报',
  [bsFlagConst.YXB]: '意向申报',
  [bsFlagConst.YXS]: '意向申报',
  [bsFlagConst.HBQRMR]: '互报成交申报',
  [bsFlagConst.HBQRMC]: '互报成交申报',
  [bsFlagConst.QRWTMR]: '互报成交申报',
  [bsFlagConst.QRWTMC]: '互报成交申报',
};

/** The kind of declaration by which a bond is traded. */
export function getBondQuoteType(row: TradeRow): string {
  const flag = textOf(row[FN_BSFLAG]);
  const isPlatform = flag === bsFlagConst.GDSYMR || flag === bsFlagConst.GDSYMC;
  const text = isPlatform ? Dict.FixedIncomeType[textOf(row[FN_FIXIDINCOME_TYPE])] : bondQuoteTypes[flag];
  return text ?? '';
}

// Number

/** The number of an instruction, and whether what it left unmatched was placed again (shown as 已补). */
export function instrNumber(row: TradeRow, level: RowLevel): { sno: unknown; reissued: boolean } {
  const details = level === 'parent' ? detailsOf(row) : [];
  const [first = row] = details;
  return { sno: first[FN_INSTRSNO], reissued: details.length ? details.every(isReissued) : isReissued(row) };
}

/** The back end marks an instruction whose rest was placed again in its parameters. */
export function isReissued(row: TradeRow): boolean {
  const params = textOf(row[FN_PARAMVALUESTK]);
  return params.includes('"chased"') && textOf(OriParamValue.getVal(params)['chased']) === '1';
}

// Algorithm status

/** The status of the hedge, the algorithm or the automatic chase that works on an instruction. */
export function algoStatusText(row: TradeRow, name: DictName): string {
  const hedge = row[FN_HEDGEPARAMS] ? calcInstrHedgeStatus(row) : undefined;
  if (hedge !== undefined) return Dict.hedgeStrategyStatusCn[hedge] ?? '';
  const algo = getAlgoStatus(row);
  if (algo === Constants.instr_QXAlgo_status_enum.mixinfinally) return '算法已终结';
  return algo ? name('instr_QXAlgo_status', algo) : (Dict.instr_algo_status_cn[storedAlgoStatus(row)] ?? '');
}
