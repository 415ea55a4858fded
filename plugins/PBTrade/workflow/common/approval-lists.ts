/*
 * Builds the list that an approver sees for one hand and one kind of instruction. approvalList
 * starts from what othersInstructions gives, lays the look of the kind over it and then its own
 * name, filter, columns and sums, so what is spread later wins. summaryOf turns the table of
 * totals into functions that say what a single row adds. A total refers to its sums by name only,
 * which is why both are made from the same label in one loop.
 */
import {
  bsFlagConst as b,
  businessProps,
  codeOrder,
  Dict,
  PBDicts as F,
  type InstrKind,
  instrKinds,
  instrSource,
  type ListDescription,
  type ListTotal,
  current_instr_oper_type_const as operation,
  opTypeConst,
  quantityOfInstr,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { moneyBySide, type TodayListHost } from '../../lists/common/today-orders';
import { approvalColumns, lots } from './approval-columns';
import { type ApprovalKind, approvalKindOf, approvalKinds } from './approval-kinds';
import type { Hand, HandOf } from './hands';
import { answeredColumns, othersInstructions } from './others-instructions';

// What approvers see of each kind of instruction, and what its ticked rows come to.

type List = ListDescription<SearchFilterKey>;

/** How rows of a kind read, where they don't read like shares. */
export const kindLook = (host: RowHost, kind: ApprovalKind) => looks[kind] && instrKinds(host)[looks[kind]];

/**
 * Kinds that are missing here get no look from kindLook, and their list stays as
 * othersInstructions made it.
 */
const looks: Readonly<Partial<Record<ApprovalKind, InstrKind>>> = {
  ...{ ft: 'futures', bt: 'blockTrade', fi: 'fixedIncome', qr: 'quoteRepo', rp: 'repurchase', zqjd: 'bondLending' },
};

/** Cancels, changes and chases by hand add nothing to what is bought or sold. */
function isCounted(row: TradeRow): boolean {
  const type = textOf(row[F.FN_EX_CURRENT_INSTROPERTYPE]);
  if (type === operation.Cancel || type === operation.algoModify) return false;
  const sources = row[F.FN_EX_SOURCE];
  // A chase counts only if its sources are a list that names autoOrder; without such a list it is
  // taken for one by hand.
  return type !== operation.AddOrder || (Array.isArray(sources) && sources.includes(instrSource.autoOrder));
}

type Test = (row: TradeRow) => boolean;
const sideIs = (side: string): Test => {
  const props = businessProps as Readonly<Record<string, { opType: string } | undefined>>;
  // A flag that businessProps doesn't know is neither a buy nor a sale.
  return (row) => props[textOf(row[F.FN_BSFLAG])]?.opType === side;
};
const flagIn = (...flags: readonly string[]): Test => {
  const known = new Set(flags);
  return (row) => known.has(textOf(row[F.FN_BSFLAG]));
};
const [isBuy, isSale] = [sideIs(opTypeConst.Buy), sideIs(opTypeConst.Sale)];
/**
 * Both have totals of their own among the shares and are kept out of what is bought and sold
 * there.
 */
const isRepo = flagIn(b.ZHG, b.NHG);
const lends = (direction: string): Test => {
  const names = Dict.lendingDirection as Readonly<Record<string, unknown>>;
  return (row) => textOf(names[textOf(row[F.FN_BSFLAG])]) === direction;
};

/**
 * `of` picks the rows that add to the total, `needs` those that make it worth telling. `field`
 * tells money from quantity: a quantity is read through quantityOfInstr, whatever the field says.
 */
interface Total {
  readonly label: string;
  readonly of: Test;
  readonly field: string;
  readonly needs?: Test;
}
const qty = (label: string, of: Test, needs?: Test): Total => ({
  label,
  of,
  field: F.FN_INSTRQTY,
  ...(needs && { needs }),
});
const amt = (label: string, of: Test, needs?: Test): Total => ({
  label,
  of,
  field: F.FN_INSTRAMT,
  ...(needs && { needs }),
});

const isTrade: Test = (row) => !isRepo(row);
const bothSides = [
  ...[qty('总买入数量', isBuy), amt('总买入金额', isBuy)],
  ...[qty('总卖出数量', isSale), amt('总卖出金额', isSale)],
];
const [buysOpen, sellsOpen] = [flagIn('1U', '7A', '7E'), flagIn('1W', '7C')];
/**
 * Opening has quantity and money, closing only quantity. A row with flag 1X adds to 总买平数量 and to
 * nothing else here.
 */
const opened = [
  ...[qty('总买开数量', buysOpen), amt('总买开金额', buysOpen), qty('总卖开数量', sellsOpen)],
  ...[amt('总卖开金额', sellsOpen), qty('总买平数量', flagIn('1X', '7F', '7B')), qty('总卖平数量', flagIn('1V', '7D'))],
];

/**
 * The record names each kind, so a new kind doesn't compile until it has totals, be it an empty
 * list that leaves only the count. Among the funds, whatever is neither a buy nor a conversion
 * counts as redeemed.
 */
const totals: Readonly<Record<ApprovalKind, readonly Total[]>> = {
  st: [
    ...bothSides.map((one) => ({ ...one, of: (row: TradeRow) => isTrade(row) && one.of(row), needs: isTrade })),
    ...[amt('总正回购金额', flagIn(b.ZHG), isRepo), amt('总逆回购金额', flagIn(b.NHG), isRepo)],
  ],
  cw: [
    amt('总买入金额', (row) => isBuy(row) && textOf(row[F.FN_BSFLAG]) !== b.JJZH),
    qty('总赎回数量', (row) => !isBuy(row) && textOf(row[F.FN_BSFLAG]) !== b.JJZH),
    qty('总转换数量', flagIn(b.JJZH)),
  ],
  ...{ bt: bothSides, fi: bothSides, so: opened, ft: opened, qr: [], zqsb: [] },
  rp: [amt('总正回购金额', isBuy), amt('总逆回购金额', isSale)],
  zqjd: [qty('总债券借入数量', lends('证券借入')), qty('总债券借出数量', lends('证券借出'))],
};

/**
 * Shares one record with the labels of the totals, so no label may have this name.
 */
const COUNT = 'counted';

function summaryOf(host: TodayListHost, kind: ApprovalKind, hand: Hand): Pick<List, 'sums' | 'totals'> {
  const sums: Record<string, (row: TradeRow) => number> = { [COUNT]: (row) => Number(isCounted(row)) };
  const told: ListTotal[] = [
    {
      label: hand === 'waiting' ? '已选指令条数' : '指令条数',
      sum: COUNT,
      tip: '剔除手工追单、算法参数修改、撤单等指令',
    },
  ];
  for (const { label, of, field, needs } of totals[kind]) {
    const isMoney = field === F.FN_INSTRAMT;
    // what was bought in the end is what was matched
    const isMatched = hand === 'passed' && kind === 'st' && label === '总买入金额';
    // Only the buys of passed shares change over to the matched amount; 总卖出金额 in the same list
    // still adds up FN_INSTRAMT.
    const money = moneyBySide(host, isMatched ? F.FN_MATCHAMT : field);
    // Money of a row on neither side is taken from the field as it is, and counts as 0 where that
    // is no number.
    const amountOf = (row: TradeRow) => {
      if (isMoney && isBuy(row)) return money.buyMoney(row);
      if (isMoney && isSale(row)) return money.saleMoney(row);
      return isMoney ? Number(row[field]) || 0 : quantityOfInstr(row);
    };
    sums[label] = (row) => (isCounted(row) && of(row) ? amountOf(row) : 0);
    // Counts rows and not money: 总买入金额… is the number of counted buys whose money is unrated, and
    // is handed on as `awaited`.
    if (isMoney) sums[`${label}…`] = (row) => Number(isCounted(row) && of(row) && money.unrated(row));
    // With only repos among the shares 总买入数量? comes to 0, and with one buy to 1.
    if (needs) sums[`${label}?`] = (row) => Number(isCounted(row) && needs(row));
    // Goes by the second character of the label: 总买入金额 has 买 and goes up, 总正回购金额 has 正 and gets no
    // colour. A new label must keep its side in that place.
    const colour = isMoney ? { 买: 'up' as const, 卖: 'down' as const }[label[1]!] : undefined;
    told.push({
      label,
      sum: label,
      decimals: isMoney ? 2 : 0,
      ...(isMoney && { awaited: `${label}…` }),
      ...(colour && { colour }),
      ...(needs && { needs: `${label}?` }),
    });
  }
  return { sums, totals: told };
}

/**
 * The two columns of futures go right behind the direction, and all others stay where they are.
 */
const futuresColumns = answeredColumns.flatMap((column) =>
  column.title === F.FN_BSFLAG_S ? [column, ...lots] : column,
);

export function approvalList(host: TodayListHost, handOf: HandOf, hand: Hand, kind: ApprovalKind): List {
  const list = othersInstructions(host, handOf, hand);
  const look = kindLook(host, kind);
  const { sums, totals: told } = summaryOf(host, kind, hand);
  return {
    ...list,
    ...look,
    name: `instr.approve.${hand}.${kind}`,
    // Hand and kind are worked out from the row each time, so a changed record can leave one list
    // and fit another.
    accepts: (row) => handOf(row) === hand && approvalKindOf(row) === kind,
    columns: kind === 'ft' ? futuresColumns : (approvalColumns[kind] ?? answeredColumns),
    orders: { ...list.orders, [F.FN_EX_TRADE_FLAG]: codeOrder(F.FN_BSFLAG) },
    // a cancel stands out whatever it is for
    cellClass: (field, row) =>
      (field === F.FN_EX_CURRENT_INSTROPERTYPE_S ? list : (look ?? list)).cellClass!(field, row),
    sums: { ...list.sums, ...sums },
    ...(told && { totals: told }),
    ...{ areTotalsTicked: hand === 'waiting', areTotalsExported: true },
    exportName: `${{ waiting: '待审批', passed: '已通过', refused: '已拒绝' }[hand]}_${approvalKinds[kind]}`,
  };
}
