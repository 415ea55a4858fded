/*
 * Lets a time of day be typed, stepped with the arrow keys or pasted, in separate inputs for its
 * parts. One inner component handles keys, focus and limits but keeps no text; the fields around
 * it keep what was typed, so that a half-written part survives the caller's answer. One of them
 * speaks in joined figures such as 093000 and is empty until complete, a second pairs two of these
 * as a range, and the last reports the parts themselves, complete or not.
 */
import { type CSSProperties, type KeyboardEvent, useRef, useState } from 'react';
import { classes } from '../kit/classes';
import { pressField } from '../kit/text-field';

/**
 * The highest value of each part, by the same index as `names` and `parts`. Without seconds the
 * third is not used.
 */
const limits = [23, 59, 59] as const;
const names = ['时', '分', '秒'] as const;

interface TimePartsProps {
  parts: readonly string[];
  /**
   * `typed` is the new text of the part at `index`, but after a paste it is all parts joined, such
   * as 093000.
   */
  onChange(parts: string[], typed: string, index: number): void;
  /**
   * Goes to the first input alone, so that a caption's `htmlFor` leads to the hours.
   */
  id?: string;
  'aria-label'?: string;
  invalid?: boolean;
  disabled?: boolean;
  readOnly?: boolean;
  className?: string;
  style?: CSSProperties;
}

/** Two figures each for hours, minutes and seconds. A full one leads to the next. */
function TimeParts({ parts, onChange, id, invalid, disabled, readOnly, className, style, ...rest }: TimePartsProps) {
  const box = useRef<HTMLSpanElement>(null);
  const label = rest['aria-label'] ?? '';
  // Finds the inputs by their order in the box, so no other input may stand in it. Past the last
  // part there is none and the focus stays. The text is selected so that the next figure replaces
  // it.
  const go = (index: number) => {
    const input = box.current?.querySelectorAll('input')[index];
    input?.focus();
    input?.select();
  };
  const put = (index: number, typed: string) =>
    onChange(
      parts.map((part, at) => (at === index ? typed : part)),
      typed,
      index,
    );
  // Refuses all but up to two figures, and an empty text is allowed. What is too high becomes the
  // limit: 75 minutes turn into 59. A single figure stays as it is, since a second may follow.
  const type = (index: number, text: string) => {
    if (!/^\d{0,2}$/.test(text)) return;
    put(index, Number(text) > limits[index]! ? String(limits[index]) : text);
    if (text.length === 2) go(index + 1);
  };
  const press = (event: KeyboardEvent<HTMLInputElement>, index: number) => {
    const step = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    const { value } = event.currentTarget;
    if (step && !readOnly) {
      const count = limits[index]! + 1;
      // Adding `count` keeps the remainder from being negative, so the part wraps around: from 00
      // hours down is (0 - 1 + 24) % 24 = 23, and from 23 up is 48 % 24 = 0. An empty part counts
      // as 0.
      put(index, String((Number(value) + step + count) % count).padStart(2, '0'));
    } else if (event.key === 'Backspace' && !value && index > 0) go(index - 1);
    else if (event.key === 'ArrowLeft' && index > 0) go(index - 1);
    else if (event.key === 'ArrowRight' && index < parts.length - 1) go(index + 1);
    else return;
    // Reached only by keys that did something here. Without it Backspace would go on to delete in
    // the part that has just got the focus.
    event.preventDefault();
  };
  return (
    <span
      ref={box}
      className={classes('tm-field tm-time', invalid && 'invalid', className)}
      style={style}
      onMouseDown={pressField}
    >
      {parts.map((part, index) => (
        <span key={names[index]}>
          {index > 0 && ' : '}
          <input
            id={index ? undefined : id}
            aria-label={label + names[index]}
            aria-invalid={invalid}
            inputMode="numeric"
            autoComplete="off"
            placeholder="--"
            {...{ disabled, readOnly }}
            value={part}
            onChange={(event) => type(index, event.target.value)}
            onFocus={(event) => event.target.select()}
            onKeyDown={(event) => press(event, index)}
            onPaste={(event) => {
              // Separators are optional and the first part may have one figure: 930 is read as 9
              // and 30, 093000 as 09, 30 and 00. Seconds that are missing become 00. Other texts
              // are left to the browser's own paste, and so to `type`.
              const all = /^\s*(\d{1,2})\D?(\d{2})\D?(\d{2})?\s*$/.exec(event.clipboardData.getData('text'));
              if (!all || readOnly) return;
              event.preventDefault();
              const pasted = parts.map((_, at) => (all[at + 1] ?? '00').padStart(2, '0'));
              // A time beyond the limits is dropped as a whole, not lowered as in typing.
              if (pasted.every((one, at) => Number(one) <= limits[at]!)) onChange(pasted, pasted.join(''), index);
            }}
          />
        </span>
      ))}
    </span>
  );
}

