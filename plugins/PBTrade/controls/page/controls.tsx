/*
 * Puts the kit's buttons, radio groups, number fields, tips and icons behind the props and class
 * names that the trading panels use. Most of it only maps props. State is kept in three places:
 * the tab that was clicked, the text of a number field, and the tick of a tip's checkbox.
 * `RadioButtonGroupTab` builds its buttons through `ButtonGroup`, and both fall back to the first
 * entry when the wanted key is unknown. The number field and the repurchase tip also give their
 * parent a handle through `ref`, which is rebuilt on each render and so reads the state of that
 * render.
 */
import { Constants, PBDicts, type TradeRow, textOf } from '@ob/trade';
import { Button, type ButtonProps, Checkbox, classes, Empty, Icon, NumberField, RadioGroup, ToolTip } from '@ob/ui';
import {
  Children,
  type CSSProperties,
  isValidElement,
  type ReactElement,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { Config } from '../../confirm-popups/page/config';
import './controls.css';

// Controls of the trading panels under the names that these know. What they do is the kit's.

export { CheckBox } from '@ob/ui';

/**
 * `className` is taken out of the spread so that a caller's class is added to `pbtrade-btn`
 * instead of replacing it.
 */
export function PBTradeButton({ className, ...button }: ButtonProps) {
  return <Button {...button} className={classes('pbtrade-btn', button.disabled && 'disabled', className)} />;
}

export interface ButtonGroupProps {
  /** Captions by key, or with what stands weaker behind them. */
  radios: Readonly<Record<string, ReactNode | { label: ReactNode; info?: ReactNode }>>;
  /** The first one, when it is none of them. */
  checkRadioIndex?: string;
  onChange?(key: string): void;
  name?: string;
  disabled?: boolean;
}

/**
 * Options follow the key order of `radios`. Keys that look like whole numbers come first and
 * ascending, whatever order they were written in: `{ b, 2, 1 }` gives 1, 2, b.
 */
export function ButtonGroup({ radios, checkRadioIndex, onChange, name, disabled }: ButtonGroupProps) {
  const options = Object.entries(radios).map(([value, radio]) => ({ value, label: captionOf(radio) }));
  // Falling back to the first option only changes what is shown. `onChange` isn't called for it,
  // so the parent still holds its own key.
  const isKnown = checkRadioIndex !== undefined && Object.hasOwn(radios, checkRadioIndex);
  return (
    <RadioGroup
      joined
      label={name}
      options={options}
      value={isKnown ? checkRadioIndex : (options[0]?.value ?? '')}
      onChange={(key) => onChange?.(key)}
      disabled={disabled}
    />
  );
}

function captionOf(radio: ButtonGroupProps['radios'][string]): ReactNode {
  // A React element is an object too, so the presence of `label` decides. An element or a plain
  // text has none and is returned as it is.
  if (typeof radio !== 'object' || radio === null || !('label' in radio)) return radio as ReactNode;
  return (
    <>
      {radio.label} {radio.info && <small>{radio.info}</small>}
    </>
  );
}

interface TabChild {
  id?: string;
  label?: ReactNode;
  info?: ReactNode;
  'data-key'?: string;
  'data-label'?: ReactNode;
  'data-info'?: ReactNode;
  'data-istools'?: unknown;
}

export interface RadioButtonGroupTabProps {
  curTab?: string;
  onTabChanged?(key: string): void;
  funcName?: string;
  /** Keeps a child whose label changes. */
  cache?: boolean;
  children?: ReactNode;
}

/** Joined buttons with a page for each. Children marked `data-istools` stand beside the buttons. */
export function RadioButtonGroupTab({ curTab, onTabChanged, funcName, cache, children }: RadioButtonGroupTabProps) {
  // A click is remembered together with the `curTab` it was made under. With `curTab` "a", a click
  // on "b" shows "b" even if the parent goes on passing "a". Once the parent passes another value,
  // that value wins. Setting the state while rendering makes React render again at once, before
  // the old tab's page is drawn.
  const [own, setOwn] = useState({ tab: curTab, of: curTab });
  if (own.of !== curTab) setOwn({ tab: curTab, of: curTab });
  const all = Children.toArray(children).filter((child) => isValidElement<TabChild>(child));
  const isTool = ({ props }: ReactElement<TabChild>) => Boolean(props['data-istools']);
  // The index is counted after tools and non-elements are gone. A child that has neither
  // `data-key` nor `id` therefore changes its key when a tab before it disappears.
  const tabs = all
    .filter((child) => !isTool(child))
    .map((child, index) => ({
      key: child.props['data-key'] ?? child.props.id ?? String(index),
      label: child.props.label ?? child.props['data-label'],
      info: child.props.info ?? child.props['data-info'],
      child,
    }));
  const shown = tabs.find(({ key }) => key === own.tab) ?? tabs[0];
  // A child without a label gets no button but stays in `tabs`, so `curTab` can still bring up its
  // page.
  const radios = Object.fromEntries(tabs.flatMap(({ key, label, info }) => (label ? [[key, { label, info }]] : [])));
  // Only the shown child is mounted, and its key changes with the tab, so a page loses its state
  // when its user leaves it. Without `cache` the label's text is part of the key too, and a new
  // label mounts the page afresh.
  return (
    <div className="radio-tabs">
      <div className="Tabs-Bar">
        <ButtonGroup
          radios={radios}
          checkRadioIndex={shown?.key}
          name={funcName}
          onChange={(tab) => {
            setOwn({ tab, of: curTab });
            onTabChanged?.(tab);
          }}
        />
        <div className="Tabs-Tools">{all.filter(isTool)}</div>
      </div>
      <div className="Tabs-Content" key={cache ? shown?.key : `${shown?.key} ${textOf(shown?.label)}`}>
        {shown?.child}
      </div>
    </div>
  );
}

export interface NumberInputHandle {
  focus(): void;
  blur(): void;
  clear(): void;
  setValue(value: unknown): void;
  getValue(): string;
}

export interface NumberInputProps {
  defaultValue?: string | number;
  step?: number;
  /** True: it has steps. */
  disableStep?: boolean;
  readOnly?: boolean;
  name?: string;
  placeholder?: string;
  className?: string;
  onChange?(value: string): void;
  onFocus?(): void;
  onBlur?(): void;
  ref?: Ref<NumberInputHandle>;
}

/** A whole number from `step` on. */
export function NumberInput(props: NumberInputProps) {
  // `disableStep` is renamed here because true, which is also its default, turns the steps on.
  // `step` remains the minimum even when they are off.
  const { defaultValue, step = 1, disableStep: hasSteps = true, onChange, ref, ...field } = props;
  const box = useRef<HTMLSpanElement>(null);
  // Read on the first render only. A later `defaultValue` changes nothing; the handle's `setValue`
  // is the way to do that.
  const [value, setValue] = useState(() => wholeOf(defaultValue));
  const input = () => box.current?.querySelector('input');
  // `clear` and `setValue` change the text without calling `onChange`, which reports only what
  // comes from the field itself. Null and undefined leave the text alone.
  useImperativeHandle(ref, () => ({
    focus: () => input()?.focus(),
    blur: () => input()?.blur(),
    clear: () => setValue(''),
    setValue: (next) => next !== undefined && next !== null && setValue(wholeOf(next)),
    getValue: () => value,
  }));
  return (
    <span ref={box} className="number-input">
      <NumberField
        {...field}
        value={value}
        decimals={0}
        step={hasSteps ? step : undefined}
        min={step}
        stepButtons={hasSteps}
        onChange={(next) => {
          setValue(next);
          onChange?.(next);
        }}
      />
    </span>
  );
}

function wholeOf(value: unknown): string {
  // `Number('')` is 0, so a blank must become NaN first or an empty field would show 0. "12.6"
  // gives "13", while "" and "abc" give "".
  const number = Math.round(Number(textOf(value) || Number.NaN));
  return Number.isFinite(number) ? String(number) : '';
}

/** Says why an instruction failed, to whoever points at its label. */
export function InstrFailTip({ data, instrLabel }: { data: TradeRow; instrLabel: ReactNode }) {
  const hasFailed = textOf(data[PBDicts.FN_EX_INSTRSTATUS]) === Constants.ex_instr_status_const.OrderFail;
  if (!hasFailed) return instrLabel;
  const reason = (
    <>
      {instrLabel} {textOf(data[PBDicts.FN_REMARK])}
    </>
  );
  return (
    <ToolTip type="error" placement="bottom-right" hasArrow={false} title={reason}>
      <span>{instrLabel}</span>
    </ToolTip>
  );
}

/** A tip that its user may not want again. The popup around it calls `done` when it was confirmed. */
export function CopyRepurchaseDataTip({ tipContent, ref }: { tipContent: ReactNode; ref?: Ref<{ done(): void }> }) {
  const [isUnwanted, setUnwanted] = useState(false);
  const { popupKey, settingHandler } = Config.pageConf.copyRepurchaseData;
  // Ticking the box saves nothing by itself. `done` writes the current choice, also when that is
  // false.
  useImperativeHandle(ref, () => ({ done: () => settingHandler.save(popupKey, 'noLongerRemind', isUnwanted) }));
  return (
    <>
      <p>{tipContent}</p>
      <Checkbox checked={isUnwanted} onChange={setUnwanted}>
        不再提醒
      </Checkbox>
    </>
  );
}

interface SignProps {
  className?: string;
  style?: CSSProperties;
}

export function ErrorIcon({ className, style }: SignProps) {
  return (
    <span className={classes('error-icon-wrapper', className)} style={style}>
      <Icon name="error" />
    </span>
  );
}

export function WarnIcon({ className, style }: SignProps) {
  return (
    <span className={classes('warn-wrapper', className)} style={style}>
      <Icon name="warning" />
    </span>
  );
}

export function EmptyData({ isMiniMode = false }: { isMiniMode?: boolean }) {
  const elsewhere = '极速模式不支持展示流水，请使用【流水导出】功能或【查询-交易流水】查看流水。';
  return <Empty title={isMiniMode ? elsewhere : '暂无数据'} />;
}

export function TipBox({ className, children }: { className?: string; children?: ReactNode }) {
  return <div className={classes('normal-tips', className)}>{children}</div>;
}
