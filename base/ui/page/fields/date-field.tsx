import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import {
  type Day,
  dayOf,
  type Month,
  readDay,
  readMonth,
  shiftDay,
  shiftMonth,
  weeksOf,
  writeDay,
} from '../../../core/common/calendar';
import { classes } from '../kit/classes';
import { Floating } from '../kit/floating';
import { Icon } from '../kit/icons';
import { TextField, type TextFieldProps } from '../kit/text-field';
import { useRefusal } from './refusal';

type FieldProps = Omit<TextFieldProps, 'value' | 'onChange' | 'defaultValue'>;

export interface DateFieldProps extends FieldProps {
  /** As 20240105, or empty. */
  value: Day;
  onChange(day: Day): void;
  /** How it is shown: YYYY-MM-DD unless given. */
  format?: string;
  isDisabled?(day: Day): boolean;
  /** A day must stand there. */
  keepsValue?: boolean;
  onOpenChange?(isOpen: boolean): void;
  /** A button that leads to today. */
  showToday?: boolean;
}

const weekdays = ['一', '二', '三', '四', '五', '六', '日'];

/** A day, typed or taken from a calendar. */
export function DateField({ format, showToday, ...props }: DateFieldProps) {
  const today = dayOf(new Date());
  return (
    <CalendarField
      {...props}
      placeholder={props.placeholder ?? format ?? 'YYYY-MM-DD'}
      start={today}
      read={(text) => readDay(text, today)}
      write={(day) => writeDay(day, format)}
      steps={{ ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }}
      move={shiftDay}
      turn={shiftMonth}
      heading={(day) => `${day.slice(0, 4)}年${+day.slice(4, 6)}月`}
      rowsOf={weeksOf}
      heads={weekdays}
      draw={(day) => +day.slice(6)}
      isOutside={(day, marked) => day.slice(0, 6) !== marked.slice(0, 6)}
      now={today}
      footer={showToday ? '今天' : undefined}
    />
  );
}

export interface MonthFieldProps extends FieldProps {
  /** As 202401, or empty. */
  value: Month;
  onChange(month: Month): void;
  isDisabled?(month: Month): boolean;
  keepsValue?: boolean;
  renderMonth?(month: Month): ReactNode;
}

export function MonthField({ renderMonth, ...props }: MonthFieldProps) {
  const now = dayOf(new Date()).slice(0, 6);
  return (
    <CalendarField
      {...props}
      placeholder={props.placeholder ?? 'YYYY-MM'}
      start={now}
      read={readMonth}
      write={(month) => writeDay(month, 'YYYY-MM')}
      steps={{ ArrowLeft: -1, ArrowRight: 1, ArrowUp: -3, ArrowDown: 3 }}
      move={shiftMonth}
      turn={(month, pages) => shiftMonth(month, pages * 12)}
      heading={(month) => `${month.slice(0, 4)}年`}
      rowsOf={(month) =>
        [0, 3, 6, 9].map((row) => [1, 2, 3].map((at) => shiftMonth(`${month.slice(0, 4)}01`, row + at - 1)))
      }
      draw={renderMonth ?? ((month) => `${+month.slice(4)}月`)}
      now={now}
    />
  );
}

interface CalendarFieldProps extends FieldProps {
  value: string;
  onChange(value: string): void;
  isDisabled?(value: string): boolean;
  keepsValue?: boolean;
  onOpenChange?(isOpen: boolean): void;
  /** Where the calendar opens when nothing is chosen. */
  start: string;
  read(text: string): string | undefined;
  write(value: string): string;
  steps: Partial<Record<string, number>>;
  move(value: string, steps: number): string;
  /** To another page. */
  turn(value: string, pages: number): string;
  heading(value: string): string;
  rowsOf(value: string): string[][];
  heads?: readonly string[];
  draw(value: string): ReactNode;
  isOutside?(value: string, marked: string): boolean;
  now: string;
  footer?: string;
}