export interface TimeFieldProps extends Omit<TimePartsProps, 'parts' | 'onChange'> {
  /** As 093000, or 0930 without seconds. Empty as long as a part is missing. */
  value: string;
  onChange(time: string): void;
  withoutSeconds?: boolean;
}

/** A time of day. */
export function TimeField({ value, onChange, withoutSeconds, ...rest }: TimeFieldProps) {
  const count = withoutSeconds ? 2 : 3;
  const [draft, setDraft] = useState<string[]>();
  const written = Array.from({ length: count }, (_, at) => value.slice(2 * at, 2 * at + 2));
  // The draft counts only while it means the same as `value`. With 1 typed for the hours of
  // 093000, the caller gets 013000 and the field still shows 1, so that a 4 can follow. Any other
  // value from outside replaces the draft.
  const parts = draft && timeOf(draft) === value ? draft : written;
  return (
    <TimeParts
      {...rest}
      parts={parts}
      onChange={(typed) => {
        setDraft(typed);
        // While parts are missing the time stays empty, and the caller hears nothing new.
        if (timeOf(typed) !== value) onChange(timeOf(typed));
      }}
    />
  );
}

/**
 * A part with one figure is padded, so 9, 30, 00 gives 093000; one empty part makes the whole time
 * empty.
 */
function timeOf(parts: readonly string[]): string {
  return parts.every(Boolean) ? parts.map((part) => part.padStart(2, '0')).join('') : '';
}

export interface TimeRange {
  begin: string;
  end: string;
}

export interface TimeRangeFieldProps extends Omit<TimeFieldProps, 'value' | 'onChange'> {
  value: TimeRange;
  onChange(range: TimeRange): void;
}

export function TimeRangeField({ value, onChange, invalid, id, ...rest }: TimeRangeFieldProps) {
  const { begin = '', end = '' } = value;
  const label = rest['aria-label'] ?? '';
  // Times of equal length compare as texts just as they do as times. Equal ends are allowed, and
  // an open end is not wrong. The range is only marked, and still reported.
  const isWrong = invalid || Boolean(begin && end && begin > end);
  return (
    <span className="tm-range">
      <TimeField
        {...rest}
        id={id}
        aria-label={`${label}起`}
        invalid={isWrong}
        value={begin}
        onChange={(time) => onChange({ begin: time, end })}
      />
      至
      <TimeField
        {...rest}
        aria-label={`${label}止`}
        invalid={isWrong}
        value={end}
        onChange={(time) => onChange({ begin, end: time })}
      />
    </span>
  );
}

export interface TimeInputProps {
  /** Hours, minutes and seconds, or a text of them (09:30:00). The parts of a text are always reported with two figures. */
  defaultValue?: readonly (string | number)[] | string;
  timeChange?(values: string[], typed: string, index: number): void;
  withoutSeconds?: boolean;
  'aria-label'?: string;
  invalid?: boolean;
  disabled?: boolean;
  style?: CSSProperties;
  className?: string;
}

export function TimeInput({ defaultValue = [], timeChange, withoutSeconds, ...rest }: TimeInputProps) {
  const isText = typeof defaultValue === 'string';
  const given = Array.from({ length: withoutSeconds ? 2 : 3 }, (_, at) =>
    String((isText ? defaultValue.match(/\d{1,2}/g)?.[at] : defaultValue[at]) ?? ''),
  );
  // `of` is what the caller gave when `parts` was last set, by which a new time from outside is
  // told from an unchanged one.
  const [shown, setShown] = useState({ parts: given, of: given });
  // the caller may hand back what was typed: only another time replaces it
  const differs = (parts: readonly string[]) => given.some((part, at) => Number(part) !== Number(parts[at]));
  // Set while rendering, so that the old time is not drawn first; `of` then equals `given`, which
  // ends the repetition. Compared as numbers, a typed 9 that comes back as 09 stays 9.
  if (differs(shown.of)) setShown({ parts: differs(shown.parts) ? given : shown.parts, of: given });
  return (
    <TimeParts
      {...rest}
      parts={shown.parts}
      onChange={(parts, typed, index) => {
        setShown({ parts, of: given });
        timeChange?.(isText ? parts.map((part) => part.padStart(2, '0')) : parts, typed, index);
      }}
    />
  );
}
