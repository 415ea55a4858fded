import { type ComponentProps, type CSSProperties, Fragment, type ReactNode, useEffect, useState } from 'react';
import { larger, smaller } from '../../../core/common/decimal';
import { getCapitalChineseDigit } from '../../../core/common/trade/capital-digits';
import { unitName } from '../../common/amounts';
import { classes } from '../kit/classes';
import { MenuList } from '../kit/menu-list';
import { ToolTip, type ToolTipProps } from '../kit/tooltip';
import { NumberField } from './number-field';
import { useValue } from './use-value';

// Numbers as screens and plugins know them by name.

const popTextFor = 3000;

export interface NumberInputState {
  value: string;
  unit: string;
  /** What is wrong with it. */
  error: string;
}

type Native = Omit<
  ComponentProps<'input'>,
  'value' | 'onChange' | 'size' | 'children' | 'step' | 'min' | 'max' | 'ref'
>;

export interface NumberInputProps extends Native {
  label?: ReactNode;
  value?: string | number;
  onChange?(value: string): void;
  precision?: number;
  /** What is reported lies between them. What is typed beyond is shown as wrong, and put right when the field is left. */
  min?: string | number;
  max?: string | number;
  allowZero?: boolean;
  /** Puts it right with every key. */
  needCheckSizeOnChange?: boolean;
  /** Says what else is wrong. */
  validate?(value: string): string | undefined;
  step?: string | number;
  stepType?: 'button' | 'arrow';
  innerBtn?: { text: ReactNode; action(value: string): void };
  unitLabel?: ReactNode;
  unitList?: { options: readonly string[]; defaultValue?: string };
  /** Shows for a while which unit a new value reaches. */
  hasPopText?: boolean;
  /** Writes the amount in capital digits behind it. */
  hasChineseDigit?: boolean;
  isSelectAll?: boolean;
  size?: 's' | 'm' | 'l';
  inputStyle?: CSSProperties;
  containerClass?: string;
  onInputFocus?: Native['onFocus'];
  onInputBlur?: Native['onBlur'];
  children?: ReactNode | ((state: NumberInputState, props: NumberInputProps) => ReactNode);
}

export function NumberInput(props: NumberInputProps) {
  const { label, value, onChange, precision = 0, min = '0', max = '999999999999', allowZero = true, ...others } = props;
  const { needCheckSizeOnChange, validate, step, stepType, innerBtn, unitLabel, unitList, hasPopText, ...more } =
    others;
  const { hasChineseDigit, isSelectAll, size, style, inputStyle, containerClass, className, children, ...rest } = more;
  const { defaultValue = '', onInputFocus, onInputBlur, ...field } = rest;
  const [own, setOwn] = useValue(value === undefined ? undefined : String(value), String(defaultValue));
  // what was typed beyond the limits, while the value is already the limit
  const [typed, setTyped] = useState<string>();
  const [unit, setUnit] = useState(unitList?.defaultValue ?? '');
  const [list, setList] = useState<HTMLElement | null>(null);
  const within = (text: string) =>
    text === '' ? text : larger(text, max) ? String(max) : smaller(text, min) ? String(min) : text;
  const shown = typed !== undefined && within(typed) === own ? typed : own;
  const isZero = !allowZero && shown !== '' && Number(shown) === 0;
  const error = shown !== own ? `应在 ${min} 与 ${max} 之间` : isZero ? '不能为 0' : (validate?.(own) ?? '');
  const popText = usePopText(own, hasPopText);

  useEffect(() => {
    if (unitList?.defaultValue) setUnit(unitList.defaultValue);
  }, [unitList?.defaultValue]);

  const change = (text: string) => {
    const next = within(text);
    setTyped(needCheckSizeOnChange ? undefined : text);
    setOwn(next);
    if (next !== own) onChange?.(next);
  };
  return (
    <span className={classes('tm-number-input', size, containerClass)} style={style}>
      {label && <span className="caption">{label}</span>}
      <ToolTip title={popText} trigger="event" open={popText !== ''}>
        <NumberField
          {...field}
          aria-label={field['aria-label'] ?? (typeof label === 'string' ? label : undefined)}
          className={className}
          style={inputStyle}
          value={shown}
          onChange={change}
          decimals={precision}
          minus={smaller(min, 0)}
          step={step ?? (stepType && 1)}
          stepButtons={stepType !== undefined}
          {...{ min, max }}
          invalid={error !== ''}
          title={error || field.title}
          onFocus={(event) => {
            if (isSelectAll) event.target.select();
            onInputFocus?.(event);
          }}
          onBlur={(event) => {
            setTyped(undefined);
            onInputBlur?.(event);
          }}
          unit={
            (unitLabel || innerBtn || unitList) && (
              <>
                {unitLabel}
                {innerBtn && (
                  <button type="button" className="inner" onClick={() => innerBtn.action(shown)}>
                    {innerBtn.text}
                  </button>
                )}
                {unitList && (
                  <button
                    type="button"
                    className="inner"
                    aria-haspopup="menu"
                    onClick={(event) => setList(list ? null : event.currentTarget)}
                  >
                    {unit || unitList.options[0]} ▾
                  </button>
                )}
              </>
            )
          }
        />
      </ToolTip>
      {list && unitList && (
        <MenuList
          anchor={list}
          placement="bottom-end"
          label="单位"
          options={unitList.options.map((title) => ({ title, checked: title === unit }))}
          onPick={({ title }) => {
            setUnit(title);
            setList(null);
          }}
          onClose={() => setList(null)}
        />
      )}
      {typeof children === 'function' ? children({ value: own, unit, error }, props) : children}
      {hasChineseDigit && <span className="capital">{getCapitalChineseDigit(own, '元').capitalChineseDigit}</span>}
    </span>
  );
}

