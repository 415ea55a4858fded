/*
 * Builds groups of labelled texts out of raw trade rows, either for the rows of one instruction or
 * for one order in options. Each helper returns an empty list when its subject doesn't apply, and
 * both entry functions drop empty groups, so a caller never has to draw one. A chase ends in
 * `chaseItems` on both ways: an instruction carries it as JSON that is parsed and renamed first,
 * an order carries it as an object that is passed on as it is. Names of algorithms and contracts
 * are asked of the host or cache that the caller hands in.
 */
import { safeJSONParse } from '../../core/common/json';
import { LangUtil } from '../../core/common/lang';
import type { OptionContract, TradeCache } from '../../core/common/trade/cache';
import { isAlgoInstr } from '../../core/common/trade/instr-source';
import { groupNameOf } from '../../core/common/trade/instr-texts';
import { getInstrKeyID } from '../../core/common/trade/record-keys';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';
import { businessProps } from '../../core/common/vocabulary/business-props';
import { Dict } from '../../core/common/vocabulary/captions';
import { instr_sub_type_const } from '../../core/common/vocabulary/codes/instructions';
import { common_val, PriceMode } from '../../core/common/vocabulary/codes/orders';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { bsFlagConst } from '../../core/common/vocabulary/trade-types';
import { chaseItems } from './chase-items';

// What holds for all rows of a confirmation stands above them: what a basket is called, what its algorithm was told.

export interface TopInfoItem {
  readonly label: string;
  readonly value: string;
  /** A class word for the value. */
  readonly colour?: string;
}
/** Groups begin on a line of their own. */
export type TopInfo = readonly (readonly TopInfoItem[])[];

export interface TopInfoHost {
  algorithmName(id: string): string;
  /** What the algorithm of an instruction was told. */
  algorithmParams(instr: TradeRow): readonly (readonly [label: string, value: string])[];
}

/** Of rows of one instruction. Those of several have nothing in common that they don't show. */
export function instrTopInfo(host: TopInfoHost, rows: readonly TradeRow[]): TopInfo {
  // No rows give no groups. A single row with another key is enough for the same answer: numbers 7
  // and 8 together yield nothing, even if one of them runs an algorithm.
  const [first] = rows;
  if (!first || rows.some((row) => getInstrKeyID(row) !== getInstrKeyID(first))) return [];
  // The first row speaks for the rest. A basket's id counts only together with its name; failing
  // that, the id of a group is enough.
  const isBasket = Boolean((first[F.FN_BASTKETID] && first[F.FN_BASTKETNAME]) || groupNameOf(first).id);
  // The order here is the order on the screen. The algorithm is looked for in all rows, the chase
  // in the first alone.
  return [isBasket ? basketItems(rows) : [], algorithmItems(host, rows), chasedItems(first)].filter(
    (items) => items.length > 0,
  );
}

function basketItems(rows: readonly TradeRow[]): TopInfoItem[] {
  const [first = {}] = rows;
  // A set, so that equal sides fall together: two rows of `0B` leave one flag and show its
  // caption, while `0B` beside `7A` leaves two and is mixed.
  const flags = new Set(rows.map((row) => textOf(row[F.FN_BSFLAG])));
  const [flag = ''] = flags;
  // A lone flag may itself be the code for mixed sides, so the size of the set doesn't settle it.
  const isMixed = flags.size > 1 || flag === common_val;
  const types: Readonly<Record<string, string>> = Dict.price_type;
  const group = groupNameOf(first);
  // `||` and not `??` below, so that an empty text also falls back to the group's id or name.
  const items = [
    {
      label: '买卖方向',
      value: isMixed ? LangUtil.Lang('MIX_MODE') : (businessProps[flag]?.text ?? ''),
      colour: isMixed ? '' : (businessProps[flag]?.color ?? ''),
    },
    { label: '代码', value: textOf(first[F.FN_BASTKETID] || group.id) },
    { label: '代码名称', value: textOf(first[F.FN_BASTKETNAME] || group.name) },
    { label: '组合名称', value: textOf(first['schemename']) || '无组合' },
    { label: '价格盘口', value: textOf(first[F.FN_EX_PRICETYPE_S]) || (types[textOf(first[F.FN_PRICETYPE])] ?? '') },
  ];
  // Drops lines that have nothing to tell, such as a side without a caption. The portfolio's line
  // stays, since it has a text for none.
  return items.filter(({ value }) => value);
}

