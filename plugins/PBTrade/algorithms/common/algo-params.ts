import { Deci, formatDate, isRecord, type Numeric, type TradeRow, textOf } from '@ob/trade';

// What is sent along with an order that an algorithm works off: its parameters, as the firm's description of it says.

/** A parameter of an algorithm, or a group of them. */
export interface AlgoParam {
  readonly name?: string | readonly string[];
  /** In words; of several names the one at the same place. */
  readonly label?: string | readonly string[];
  /** What can be chosen, by what is sent for it. */
  readonly options?: readonly { readonly val: string; readonly text: string }[];
  /** What the value is counted in, as it is shown. */
  readonly tag?: string;
  /** What it begins with; of several names the one at the same place. */
  readonly value?: unknown;
  readonly required?: boolean;
  /** A number must not be above it. */
  readonly max?: number;
  /** Its kind stands behind the last ":": "hidden", "group", "duration", "style" … */
  readonly component?: string;
  readonly children?: readonly AlgoParam[];
  /** What is typed is so many times what is sent. */
  readonly unit?: Numeric;
  /** Adds its value to another parameter, too. */
  readonly mergeParam?: string;
  /** Sent, but not shown with the instruction. */
  readonly hiddenSend?: boolean;
  readonly isEmptyNotSend?: boolean;
  /** Only sent while another parameter has this value. */
  readonly linkShowName?: string;
  readonly linkShowValue?: unknown;
  /** Of a group that is off: sent all the same, with this value. */
  readonly mustSend?: boolean;
  readonly defaultSendValue?: unknown;
}

interface Offset {
  readonly dir?: unknown;
  readonly value: unknown;
}

const DIGITS = 12;

/** `now` dates what lasts from one time to another. */
export function algoParamsOf(algoType: string, params: readonly AlgoParam[], values: TradeRow, now: number): TradeRow {
  const sent: TradeRow = { strategy_id: algoType };
  const hidden = ['hidden', 'strategy_id'];
  const walk = (param: AlgoParam): void => {
    for (const name of [param.name ?? []].flat()) {
      if (param.children) walkGroup(param.children, values[name]);
      else add(param, name);
    }
    if (param.name === undefined && param.children) walkGroup(param.children, undefined);
  };
  const walkGroup = (children: readonly AlgoParam[], own: unknown): void => {
    if (isGroupOn(own)) return children.forEach(walk);
    for (const { name, mustSend, defaultSendValue } of children) {
      if (mustSend) for (const one of [name ?? []].flat()) sent[one] = defaultSendValue;
    }
  };
  const add = (param: AlgoParam, name: string): void => {
    const value = values[name];
    if (param.hiddenSend) hidden.push(name);
    if ((param.isEmptyNotSend && isEmpty(value)) || !isLinked(param, values)) {
      if (!param.hiddenSend) hidden.push(name);
      return;
    }
    if (kindOf(param) === 'duration') {
      sent[name] = `${formatDate('yyyyMMdd', now)}-${[value ?? []].flat().join(':')}`;
    } else if (isRecord(value) && 'value' in value) {
      const offset = { dir: value['dir'], value: value['value'] };
      if (param.mergeParam) sent[param.mergeParam] = merged(sent[param.mergeParam], offset);
      sent[name] = signed(offset);
    } else if (param.unit && !isEmpty(value)) {
      sent[name] = String(new Deci(value as Numeric).div(param.unit).toNumber());
    } else {
      sent[name] = isEmpty(value) ? '' : value;
    }
  };
  for (const param of params) walk(param);
  return { ...sent, hidden };
}

/** "duration", "style", "offset" …, or "". */
export function kindOf({ component = '' }: AlgoParam): string {
  return component.slice(component.lastIndexOf(':') + 1);
}

/** By the group's own value. The firm calls it `disable`, and sends its parameters with it. */
export const isGroupOn = (own: unknown): boolean => isRecord(own) && Boolean(own['disable']);

function isEmpty(value: unknown): boolean {
  return textOf(isRecord(value) ? value['value'] : value) === '';
}

/** Belongs to what another parameter is now. */
export function isLinked({ linkShowName, linkShowValue }: AlgoParam, values: TradeRow): boolean {
  if (!linkShowName) return true;
  const linked = values[linkShowName];
  return textOf(isRecord(linked) ? linked['value'] : linked) === textOf(linkShowValue);
}

/** "5", and then "5-3". One that is left empty adds nothing. */
function merged(before: unknown, { dir, value }: Offset): string {
  if (isEmpty(value)) return textOf(before);
  if (isEmpty(before)) return textOf(value);
  return `${textOf(before)}${textOf(dir) === '-1' ? '-' : '+'}${textOf(value)}`;
}

function signed({ dir, value }: Offset): unknown {
  if (isEmpty(value) || isEmpty(dir)) return value ?? '';
  return String(
    new Deci(value as Numeric)
      .div(dir as Numeric)
      .round(DIGITS)
      .toNumber(),
  );
}
