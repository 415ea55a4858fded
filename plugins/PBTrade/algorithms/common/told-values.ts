import { Deci, type Numeric, type TradeRow, textOf } from '@ob/trade';
import { type AlgoParam, kindOf } from './algo-params';

/** What an algorithm was told, as its form shows it: the way back from `algoParamsOf`. */
export function toldValues(params: readonly AlgoParam[], told: TradeRow): TradeRow {
  const values: TradeRow = {};
  for (const param of params) {
    const { children, name: names = [] } = param;
    // of a group that is off only what must be there was sent, each with the same value
    const isOn = children?.some(({ name = [], mustSend, defaultSendValue }) =>
      [name].flat().some((one) => one in told && !(mustSend && textOf(told[one]) === textOf(defaultSendValue))),
    );
    for (const name of [names].flat())
      values[name] = children ? { disable: isOn } : shownValue(param, textOf(told[name]));
    if (children) Object.assign(values, toldValues(children, told));
  }
  return values;
}

function shownValue(param: AlgoParam, sent: string): unknown {
  const kind = kindOf(param);
  // a time is sent with its day
  if (kind === 'duration') return sent ? sent.slice(sent.indexOf('-') + 1).split(':') : [];
  if (kind === 'offset') return { dir: sent.startsWith('-') ? '-1' : '1', value: sent.replace('-', ''), type: '0' };
  const isNumber = param.unit && sent && Number.isFinite(Number(sent));
  return isNumber ? String(new Deci(sent).mul(param.unit as Numeric).toNumber()) : sent;
}
