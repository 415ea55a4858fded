/*
 * Draws the algorithm part of an order form from an `AlgoSelectionStore`: a choice of none, the
 * automatic chase or an algorithm, and below it what that choice needs. For an algorithm,
 * `AlgorithmParams` sorts the store's fields into lines and `ParamBox` picks an input for each.
 * The inputs keep no values themselves: they show what the store holds and hand each change back
 * to it, and the observers draw anew.
 */
import { isRecord, PriceMode, textOf } from '@ob/trade';
import { Button, Checkbox, FormRow, Icon, NumberField, type Option, Select, TextField, TimeField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { SelectType } from '../../rules/common/algorithm-checks';
import { type AlgoParam, isGroupOn, kindOf } from '../common/algo-params';
import type { AlgoField, AlgoSelectionStore, AlgoTypeStore } from '../common/algo-store';
import { loadAlgorithms } from './algo-selections';
import { ChaseField, type ChaseFieldProps } from './chase-field';
import { openAlgoShowSettings } from './show-algo-settings';
import './algorithm-field.css';

/**
 * The limit price has to stay first, because a form with `isLimited` takes only the first entry.
 */
export const algoPrices: readonly Option[] = [
  { value: PriceMode.LIMIT_PRICE, label: '限价' },
  { value: PriceMode.ANY_PRICE, label: '任意价' },
];

export interface AlgorithmFieldProps extends Omit<ChaseFieldProps, 'store'> {
  selection: AlgoSelectionStore;
  /** The price is not the user's to leave open. */
  isLimited?: boolean;
}

/** In an order form: who carries the orders out, and what it has to know for that. */
export const AlgorithmField = observer(function AlgorithmField(props: AlgorithmFieldProps) {
  const { selection, isLimited, ...chasing } = props;
  const { algorithms: store, isQXAlgo, chase, selectType } = selection;
  const root = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // When the selection asks for attention, the first input in this field gets the focus. The
    // listener is disposed of when the field goes or gets another selection, so that none is left
    // on the old one.
    const listening = selection.onAsked(() => root.current?.querySelector('input')?.focus());
    return () => listening.dispose();
  }, [selection]);
  // Until the permissions are there, no algorithm is offered. An entry with an empty key is
  // dropped below, since the empty value already stands for using none.
  const offered = store.permissionInit ? store.algoTypeArr : [];
  const options = [
    { value: '', label: '不使用' },
    ...(chase ? [{ value: SelectType.AutoOrder as string, label: chase.currentAlgoName }] : []),
    ...offered.filter(({ key }) => key).map(({ key, text }) => ({ value: key, label: text })),
  ];
  // one that this business doesn't have stays in sight: it is refused when the order is sent
  if (isQXAlgo && !options.some(({ value }) => value === store.algoType)) {
    options.push({ value: store.algoType, label: store.currentAlgoName });
  }
  return (
    <div ref={root} className="algorithm" data-field="algorithm">
      <FormRow label="算法">
        <Select
          aria-label="算法"
          options={options}
          value={isQXAlgo ? store.algoType : selectType}
          onChange={(id) => selection.choose(id)}
          onFocus={loadAlgorithms}
        />
        {isQXAlgo && (
          <Select
            aria-label="执行价格"
            className="prices"
            options={isLimited ? algoPrices.slice(0, 1) : algoPrices}
            value={store.priceMode}
            onChange={(mode) => selection.setPriceMode(mode)}
          />
        )}
        {store.allAlgoType.some(({ key }) => key) && (
          <button
            type="button"
            className="tm-icon-button"
            tabIndex={-1}
            title="算法展示设置"
            onClick={() => openAlgoShowSettings(store.allAlgoType.map(({ key }) => key))}
          >
            <Icon name="columns" />
          </button>
        )}
      </FormRow>
      {chase && selectType === SelectType.AutoOrder && <ChaseField store={chase} {...chasing} />}
      {isQXAlgo && <AlgorithmParams store={store} />}
    </div>
  );
});

