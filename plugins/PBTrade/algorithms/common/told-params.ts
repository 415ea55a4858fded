/*
 * Walks the algorithm's description and looks up each name among the sent parameters, so the lines
 * follow the description's order and a parameter it doesn't name is left out.
 */
import { Deci, PBDicts as F, type Numeric, OriParamValue, type TradeRow, textOf } from '@ob/trade';
import type { AlgoConfig } from './algo-config';
import { kindOf } from './algo-params';

/** What the algorithm of an instruction was told, in the words of its description. */
export function toldParams(
  instr: TradeRow,
  configs: ReadonlyMap<string, AlgoConfig> | undefined,
): readonly (readonly [label: string, value: string])[] {
  const told = OriParamValue.getVal(instr[F.FN_PARAMVALUESTK], OriParamValue.Module.StkAlgoParam);
  // The instruction's own id goes first; the one among the parameters is used only when that is
  // empty.
  const { permission = [] } = configs?.get(textOf(instr[F.FN_STRATEGY_ID] || told['strategy_id'])) ?? {};
  const hidden = new Set([told['hidden'] ?? []].flat());
  return permission
    .flatMap((param) => param.children ?? [param])
    .filter((param) => kindOf(param) !== 'hidden')
    .flatMap((param) =>
      [param.name ?? []].flat().flatMap((name, at) => {
        const sent = textOf(told[name]);
        // Labels belong to names by position: the second name takes the second label.
        const label = [param.label ?? []].flat()[at];
        if (!sent || !label || hidden.has(name)) return [];
        const { options, unit, tag = '' } = param;
        // a time is sent with its day
        if (kindOf(param) === 'duration') return [[label, sent.slice(sent.indexOf('-') + 1)] as const];
        const isNumber = unit && Number.isFinite(Number(sent));
        // Undoes the division made on sending: "0.125" with a unit of 100 becomes "12.5".
        const value = isNumber ? String(new Deci(sent).mul(unit as Numeric).toNumber()) : sent;
        // Options are matched by the sent text, not the multiplied value, and an option's text
        // gets no `tag`.
        return [[label, options?.find(({ val }) => val === sent)?.text ?? `${value}${tag}`] as const];
      }),
    );
}
