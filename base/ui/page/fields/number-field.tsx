import {
  type ChangeEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { larger, type Numeric } from '../../../core/common/decimal';
import {
  caretAfter,
  groupedNumber,
  leftNumber,
  type NumberRules,
  pastedNumber,
  steppedNumber,
  typedNumber,
} from '../../common/form/number-text';
import { classes } from '../kit/classes';
import { TextField, type TextFieldProps } from '../kit/text-field';
import { useRefusal } from './refusal';
import { useValue } from './use-value';

export interface NumberFieldProps
  extends NumberRules,
    Omit<TextFieldProps, 'value' | 'onChange' | 'min' | 'max' | 'step' | 'suffix'> {
  /** The plain number as a text, without separators. */
  value: string;
  onChange(value: string): void;
  /** What the arrow keys add and take away. Without it they do nothing. */
  step?: Numeric;
  /** Where the steps end. What is typed beyond stays: a number is never changed behind the user's back. */
  min?: Numeric;
  max?: Numeric;
  /** What a text from elsewhere leaves that is no such number, where nothing means something: a value that is refused. */
  refusedAs?: string;
  /** Buttons for the steps. */
  stepButtons?: boolean;
  unit?: ReactNode;
}

/**
 * A number with separators between the thousands. A text from elsewhere that is none empties it: who goes on without
 * looking must not go on with the number before.
 */
export function NumberField(props: NumberFieldProps) {
  const { value, onChange, decimals, minus, step, min, max, refusedAs = '', stepButtons, unit, ...more } = props;
  const { className, ref, ...field } = more;
  const input = useRef<HTMLInputElement>(null);
  useImperativeHandle(ref, () => input.current!);
  // what isn't a number yet or not any more: "12.", "-", the letters of a Chinese word
  const [draft, setDraft] = useState<{ text: string; of: string }>();
  // it took nothing, and says so for as long as it is empty
  const [isRefused, setRefused] = useState(false);
  useEffect(() => {
    if (value !== '') setRefused(false);
  }, [value]);
  const isWrong = isRefused && value === '';
  const isBeyond = max !== undefined && larger(value, max);
  const caret = useRef<number | 'all'>(undefined);
  /** Since the focus came. */
  const hasTyped = useRef(false);
  // what stood there when a number went on, or began, as none that fits: "100.", ".", "-"
  const broken = useRef<{ text: string; before: string; reason: string; at: number; keys: number }>(undefined);
  const { refuse, forget, refusal } = useRefusal(input.current);
  const rules = { decimals, minus };
  // where 0 means nothing, or nothing 0, it becomes that, and is still the beginning of 0.05 or of -0.05
  const isStill = draft?.of === value || (value === '' && isZero(draft?.of)) || (draft?.of === '' && isZero(value));
  const isTyped = draft !== undefined && isStill;
  const shown = isTyped ? draft.text : groupedNumber(value);
  const isFixed = field.disabled || field.readOnly;

  /** Takes the text, with the caret behind so many of its figures, or all of it marked. */
  const take = (plain: string, figures: number | 'all', written = plain) => {
    forget();
    setRefused(false);
    const number = plain.replace(/\.$|^-$/, '');
    const isWhole = number === written && !isZero(number);
    setDraft(isWhole ? undefined : { text: groupedNumber(written), of: number });
    caret.current = figures;
    hasTyped.current = true;
    if (number !== value) onChange(number);
    // nothing is drawn: later it would catch whoever has gone on
    else if (isWhole && !isTyped) placeCaret();
  };
  const reject = (reason: string) => {
    refuse(reason);
    setDraft(undefined);
    setRefused(true);
    if (value !== refusedAs) onChange(refusedAs);
  };
  const placeCaret = () => {
    const { current: figures } = caret;
    caret.current = undefined;
    if (figures === undefined) return;
    // what is typed after a step, or an undone change, is another number: behind 400 a 500 would make 400,500 of it
    if (figures === 'all') return input.current?.setSelectionRange(0, shown.length);
    const at = caretAfter(shown, figures);
    input.current?.setSelectionRange(at, at);
  };
  useLayoutEffect(placeCaret);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that another number stands there
  useLayoutEffect(() => {
    // one that is told only now, as all that an account has: the figures behind it would be lost, and all of it sent
    if (!hasTyped.current && input.current === document.activeElement) input.current?.select();
  }, [value]);

  const insert = (event: InputEvent) => {
    const { value: text, selectionStart, selectionEnd } = event.target as HTMLInputElement;
    if (event.data === null || event.isComposing || event.inputType.startsWith('delete')) return;
    const before = text.slice(0, selectionStart ?? 0);
    const after = text.slice(selectionEnd ?? 0);
    if (event.inputType === 'insertText') {
      const last = broken.current;
      // an empty field takes the next number once its user has seen that this one is none, another one as soon as he selects it
      const isThere = last?.text === text && last.before === before && after === '';
      const isRest = isThere && (text !== '' || event.timeStamp - last.at < PAUSE);
      const reason = isRest ? last.reason : after === '' ? misfit(before, event.data, rules) : '';
      const keys = isRest ? last.keys + 1 : 1;
      broken.current = reason ? { text: before && text, before, reason, at: event.timeStamp, keys } : undefined;
      // the figures behind it aren't the number's: 100.5 would become 1005, and .5 would be 5
      if (reason && before) refuse(reason);
      else if (reason) reject(reason);
      const next = typedNumber(before + event.data + after, rules);
      const isNothing = next === value && before + after === text;
      // a 0 that stood there gives way: what is typed behind it would be lost, and the 0 sent; in front of it 5 became 50
      const isInFront = before === '' && after === text;
      const isInWay = isInFront || (after === '' && isZero(before) && next === undefined);
      const isNew = isInWay && isZero(text) && !isTyped && !isZero(event.data);
      const begun = isNew && !reason && typedNumber(event.data, rules);
      if (begun || reason || next === undefined || isNothing) event.preventDefault();
      if (begun) take(begun, begun.length);
      return;
    }
    event.preventDefault();
    const read = pastedNumber(event.data, rules);
    if ('fault' in read) return reject(`${read.fault}，未填入`);
    const whole = typedNumber(before + read.value + after, rules);
    if (whole === undefined) reject(`${before}${event.data.trim()}${after} 不是有效数字，未填入`);
    else take(whole, figuresOf(before) + read.value.length);
  };
  const latestInsert = useRef(insert);
  latestInsert.current = insert;
  useEffect(() => {
    const listen = (event: InputEvent) => latestInsert.current(event);
    const element = input.current;
    // React's event of this name tells neither what is pasted nor can it be stopped
    element?.addEventListener('beforeinput', listen);
    return () => element?.removeEventListener('beforeinput', listen);
  }, []);

  const change = (event: ChangeEvent<HTMLInputElement>) => {
    const { value: text, selectionStart } = event.target;
    const { isComposing, inputType = '' } = event.nativeEvent as InputEvent;
    if (isComposing) return setDraft({ text, of: value });
    const figures = figuresOf(text.slice(0, selectionStart ?? 0)) + (/^-?[.。]/.test(text) ? 1 : 0);
    const plain = inputType.startsWith('delete') ? undefined : typedNumber(text, rules);
    if (plain !== undefined) return take(plain, inputType.startsWith('history') ? 'all' : figures);
    const left = leftNumber(text, rules);
    if (left) take(left.value, figures, left.shown);
  };
  const go = (direction: 1 | -1) => {
    if (isFixed || step === undefined) return;
    take(steppedNumber(value, direction, { ...rules, step, min, max }), 'all');
  };
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    // an Enter there ends the number that is being typed: its owner still has the one before
    if (event.nativeEvent.isComposing) return;
    field.onKeyDown?.(event);
    if (event.defaultPrevented) return;
    const direction = ({ ArrowUp: 1, ArrowDown: -1 } as const)[event.key];
    if (direction && step !== undefined) {
      event.preventDefault();
      go(direction);
    }
    const { selectionStart: at, selectionEnd: end } = event.currentTarget;
    if (event.key === 'Backspace' || event.key === 'Delete') {
      const last = broken.current;
      const isAtEnd = at === end && at === shown.length;
      // takes back what wasn't taken, not the figure before it
      if (last?.text && last.text === shown && isAtEnd && event.timeStamp - last.at < PAUSE) {
        event.preventDefault();
        broken.current = last.keys > 1 ? { ...last, keys: last.keys - 1, at: event.timeStamp } : undefined;
        return;
      }
      // it is meant to be empty
      setRefused(false);
      broken.current = undefined;
    }
    // a separator can't be deleted: the figure behind it is meant
    if (at === null || at !== end) return;
    if (event.key === 'Backspace' && shown[at - 1] === ',') event.currentTarget.setSelectionRange(at - 1, at - 1);
    if (event.key === 'Delete' && shown[at] === ',') event.currentTarget.setSelectionRange(at + 1, at + 1);
  };

  const buttons = stepButtons && !isFixed && (
    <span className="steps">
      {([-1, 1] as const).map((direction) => (
        <button
          key={direction}
          type="button"
          tabIndex={-1}
          aria-label={direction > 0 ? '增加' : '减少'}
          onPointerDown={(event) => event.preventDefault()}
          onClick={() => go(direction)}
        >
          {direction > 0 ? '+' : '−'}
        </button>
      ))}
    </span>
  );
  return (
    <>
      <TextField
        {...field}
        ref={input}
        className={classes('tm-number', className)}
        placeholder={isWrong ? '请重新输入' : field.placeholder}
        invalid={field.invalid || isWrong || isBeyond}
        data-beyond={isBeyond || undefined}
        value={shown}
        onChange={change}
        onKeyDown={press}
        onCompositionStart={({ currentTarget }) => {
          // a Chinese keyboard's wide figures, too, take the place of a 0 that stood there
          if (!isTyped && isZero(shown)) currentTarget.select();
        }}
        onCompositionEnd={(event) => {
          const text = event.currentTarget.value;
          const plain = typedNumber(text, rules);
          setDraft(undefined);
          if (plain !== undefined) take(plain, Number.POSITIVE_INFINITY);
          else {
            reject(`${text} 不是有效数字，未填入`);
            broken.current = { text: '', before: '', reason: '请重新输入', at: event.timeStamp, keys: 1 };
          }
        }}
        onBlur={(event) => {
          setDraft(undefined);
          broken.current = undefined;
          hasTyped.current = false;
          forget();
          field.onBlur?.(event);
        }}
        suffix={
          (unit || buttons) && (
            <>
              {buttons}
              {unit}
            </>
          )
        }
      />
      {refusal}
    </>
  );
}

