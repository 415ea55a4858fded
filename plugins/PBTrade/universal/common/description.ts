import { type DescribedField, isRecord, safeJSONParse, type TradeRow, textOf } from '@ob/trade';
import { isSentInForm } from '../../rules/common/universal';

// How the firm describes the form of a business: a tree of elements, as JSON text.

export interface Description {
  readonly fields: readonly DescribedField[];
  /** What its buttons say. Each of them sends the form. */
  readonly buttons: readonly string[];
  /** What it asks for, and an instruction can't say, by its captions. */
  readonly lost: readonly string[];
}

/** These are chosen above the described fields. */
const fixed = new Set(['market', 'stock', 'stkcode', 'bsflag', 'projectid', 'funds']);
const inputs: Readonly<Record<string, DescribedField['kind']>> = { 'input:price': 'price', 'input:num': 'quantity' };

/** Nothing where the text describes no form. */
export function readDescription(text: string): Description | undefined {
  const fields = new Map<string, DescribedField>();
  const buttons: string[] = [];
  const lost: string[] = [];
  const read = (element: unknown): void => {
    if (!isRecord(element)) return;
    const [component, name] = [textOf(element['component']), textOf(element['name'])];
    const label = textOf(element['label']) || name;
    const attribute = isRecord(element['attribute']) ? element['attribute'] : {};
    const kind = component === 'select' ? 'select' : inputs[component];
    if (kind) {
      if (!name || fixed.has(name) || fields.has(name)) return;
      const placeholder = textOf(attribute['placeholder']);
      fields.set(name, { name, label, kind, placeholder, ...(kind === 'select' && { options: optionsIn(element) }) });
      if (!isSentInForm(name)) lost.push(label);
    } else if (component === 'button') {
      buttons.push(textOf(attribute['text']) || label || SEND);
    } else {
      // a control that came after this terminal
      if (name && component && component !== 'grid') lost.push(label);
      for (const child of rowsIn(element['children'])) read(child);
    }
  };
  for (const element of rowsIn(safeJSONParse(text))) read(element);
  if (!fields.size && !buttons.length) return undefined;
  return { fields: [...fields.values()], buttons: buttons.length ? buttons : [SEND], lost };
}

const SEND = '下单';
const rowsIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : value ? [value] : []);

function optionsIn({ option }: TradeRow): { value: string; label: string }[] {
  return rowsIn(option)
    .filter(isRecord)
    .map(({ value, label }) => ({ value: textOf(value), label: textOf(label) }));
}
