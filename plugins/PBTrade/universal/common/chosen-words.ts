import { PBDicts as F, formatQty, isSaidInFigures, numberOf, type TradeRow, textOf } from '@ob/trade';
import { readDescription } from './description';
import type { ConfigMap } from './universal-configs';

/** Fields of a form, and where its instruction has them. */
const figures = { price: F.FN_INSTRPRICE, instrqty: F.FN_INSTRQTY } as const;
export type FigureName = keyof typeof figures;

/**
 * What was chosen in a form that the firm describes: an instruction has a figure for each motion, and for each vote. '' where a figure
 * is one, or nobody knows what it stands for.
 */
export function chosenWords(forms: ConfigMap | undefined, instr: TradeRow, name: FigureName): string {
  const form = isSaidInFigures(instr) ? forms?.get(textOf(instr[F.FN_BSFLAG])) : undefined;
  const field = form && readDescription(form.config_info)?.fields.find((one) => one.name === name);
  const chosen = numberOf(instr[figures[name]]);
  return field?.options?.find(({ value }) => numberOf(value) === chosen)?.label ?? '';
}

/** The same of several figures together. What was typed beside a choice is told too: votes may be shared out among candidates. */
export function wordsOf(forms: ConfigMap | undefined, instr: TradeRow, names: readonly FigureName[]): string {
  const words = names.map((name) => chosenWords(forms, instr, name));
  if (!words.some(Boolean)) return '';
  const typed = (name: FigureName) => {
    const figure = numberOf(instr[figures[name]]);
    return figure && (name === 'instrqty' ? formatQty(figure) : String(figure));
  };
  return names
    .map((name, index) => words[index] || typed(name))
    .filter(Boolean)
    .join(' ');
}