/**
 * Takes the first row that belongs to an algorithm, wherever it stands, and puts the host's
 * parameters behind the algorithm's name.
 */
function algorithmItems(host: TopInfoHost, rows: readonly TradeRow[]): TopInfoItem[] {
  const instr = rows.find(isAlgoInstr);
  if (!instr) return [];
  const params = host.algorithmParams(instr).map(([label, value]) => ({ label, value }));
  return [{ label: '算法类型', value: host.algorithmName(textOf(instr[F.FN_STRATEGY_ID])) }, ...params];
}

export function chasedItems(instr: TradeRow): readonly TopInfoItem[] {
  const text = textOf(instr[F.FN_ALGOPARAM]);
  // Both are needed: the subtype of a chase and a text to read it from.
  if (textOf(instr[F.FN_INSTRSUBTYPE]) !== instr_sub_type_const.autoAddOrder || !text) return [];
  // `Object` turns a parsed null into an empty object, on which taking fields apart doesn't throw;
  // the fields are then undefined.
  const { num, interval, params } = Object(safeJSONParse(text)) as TradeRow;
  const { pricemode, pricetype, sz_pricetype, sh_pricetype, bj_pricetype, offsettype, offset } = isRecord(params)
    ? params
    : {};
  // The names in the JSON differ from those that `chaseItems` takes, among them `bj_pricetype`,
  // which goes in as `priceTypeNT`.
  return chaseItems({
    ...{ num, interval, priceMode: pricemode, priceType: pricetype, offsettype, offset },
    ...{ priceTypeSZ: sz_pricetype, priceTypeSH: sh_pricetype, priceTypeNT: bj_pricetype },
  });
}

const locks = new Set<string>([bsFlagConst.ZQSD, bsFlagConst.ZQJS]);

interface OptionNames extends Pick<TradeCache, 'stock'> {
  getStockOption(market: string, stkcode: string): OptionContract | undefined;
}

/** Of an order in options: the contract, how the order is chased, and how it is split. */
export function optionTopInfo(cache: OptionNames, order: TradeRow): TopInfo {
  // Three names in, three texts out, in the same order; the `!` further down tell the compiler
  // just that.
  const [market, stkcode, bsflag] = ['market', 'stkcode', 'bsflag'].map((name) => textOf(order[name]));
  const contract = cache.getStockOption(market!, stkcode!) as TradeRow | undefined;
  // what is locked for a covered call is the share itself
  const name = locks.has(bsflag!)
    ? (cache.stock(market!, stkcode!) as TradeRow | undefined)?.['stkname']
    : contract?.['name'];
  const side = businessProps[bsflag!];
  const chase = order['AutoOrder'];
  const split = order['splitOrderSetting'];
  const modes: Readonly<Record<string, string>> = Dict.price_mode;
  // what stands in its row is what the form was filled with
  const isAtMarket = textOf(order['pricemode']) === PriceMode.MARKET_PRICE;
  // The first group has six items whatever the order holds, so only chase and split can drop out,
  // and the split moves up when there is no chase. An order without a price mode has its split
  // labelled as one at a limit price. With unit 10 and interval 3 the split reads 每单：10 拆单间隔：3.
  return [
    [
      { label: '合约代码', value: stkcode! },
      { label: '合约简称', value: textOf(name) },
      { label: '买卖方向', value: side?.text ?? '', colour: side?.color ?? '' },
      { label: '价格', value: isAtMarket ? (modes[PriceMode.MARKET_PRICE] ?? '') : textOf(order['price']) },
      { label: '固定数量（张）', value: textOf(order['inputNum']) },
      { label: 'FOK', value: order['isFOK'] ? '是' : '否' },
    ],
    isRecord(chase) && Object.keys(chase).length ? chaseItems(chase) : [],
    isRecord(split) && Object.keys(split).length
      ? [
          { label: `${modes[textOf(order['pricemode'] || PriceMode.LIMIT_PRICE)] ?? ''}拆单`, value: '是' },
          { label: '每单', value: textOf(split['unit']) },
          { label: '拆单间隔', value: textOf(split['interval']) },
        ]
      : [],
  ].filter((items) => items.length > 0);
}
