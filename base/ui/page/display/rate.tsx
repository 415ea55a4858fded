import { useId } from 'react';
import { classes } from '../kit/classes';

/** How content somebody is: the mouth of the face, and what it means. */
const items = [
  { value: 1, label: '非常不满意', mouth: 'M5.4 11.2q2.6-3 5.2 0' },
  { value: 2, label: '不满意', mouth: 'M5.6 10.8q2.4-1.6 4.8 0' },
  { value: 3, label: '一般', mouth: 'M5.6 10.4h4.8' },
  { value: 4, label: '满意', mouth: 'M5.6 9.8q2.4 1.8 4.8 0' },
  { value: 5, label: '非常满意', mouth: 'M5.2 9.4q2.8 3.6 5.6 0' },
] as const;

export interface RateProps {
  value?: number;
  onChange?(value: number): void;
  /** Else all up to the chosen one are lit. */
  highlightSelectedOnly?: boolean;
  disabled?: boolean;
}

export function Rate({ value = 0, onChange, highlightSelectedOnly = true, disabled }: RateProps) {
  const name = useId();
  return (
    <span className="tm-rate" role="radiogroup" aria-label="满意度">
      {items.map((item) => (
        <label key={item.value}>
          <input
            type="radio"
            name={name}
            checked={item.value === value}
            disabled={disabled}
            onChange={() => onChange?.(item.value)}
          />
          <RateItem highlightSelectedOnly={highlightSelectedOnly} value={value} itemValue={item.value} />
        </label>
      ))}
    </span>
  );
}

interface RateItemProps {
  highlightSelectedOnly: boolean;
  value: number;
  itemValue: number;
}

export function RateItem({ highlightSelectedOnly, value, itemValue }: RateItemProps) {
  const item = items.find((one) => one.value === itemValue);
  const isActive = highlightSelectedOnly ? itemValue === value : itemValue <= value;
  return (
    <span className={classes('face', isActive && 'active')}>
      <svg viewBox="0 0 16 16" width={22} height={22} aria-hidden="true">
        <circle cx="8" cy="8" r="6.6" />
        <path d={`M5.8 6.2v.4M10.2 6.2v.4${item?.mouth ?? ''}`} />
      </svg>
      {item?.label}
    </span>
  );
}
