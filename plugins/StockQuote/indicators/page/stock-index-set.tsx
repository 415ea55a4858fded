/*
 * Edits the periods and lines of one indicator in a table. The stored conf is read once and split
 * into two pieces of state, the periods as text and the lines as objects, which are joined again
 * on saving. Parameters, values and lines belong together by their index alone, so none of these
 * arrays may be reordered or filtered on its own.
 */
import { type IndicatorConf, type IndicatorLine, lineColor } from '@ob/charts';
import { LangUtil } from '@ob/trade';
import { Button, Checkbox, Dialog, NumberField } from '@ob/ui';
import { useState } from 'react';
import { isPeriod, MOST } from '../common/saved';
import { builtIn, getIndexConf, saveConf } from './preferences';
import './indicators.css';

export interface StockIndexSetProps {
  /** The indicator. */
  data: { type: number; label: string };
  /** The user has changed it. It is stored. */
  onSave(conf: IndicatorConf): void;
  onClose(): void;
}

const { Lang } = LangUtil;

/** Periods, lines and colours of one indicator. */
export function StockIndexSet({ data: { type, label }, onSave, onClose }: StockIndexSetProps) {
  // Read on the first render only; later renders keep this conf even after something is stored.
  const [conf] = useState(() => getIndexConf().find((one) => one.type === type && one.label === label));
  // Text, not numbers, so that a field can be empty while the user types.
  const [values, setValues] = useState(() => valuesOf(conf));
  const [lines, setLines] = useState(() => conf?.line ?? []);
  // Stands below the hooks, which must run in the same order on each render.
  if (!conf) return null;
  // Copies the line it changes: after a reset the state holds the built-in lines themselves, and
  // writing into them would spoil the defaults.
  const change = (index: number, part: Partial<IndicatorLine>) =>
    setLines(lines.map((line, at) => (at === index ? { ...line, ...part } : line)));
  // Changes only what the dialog shows; the storage keeps the old values until the user confirms.
  const reset = () => {
    const own = builtIn(type, label);
    setValues(valuesOf(own));
    setLines(own?.line ?? []);
  };
  const save = () => {
    // Names come from the conf and values from the fields, so "5" and "10" become 5 and 10 under
    // their old names. Confirming needs each text to be a whole number from 1 to 9999 without a
    // leading zero; an indicator without parameters passes at once.
    const param = conf.param.map(({ name }, index) => ({ name, value: Number(values[index]) }));
    const changed = { type, label, param, line: lines };
    saveConf(changed);
    onSave(changed);
    onClose();
  };
  return (
    <Dialog
      title={`${label} 参数设置`}
      width={520}
      onConfirm={save}
      canConfirm={values.every(isPeriod)}
      onClose={onClose}
      footer={<Button onClick={reset}>恢复默认</Button>}
    >
      <table className="index-set">
        <thead>
          <tr>
            {['ParameterName', 'ParameterValues', 'Indicatrix', 'Color'].map((key) => (
              <th key={key}>{Lang(key)}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {Array.from({ length: MOST }, (_, index) => {
            // Either may be missing: with 3 parameters and 5 lines, rows four and five show only a
            // line and the sixth row stays empty.
            const [param, line] = [conf.param[index], lines[index]];
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: parameters and lines count by their places
              <tr key={index}>
                <td>{param?.name}</td>
                <td>
                  {param && (
                    <NumberField
                      aria-label={`${param.name} ${Lang('ParameterValues')}`}
                      decimals={0}
                      step={1}
                      min={1}
                      value={values[index] ?? ''}
                      onChange={(value) => setValues(values.map((one, at) => (at === index ? value : one)))}
                    />
                  )}
                </td>
                <td>
                  {line && (
                    <Checkbox checked={!line.hide} onChange={(isShown) => change(index, { hide: !isShown })}>
                      {line.name}
                    </Checkbox>
                  )}
                </td>
                <td>
                  {line && (
                    <input
                      type="color"
                      aria-label={`${line.name} ${Lang('Color')}`}
                      value={lineColor(line.color)}
                      onChange={(event) => change(index, { color: event.target.value.slice(1) })}
                    />
                  )}
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </Dialog>
  );
}

/**
 * An unknown conf gives an empty list, so the state can be set up before the check for a missing
 * conf.
 */
const valuesOf = (conf: IndicatorConf | undefined) => conf?.param.map(({ value }) => String(value)) ?? [];
