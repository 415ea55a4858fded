import { current_instr_oper_type_const, PBDicts as F, instr_status_const, type TradeRow, textOf } from '@ob/trade';

// What somebody has to sign or agree to before an instruction is passed or carried out.

export interface PassCheck {
  /** Of what is ordered in parts each one is asked about, and not only the first. */
  readonly isForParts?: boolean;
  /** Those of them that it is for. Asks nobody: services that act by themselves leave these to their user. */
  needed(instructions: readonly TradeRow[]): readonly TradeRow[];
  /**
   * Asks the user about those that need it. For each that may go on stands, by its `kid`, what its order has to carry
   * besides (`order_id`, `prodta_no`, `ori_paramvalue`), or nothing more: `{}`. The others are left as they are.
   */
  run(instructions: readonly TradeRow[]): Promise<Carried>;
}

export type Carried = ReadonlyMap<unknown, TradeRow>;

const { NotApprove, NotExec, OrderFail } = instr_status_const;
const open = new Set<string>([NotApprove, NotExec, OrderFail]);

/** Who takes something back needs no agreement for it. */
const isConcerned = (row: TradeRow, { isForParts }: Pick<PassCheck, 'isForParts'>) =>
  textOf(row[F.FN_EX_CURRENT_INSTROPERTYPE]) !== current_instr_oper_type_const.Cancel &&
  (isForParts || open.has(textOf(row[F.FN_EX_INSTRSTATUS])));

/** Those that nobody can pass without looking. */
export function needsSomebody(
  checks: readonly Omit<PassCheck, 'run'>[],
  rows: readonly TradeRow[],
): ReadonlySet<TradeRow> {
  return new Set(checks.flatMap((check) => check.needed(rows.filter((row) => isConcerned(row, check)))));
}

/** One check after the other, each for those that the ones before have let through, with what these have added. */
export async function runChecks(checks: readonly PassCheck[], rows: readonly TradeRow[]): Promise<Carried> {
  const carried = new Map<unknown, TradeRow>(rows.map((row) => [row[F.FN_KID], {}]));
  for (const check of checks) {
    const left = rows.filter((row) => isConcerned(row, check) && carried.has(row[F.FN_KID]));
    const needed = check.needed(left.map((row) => ({ ...row, ...carried.get(row[F.FN_KID]) })));
    if (!needed.length) continue;
    const passed = await check.run(needed);
    for (const { kid } of needed) {
      const more = passed.get(kid);
      if (more) carried.set(kid, { ...carried.get(kid), ...more });
      else carried.delete(kid);
    }
  }
  return carried;
}