/** The step is a tick of the market. There is none from no price: nobody means to sell at 0.01. */
export function PriceField({ decimals = 2, step = 10 ** -decimals, ...field }: NumberFieldProps) {
  return <NumberField stepButtons {...field} {...(field.value && { step })} decimals={decimals} />;
}

/** In lots of a hundred, which the arrow keys keep to. */
export function QuantityField(props: NumberFieldProps) {
  return <NumberField step={100} unit="股" {...props} />;
}

export interface IntegerInputProps extends Omit<NumberFieldProps, 'value' | 'onChange' | 'decimals' | 'defaultValue'> {
  value?: string;
  defaultValue?: string | number;
  onChange?(value: string): void;
}

/** A whole number, kept by the field itself unless the caller keeps it. */
export function IntegerInput({ value, defaultValue = '', onChange, ...field }: IntegerInputProps) {
  const [text, setText] = useValue(value, String(defaultValue));
  return (
    <NumberField
      step={1}
      {...field}
      value={text}
      onChange={(typed) => {
        setText(typed);
        onChange?.(typed);
      }}
    />
  );
}

/** In ms: what is typed sooner belongs to the number before. */
const PAUSE = 1000;

/** Why a number that whoever types has in mind isn't one for this field. */
function misfit(before: string, key: string, { decimals, minus }: NumberRules): string {
  if (!decimals && /^[.。．]$/.test(key)) return '只能填写整数，小数未填入';
  return !before && !minus && /^[-−－]$/.test(key) ? '不能为负数，未填入' : '';
}

const isZero = (number: string | undefined): boolean => Boolean(number) && Number(number) === 0;

function figuresOf(text: string): number {
  return text.replaceAll(',', '').length;
}