/** What days and months have in common: a text, and pages to choose from that the arrow keys go through. */
function CalendarField(props: CalendarFieldProps) {
  const {
    value,
    onChange,
    isDisabled = () => false,
    keepsValue,
    onOpenChange,
    start,
    read,
    write,
    steps,
    move,
    turn,
    ...more
  } = props;
  const { heading, rowsOf, heads, draw, isOutside, now, footer, className, ...field } = more;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [typed, setTyped] = useState<string>();
  const [marked, setMarked] = useState<string>();
  const before = useRef(value);
  const { refuse, forget, refusal } = useRefusal(anchor);
  const id = useId();
  const isFixed = field.disabled || field.readOnly;
  const isOpen = marked !== undefined && !isFixed;
  const told = useEffectEvent((isNow: boolean) => onOpenChange?.(isNow));
  useEffect(() => told(isOpen), [isOpen]);

  const open = () => !isFixed && setMarked(read(write(value || start)) ?? start);
  const take = (chosen: string) => {
    if (isDisabled(chosen)) return;
    setTyped(undefined);
    setMarked(undefined);
    if (chosen !== value) onChange(chosen);
  };
  /** A whole day counts at once, so that a form that is sent then has it. "2026-2-3" may become the 30th. */
  const type = (text: string) => {
    forget();
    if (typed === undefined) before.current = value;
    setTyped(text);
    const meant = read(text);
    if (!meant || isDisabled(meant)) return;
    if (marked) setMarked(meant);
    if (text.replace(/\D/g, '') === meant && meant !== value) onChange(meant);
  };
  /** Takes what was typed, or says why not and goes back to what stood there. */
  const settle = (): boolean => {
    const text = typed?.trim();
    if (text === undefined) return true;
    setTyped(undefined);
    const meant = text ? read(text) : '';
    const isTaken = meant ? !isDisabled(meant) : meant === '' && !keepsValue;
    const next = isTaken ? meant! : before.current;
    if (next !== value) onChange(next);
    if (isTaken) return true;
    const reason = meant ? `${write(meant)} 不可选` : text ? `“${text}”不是有效日期` : '日期不能为空';
    refuse(`${reason}，${next ? `仍为 ${write(next)}` : '未填入'}`);
    return false;
  };
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    field.onKeyDown?.(event);
    if (event.defaultPrevented || event.nativeEvent.isComposing || isFixed) return;
    if (event.key === 'Enter' && typed !== undefined) {
      setMarked(undefined);
      // one that closed the calendar sends no form
      if (settle() && !isOpen) return;
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    const isSideways = event.key === 'ArrowLeft' || event.key === 'ArrowRight';
    const page = { PageUp: -1, PageDown: 1 }[event.key];
    const step = steps[event.key];
    if (!isOpen) {
      if (event.key !== 'ArrowDown') return;
      open();
    } else if (page) setMarked(turn(marked, page));
    // in what is typed they move the caret
    else if (step && !(isSideways && typed !== undefined)) {
      setTyped(undefined);
      setMarked(move(marked, step));
    } else if (event.key === 'Enter' && !event.repeat) take(marked);
    else if (event.key === 'Escape') {
      setMarked(undefined);
      setTyped(undefined);
      if (typed !== undefined && before.current !== value) onChange(before.current);
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <span ref={setAnchor} className={classes('tm-date', className)}>
      <TextField
        {...field}
        invalid={field.invalid || refusal !== undefined}
        role="combobox"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        aria-activedescendant={isOpen ? `${id}-${marked}` : undefined}
        value={typed ?? (value && write(value))}
        onChange={(event) => type(event.target.value)}
        onClick={open}
        onFocus={(event) => {
          event.target.select();
          field.onFocus?.(event);
        }}
        onBlur={(event) => {
          setMarked(undefined);
          settle();
          field.onBlur?.(event);
        }}
        onKeyDown={press}
        suffix={
          !field.readOnly && (
            <button
              type="button"
              className="open"
              tabIndex={-1}
              disabled={field.disabled}
              aria-label="日历"
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => {
                anchor?.querySelector('input')?.focus();
                open();
              }}
            >
              <Icon name="calendar" />
            </button>
          )
        }
      />
      {isOpen && (
        <Floating anchor={anchor} className="tm-calendar" onMouseDown={(event) => event.preventDefault()}>
          <header>
            <button
              type="button"
              className="turn"
              tabIndex={-1}
              aria-label="上一页"
              onClick={() => setMarked(turn(marked, -1))}
            >
              ‹
            </button>
            <b aria-live="polite">{heading(marked)}</b>
            <button
              type="button"
              className="turn"
              tabIndex={-1}
              aria-label="下一页"
              onClick={() => setMarked(turn(marked, 1))}
            >
              ›
            </button>
          </header>
          <table id={id} role="grid">
            {heads && (
              <thead>
                <tr>
                  {heads.map((head) => (
                    <th key={head}>{head}</th>
                  ))}
                </tr>
              </thead>
            )}
            <tbody>
              {rowsOf(marked).map((row) => (
                <tr key={row[0]}>
                  {row.map((one) => (
                    <td
                      key={one}
                      id={`${id}-${one}`}
                      aria-selected={one === value}
                      aria-disabled={isDisabled(one)}
                      aria-current={one === now ? 'date' : undefined}
                      className={classes(one === marked && 'marked', isOutside?.(one, marked) && 'outside')}
                      onClick={() => take(one)}
                    >
                      {draw(one)}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
          {footer && (
            <button type="button" tabIndex={-1} className="now" disabled={isDisabled(now)} onClick={() => take(now)}>
              {footer}
            </button>
          )}
        </Floating>
      )}
      {refusal}
    </span>
  );
}

export interface DateRange {
  begin: Day;
  end: Day;
}

export interface DateRangeFieldProps extends Omit<DateFieldProps, 'value' | 'onChange'> {
  value: DateRange;
  onChange(range: DateRange): void;
}

/** From one day to another, both included. The last is not before the first. */
export function DateRangeField({ value, onChange, isDisabled, invalid, id, ...field }: DateRangeFieldProps) {
  const { begin = '', end = '' } = value;
  const label = field['aria-label'] ?? '';
  return (
    <span className="tm-range">
      <DateField
        {...field}
        id={id}
        aria-label={`${label}起`}
        {...{ isDisabled, invalid: invalid || isReversed(value) }}
        value={begin}
        onChange={(day) => onChange({ begin: day, end })}
      />
      至
      <DateField
        {...field}
        aria-label={`${label}止`}
        isDisabled={(day) => day < begin || Boolean(isDisabled?.(day))}
        invalid={invalid || isReversed(value)}
        value={end}
        onChange={(day) => onChange({ begin, end: day })}
      />
    </span>
  );
}

/** For the checks of a form. */
export function isReversed({ begin, end }: DateRange): boolean {
  return Boolean(begin && end) && begin > end;
}
