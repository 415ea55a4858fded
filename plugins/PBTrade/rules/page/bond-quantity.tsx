import { numberOf } from '@ob/trade';
import { type NumberFieldProps, QuantityField } from '@ob/ui';
import { flushSync } from 'react-dom';
import { BOND_FACE, bondsText, faceText, shareOf, toldInFace } from '../common/bond-face';
import './bond-quantity.css';

export interface BondQuantityInputProps extends NumberFieldProps {
  /** Shows the face value in yuan. What it holds and tells are bonds all the same. */
  isFace: boolean;
  /** The user would rather type the other one. Without it he has no choice. */
  onFace?(isFace: boolean): void;
}

/** How many bonds, or their face value: the one field for it, in every form. */
export function BondQuantityInput(props: BondQuantityInputProps) {
  const { isFace, onFace, value, onChange, step = 1, placeholder, ...field } = props;
  const turn = () => {
    // half a bond that was typed as a face value is none
    if (value) onChange(String(Math.floor(numberOf(value)) || ''));
    onFace?.(!isFace);
  };
  const unit = isFace ? '元' : '张';
  return (
    <QuantityField
      {...field}
      value={isFace ? faceText(value) : value}
      onChange={(text) => onChange(isFace ? bondsText(text) : text)}
      step={isFace ? numberOf(step) * BOND_FACE : step}
      placeholder={isFace && placeholder ? toldInFace(placeholder) : placeholder}
      unit={
        onFace ? (
          <button
            type="button"
            className="bond-unit"
            tabIndex={-1}
            title={isFace ? '按面额（元）输入，点击改为按数量（张）' : '按数量（张）输入，点击改为按面额（元）'}
            disabled={field.disabled}
            onMouseDown={(event) => event.preventDefault()}
            onClick={({ currentTarget }) => {
              flushSync(turn);
              // whoever chooses the unit types the number next
              const input = currentTarget.closest('.tm-field')?.querySelector('input');
              input?.focus();
              input?.select();
            }}
          >
            {unit} ⇄
          </button>
        ) : (
          unit
        )
      }
    />
  );
}

const parts = [1, 2, 3, 4];

interface BondSharesProps {
  available: number;
  /** In which it is traded. */
  unit: unknown;
  onPick(num: string): void;
}

/** Fills in a part of what is available. */
export const BondShares = ({ available, unit, onPick }: BondSharesProps) => (
  <span className="bond-shares">
    {parts.map((part) => (
      <button key={part} type="button" tabIndex={-1} onClick={() => onPick(String(shareOf(available, part, unit)))}>
        {part === 1 ? '全部' : `1/${part}`}
      </button>
    ))}
  </span>
);
