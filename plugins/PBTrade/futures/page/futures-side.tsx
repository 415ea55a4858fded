import { Dict, ftBuySellFlag, ftDirection, getFtBuySellAndDirection } from '@ob/trade';
import { type ControlProps, RadioGroup } from '@ob/ui';
import { futuresFlagOf } from '../common/futures-form';
import './futures.css';

const sides = Object.values(ftBuySellFlag).map((value) => ({ value, label: Dict.ftBuySellFlagToCn[value] }));
const directions = Object.values(ftDirection).map((value) => ({ value, label: Dict.ftDirectionToCn[value] }));

/** Buying or selling, and opening or closing: two choices that make one flag. */
export function FuturesSide({ value, onChange }: ControlProps<string>) {
  const { buysell, direction } = getFtBuySellAndDirection(value);
  return (
    <span className="futures-side">
      <RadioGroup
        {...{ joined: true, label: '买卖', options: sides, value: buysell }}
        onChange={(side) => onChange(futuresFlagOf(side, direction))}
      />
      <RadioGroup
        {...{ joined: true, label: '开平', options: directions, value: direction }}
        onChange={(next) => onChange(futuresFlagOf(buysell, next))}
      />
    </span>
  );
}
