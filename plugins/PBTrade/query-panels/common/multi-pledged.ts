/*
 * Prepares the table of bonds pledged under one instruction: which kind of pledge it is, the
 * columns for that kind, the rows, the totals and the cell classes. The kind picks columns and
 * totals, and the order's flag can change both when bonds are exchanged. Rows are filled under the
 * same field names that the columns have as titles, so the two must be changed together.
 */
import {
  add,
  businessProps,
  Dict,
  PBDicts as F,
  formatMoneyDefault,
  isMultiPledgedBond,
  isSZBondLendingAgreement,
  type ListDescription,
  marketType,
  numberOf,
  parseStkid,
  type TradeRow,
  textOf,
} from '@ob/trade';

// The bonds that are pledged under one repo or loan.

type GridColumn = ListDescription['columns'][number];

/** Nothing: of a repo. Of a loan of bonds, or of a repo that is read from a sheet. */
export type PledgeKind = '' | 'bondLend' | 'repurchase_instr_import';

/** What stands behind an instruction where its code doesn't say that. */
export function pledgeKindOf(instr: TradeRow): PledgeKind | undefined {
  if (isSZBondLendingAgreement(textOf(instr[F.FN_BSFLAG]), textOf(instr[F.FN_MARKET]))) return 'bondLend';
  // '' is a valid kind and undefined means that no pledge was recognised, so callers have to
  // compare with undefined and not test for a falsy value.
  return isMultiPledgedBond(instr[F.FN_STKCODE]) ? '' : undefined;
}

const code: GridColumn = { title: F.FN_STKCODE, label: '质押券代码', width: 120 };
const name: GridColumn = { title: F.FN_STKNAME, label: '质押券名称', width: 120 };
const qty: GridColumn = {
  title: F.FN_REPUR_EX_INSTRQTY,
  label: '质押数量',
  width: 160,
  dataType: 'number',
  dataTypeParam: 0,
};
const amount: GridColumn = {
  title: F.FN_REPUR_EX_MATCHAMT,
  label: '成交金额',
  width: 165,
  dataType: 'number',
  dataTypeParam: 2,
};
const property: GridColumn = { title: F.FN_STOCK_PROPERTY, label: '质押券性质', width: 120 };
const direction: GridColumn = { title: F.FN_REPUR_IMPAWN_BS_S, label: '出入质方向', width: 100 };

const columns: Readonly<Record<PledgeKind, readonly GridColumn[]>> = {
  '': [code, name, qty, amount],
  bondLend: [code, name, property, qty],
  repurchase_instr_import: [
    { ...code, width: 70 },
    { title: F.FN_MARKET, label: '交易市场', width: 70 },
    { ...direction, label: '质押方向', width: 70 },
    { ...qty, label: '质押数量(手)', width: 90 },
    { ...amount, label: '成交金额(元)', width: 90 },
    { ...property, label: '质押券性质(深市)', width: 110 },
  ],
};

/**
 * Two business names times three steps make six full texts, such as '质押券变更申报'. They are matched
 * against the text in `businessProps`, so a changed wording there would silently end the match.
 */
const exchanges = new Set(
  ['质押券变更', '到期续作'].flatMap((what) => ['申报', '确认', '拒绝'].map((how) => what + how)),
);
/** Pledges are exchanged for others, or go on under another loan: bonds come in and go out. */
const isExchange = (order: TradeRow) => exchanges.has(businessProps[textOf(order[F.FN_BSFLAG])]?.text ?? '');

/**
 * Without an order no flag matches, and a loan of bonds keeps its four columns.
 */
export const pledgeColumns = (kind: PledgeKind, order: TradeRow = {}): readonly GridColumn[] =>
  kind === 'bondLend' && isExchange(order) ? [...columns.bondLend, direction] : columns[kind];

interface Names {
  stock(market: string, stkcode: string): { readonly name?: unknown } | undefined;
}

export function pledgeRows(bonds: readonly TradeRow[], names: Names): TradeRow[] {
  const properties: Readonly<Record<string, string>> = Dict.stockPropertyCn;
  // `kid` is the position in the list, so a bond that is pledged twice still gets two distinct
  // rows.
  return bonds.map((bond, index) => {
    const own = { market: textOf(bond['market']), stkcode: textOf(bond['stkcode']) };
    // The bond's own fields count only when both are filled; otherwise `stkid` gives the pair, as
    // '019501SS' gives market '1' and code '019501'. If that can't be parsed, the incomplete
    // fields are used as they are.
    const { market, stkcode } = own.market && own.stkcode ? own : (parseStkid(textOf(bond['stkid'])) ?? own);
    return {
      ...{ kid: String(index), [F.FN_STKCODE]: stkcode, [F.FN_STKNAME]: textOf(names.stock(market, stkcode)?.name) },
      ...{ [F.FN_REPUR_EX_INSTRQTY]: numberOf(bond['instrqty']), [F.FN_REPUR_EX_MATCHAMT]: numberOf(bond['instramt']) },
      [F.FN_STOCK_PROPERTY]: properties[textOf(bond['stock_property'])] ?? '',
      [F.FN_REPUR_IMPAWN_BS_S]: numberOf(bond['impawn_bs']) === 1 ? '入质' : '出质',
      [F.FN_MARKET]: market === marketType.sh ? '沪市' : '深市',
    };
  });
}

/** What they are together. Nothing where bonds come in and go out. */
export function pledgeTotals(
  kind: PledgeKind,
  bonds: readonly TradeRow[],
  order: TradeRow = {},
): readonly (readonly [caption: string, value: string])[] {
  // Amounts that are missing or no number count as 0, so one bad bond doesn't spoil the sum.
  const sum = (field: string) => add(0, ...bonds.map((bond) => numberOf(bond[field]) || 0));
  // Has to come before the totals: bonds that come in and bonds that go out would otherwise be
  // added with the same sign.
  if (kind === 'repurchase_instr_import' || (kind === 'bondLend' && isExchange(order))) return [];
  const all = ['质押总数量：', formatMoneyDefault(sum('instrqty'), 0)] as const;
  if (kind === '') return [all, ['总成交金额：', formatMoneyDefault(sum('instramt'))]];
  // The face value is that of the whole order; the bonds carry none that is read here.
  const worth = numberOf(order['total_ticketprice']) || 0;
  return [['质押证券数量：', String(bonds.length)], all, ['质押面值总额：', formatMoneyDefault(worth)]];
}

export const pledgeCellClass = (field: string, row: TradeRow): string => {
  if (field === F.FN_REPUR_EX_INSTRQTY || field === F.FN_REPUR_EX_MATCHAMT) return 'data';
  if (field !== F.FN_REPUR_IMPAWN_BS_S) return 'text-left';
  // Compares with the text that `pledgeRows` writes, so a new wording there has to be made here
  // too, or incoming bonds turn green.
  return row[field] === '入质' ? 'red text-left' : 'green text-left';
};