/** The largest unit that a new value reaches, as long as it is new. */
function usePopText(value: string, isWanted = false): string {
  const [shown, setShown] = useState({ text: '', of: value });
  if (shown.of !== value) setShown({ text: isWanted ? unitName(value) : '', of: value });
  useEffect(() => {
    if (!shown.text) return;
    const timer = setTimeout(() => setShown((now) => ({ ...now, text: '' })), popTextFor);
    return () => clearTimeout(timer);
  }, [shown]);
  return shown.text;
}

type Pair<T> = readonly [min?: T, max?: T];

export interface RangeInputProps {
  label?: ReactNode;
  toolTipProps?: Pair<Partial<ToolTipProps>>;
  disabled?: Pair<boolean>;
  placeholders?: Pair<string>;
  errors?: Pair<boolean>;
  values?: Pair<string>;
  onChange?(values: [string, string]): void;
  /** Whole numbers, two decimals, or two decimals below 0 too. */
  formatType?: 'int' | 'float' | 'number';
  /** Another number of decimals. */
  decimals?: number;
  className?: string;
  style?: CSSProperties;
}

/** The least and the most that something may be. */
export function RangeInput(props: RangeInputProps) {
  const { label, toolTipProps, disabled, placeholders, errors, values, onChange, className, style } = props;
  const { formatType = 'number', decimals = formatType === 'int' ? 0 : 2 } = props;
  const given = [values?.[0] ?? '', values?.[1] ?? ''] as const;
  const [own, setOwn] = useState({ values: given, of: given });
  if (given.some((value, at) => value !== own.of[at])) setOwn({ values: given, of: given });
  const change = (at: number, typed: string) => {
    const next: [string, string] = at ? [own.values[0], typed] : [typed, own.values[1]];
    setOwn({ values: next, of: given });
    onChange?.(next);
  };
  return (
    <span className={classes('tm-range', className)} style={style}>
      {label && <span className="caption">{label}</span>}
      {(['minValue', 'maxValue'] as const).map((name, at) => (
        <Fragment key={name}>
          {at > 0 && '-'}
          <ToolTip title="" {...toolTipProps?.[at]}>
            <NumberField
              name={name}
              aria-label={placeholders?.[at] && `${typeof label === 'string' ? label : ''}${placeholders[at]}`}
              value={own.values[at]!}
              onChange={(typed) => change(at, typed)}
              decimals={decimals}
              minus={formatType === 'number'}
              disabled={disabled?.[at]}
              placeholder={placeholders?.[at]}
              invalid={errors?.[at]}
            />
          </ToolTip>
        </Fragment>
      ))}
    </span>
  );
}
