/*
 * Draws the choice of a sell ratio beside a confirmation. Both handlers write to the store first
 * and then have the confirmation untype 'qty'. The number field is drawn only while the store's
 * selection is OTHER, and its value and its invalid mark are read back from the store.
 */
import { NumberField, Select } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { Confirmation } from '../../confirm-popups/common/confirmation';
import { OTHER, type ReduceHoldRatioStore, ratios } from '../common/holdings/reduce-ratio';
import './reduce-ratio.css';

interface ReduceHoldRatioProps {
  store: ReduceHoldRatioStore;
  confirmation: Confirmation;
}

/** How much of each holding is sold. What was typed into single rows gives way to it. */
export const ReduceHoldRatioSelect = observer(function ReduceHoldRatioSelect(props: ReduceHoldRatioProps) {
  const { store, confirmation } = props;
  return (
    <label className="reduce-ratio">
      减持比例
      <Select
        aria-label="减持比例"
        options={ratios}
        value={store.select}
        onChange={(ratio) => {
          store.choose(ratio);
          confirmation.untype('qty');
        }}
      />
      {store.select === OTHER && (
        <NumberField
          aria-label="自定义减持比例"
          placeholder="请输入"
          unit="%"
          {...{ min: 0, max: 100, decimals: 2 }}
          value={store.input}
          invalid={store.refusal !== ''}
          onChange={(text) => {
            // The text goes in as typed; a refusal that isn't empty marks the field.
            store.type(text);
            confirmation.untype('qty');
          }}
        />
      )}
    </label>
  );
});
