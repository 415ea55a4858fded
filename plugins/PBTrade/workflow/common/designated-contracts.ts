/*
 * Turns one contract record into display values, one for each caption and matched to it by
 * position alone. The contract type decides which debt is shown: securities lending gives a
 * quantity, other types an amount, and the other of the two is 0.
 */
import { contractType, Dict, PBDicts as F, numberOf, type TradeRow, textOf } from '@ob/trade';

type Names = Readonly<Record<string, string>>;
const NORMAL = '1';

/** What a contract says, in the order of the captions. */
export const contractCaptions = [
  '开仓日期',
  '合约编号',
  '合约类型',
  '代码',
  '名称',
  '未还数量',
  '未还金额',
  '状态',
] as const;

export function contractTexts(row: TradeRow, nameOf: (row: TradeRow) => string): readonly (string | number)[] {
  const isLending = textOf(row[F.FN_CONTRACT_TYPE]) === contractType.securities;
  const lending = textOf(row[F.FN_CASH_TYPE]) === NORMAL ? '普通融券合约' : '专项融券合约';
  // Codes without a name become empty text, and quantities or amounts that can't be read become 0.
  return [
    ...[textOf(row[F.FN_ORDERDATE]), textOf(row[F.FN_CONTRACT_SNO])],
    isLending ? lending : ((Dict.compact_type_name as Names)[textOf(row[F.FN_CONTRACT_TYPE])] ?? ''),
    ...[textOf(row[F.FN_STKCODE]), nameOf(row)],
    isLending ? numberOf(row[F.FN_UNREPAID_CONTRACT_QTY]) || 0 : 0,
    isLending ? 0 : numberOf(row[F.FN_TOTAL_UNREPAID_CONTRACT_AMT]) || 0,
    (Dict.contractStatusCn as Names)[textOf(row[F.FN_CONTRACT_STATUS])] ?? '',
  ];
}
