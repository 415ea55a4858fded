/*
 * Sorts instructions into the approver's lists and says in words how many there are of each. The
 * keys of approvalKinds give both the type and the order of the tabs. approvalKindOf returns at
 * the first test that fits, so the order of its tests is part of the rule; countsByKind relies on
 * it for each row.
 */
import {
  bondPledge,
  bondPutOption,
  PBDicts as F,
  instrSource,
  isBlockTradeFlag,
  isFixedIncomeFlag,
  isFtMarket,
  isHedge,
  isPreferredStockAssign,
  isQuoteRepoTrade,
  isRepurchaseAgreement,
  isStockOptionFlag,
  isSZBondLendingAgreement,
  marketType,
  type TradeRow,
  textOf,
} from '@ob/trade';

// The lists in which approvers find instructions, in the order of their tabs.

export const approvalKinds = {
  ...{ st: '股票', ft: '期货', bt: '大宗交易', fi: '固定收益', qr: '报价回购' },
  ...{ rp: '协议回购', so: '股票期权', cw: '场外基金', zqjd: '债券借贷', zqsb: '证券申报' },
} as const;
export type ApprovalKind = keyof typeof approvalKinds;
export const kindsInOrder = Object.keys(approvalKinds) as readonly ApprovalKind[];

const declared = new Set<string>([...bondPutOption, ...bondPledge]);

/** Each instruction is in one list. The legs of a hedge stay together, among the shares. */
export function approvalKindOf(row: TradeRow): ApprovalKind {
  const [flag, market] = [textOf(row[F.FN_BSFLAG]), textOf(row[F.FN_MARKET])];
  // Has to come first: the future of a hedge would otherwise go to the futures by its market, away
  // from its share.
  if (isHedge(row)) return 'st';
  if (market === marketType.CW) return 'cw';
  if (isFtMarket(market)) return 'ft';
  if (isQuoteRepoTrade(flag)) return 'qr';
  if (isRepurchaseAgreement(flag)) return 'rp';
  if (isSZBondLendingAgreement(flag, market)) return 'zqjd';
  if (isFixedIncomeFlag(flag)) return 'fi';
  if (isBlockTradeFlag(flag) || isPreferredStockAssign(flag)) return 'bt';
  if (isStockOptionFlag(flag)) return 'so';
  // What no test has claimed is a share, so an unknown flag still lands in a list.
  return declared.has(flag) || textOf(row[F.FN_INSTRSOURCE]) === instrSource.universal ? 'zqsb' : 'st';
}

/** 股票 29 条、期货 2 条 */
export function countsByKind(rows: Iterable<TradeRow>): string {
  const counts = new Map<ApprovalKind, number>();
  for (const row of rows) {
    const kind = approvalKindOf(row);
    counts.set(kind, (counts.get(kind) ?? 0) + 1);
  }
  // Goes by the tabs and not by the rows, and leaves out kinds without any. No rows give an empty
  // text.
  const told = kindsInOrder.filter((kind) => counts.has(kind));
  return told.map((kind) => `${approvalKinds[kind]} ${counts.get(kind)} 条`).join('、');
}
