import { bsFlagConst, Dict, entrustProp, PBDicts as F, type TradeRow, textOf } from '@ob/trade';

// Agreed repos whose pledged bonds are exchanged for others: what comes in, and what goes out for it.

const { XYHGHQSB, XYHGHQSBQR, XYHGHQSBJJ, XYHGHQGHSB } = entrustProp;
const codes = [XYHGHQSB, XYHGHQSBQR, XYHGHQSBJJ, XYHGHQGHSB];
const captions: readonly Readonly<Record<string, string>>[] = [Dict.entrustPropQueryCn, Dict.entrustPropQueryCnSZ];
/** By their codes, and as lists show them. */
const exchanges = new Set<string>([
  ...codes,
  ...codes.flatMap((code) => captions.flatMap((known) => known[code] ?? [])),
]);

export function exchangesBonds(instr: TradeRow): boolean {
  return exchanges.has(textOf(instr[F.FN_REPUR_EX_ENTRUST_PROP_INSTR]));
}

export interface PledgedBond {
  readonly isIn: boolean;
  readonly facts: readonly { readonly label: string; readonly value: string }[];
}

/** What comes in stands first, the latest of it on top. */
export function pledgedBondsOf(rows: readonly TradeRow[]): PledgedBond[] {
  const properties: Readonly<Record<string, string>> = Dict.stockPropertyCn;
  const bonds = rows.map((row): PledgedBond => {
    const isIn = textOf(row['bsflag']) === bsFlagConst.ZQRZ;
    const property = textOf(row['stock_property']);
    const facts = [
      ['债券代码', textOf(row['stkcode'])],
      ['债券简称', textOf(row['stkname'])],
      ['债券性质', properties[property] ?? property],
      ['债券数量', textOf(row['orderqty'])],
    ] as const;
    return { isIn, facts: facts.map(([label, value]) => ({ label: `${isIn ? '入' : '出'}${label}`, value })) };
  });
  return [...bonds.filter(({ isIn }) => isIn).reverse(), ...bonds.filter(({ isIn }) => !isIn)];
}