/** What the chosen algorithm has to know. */
export const AlgorithmParams = observer(({ store }: { store: AlgoTypeStore }) =>
  linesOf(store.fields).map((fields) => (
    <FormRow key={fields[0]!.name} group label={captionOf(fields)}>
      {fields.map(({ name, label, param }) => (
        <ParamBox
          key={name}
          {...{ label, param }}
          value={store.valueOf(name)}
          onChange={(value) => store.setStoreValue(name, value)}
        />
      ))}
    </FormRow>
  )),
);

/** What has one description stands in one line: when it begins and when it ends. */
function linesOf(fields: readonly AlgoField[]): AlgoField[][] {
  // Fields are gathered by the description object itself, not by its name, so two fields share a
  // line only if they hold the very same object. A `Map` keeps the order of insertion, so lines
  // stand in the order of their first fields.
  const lines = new Map<AlgoParam, AlgoField[]>();
  for (const field of fields) lines.set(field.param, [...(lines.get(field.param) ?? []), field]);
  return [...lines.values()];
}

function captionOf(fields: readonly AlgoField[]): string {
  // A line has one caption, so a pair of times gets a common one; each input still has its own
  // label for assistive technology.
  return fields.length > 1 && kindOf(fields[0]!.param) === 'duration' ? '起止时间' : fields[0]!.label;
}

interface ParamBoxProps {
  label: string;
  param: AlgoParam;
  /**
   * Its shape depends on the kind: `{ disable }` for a group, a list of two-digit parts for a
   * time, `{ dir, value, type }` for an offset, and text otherwise.
   */
  value: unknown;
  onChange(value: unknown): void;
}

function ParamBox({ label, param, value, onChange }: ParamBoxProps) {
  const { options, tag, children } = param;
  const kind = kindOf(param);
  if (children) {
    // Despite its name, `disable` is true when the box is ticked, the same meaning that
    // `toldValues` gives it. Turning it round here alone would send groups that are off.
    const turn = (disable: boolean) => onChange({ disable });
    return (
      <Checkbox checked={isGroupOn(value)} onChange={turn}>
        启用
      </Checkbox>
    );
  }
  if (kind === 'duration') {
    const parts = Array.isArray(value) ? value : [];
    // "093000" becomes ["09", "30", "00"], and `join` above makes it one text again. An empty time
    // is handled apart because `match` would give null for it.
    const take = (time: string) => onChange(time ? time.match(/../g) : []);
    return <TimeField aria-label={label} value={parts.join('')} onChange={take} />;
  }
  if (kind === 'offset') return <AlgoOffsetField label={label} value={value} onChange={onChange} />;
  // Asked before the number kind, so a parameter with options gets a list whether or not it is a
  // number.
  if (options) {
    const choices = options.map(({ val, text }) => ({ value: val, label: text }));
    return <Select aria-label={label} options={choices} value={textOf(value)} onChange={onChange} />;
  }
  if (kind === 'number') {
    return <NumberField aria-label={label} decimals={2} unit={tag} value={textOf(value)} onChange={onChange} />;
  }
  return <TextField aria-label={label} value={textOf(value)} onChange={({ target }) => onChange(target.value)} />;
}

const units = [
  { value: '0', label: '价格单位' },
  { value: '1', label: '‱' },
  { value: '2', label: '元' },
];

/** So much above or below a price. */
export function AlgoOffsetField({ label, value, onChange }: Omit<ParamBoxProps, 'param'>) {
  // Whatever the value already has wins over these defaults, and one that isn't a record starts as
  // an empty plus. Each change below sends the whole offset, so picking a direction keeps the
  // figure and the unit.
  const offset = { dir: '1', value: '', type: '0', ...(isRecord(value) ? value : {}) };
  return (
    <>
      {(['1', '-1'] as const).map((dir) => (
        <Button
          key={dir}
          className="direction"
          aria-label={`${label}${dir === '1' ? '加' : '减'}`}
          aria-pressed={offset.dir === dir}
          onClick={() => onChange({ ...offset, dir })}
        >
          {dir === '1' ? '+' : '-'}
        </Button>
      ))}
      <NumberField
        aria-label={label}
        // four figures: "1,000"
        maxLength={5}
        value={textOf(offset.value)}
        onChange={(text) => onChange({ ...offset, value: text })}
      />
      <Select
        aria-label={`${label}单位`}
        options={units}
        value={offset.type}
        onChange={(type) => onChange({ ...offset, type })}
      />
    </>
  );
}
