import { Button, classes } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { OrderSide } from '../common/order-business';
import type { OrderModel } from '../common/order-model';
import './side-buttons.css';

export interface ButtonWithPriceProps {
  dataSource: { readonly value: string; readonly label: string };
  theme?: NonNullable<OrderSide['colour']>;
  disabled?: boolean;
  /** Enter in the form presses it. */
  isMain?: boolean;
  onClick(): void;
}

/** Orders at the price that stands on it. */
export function ButtonWithPrice({ dataSource, theme = 'red', disabled, isMain, onClick }: ButtonWithPriceProps) {
  return (
    <Button
      className={classes('button-with-price', `theme-${theme}`)}
      htmlType={isMain ? 'submit' : 'button'}
      disabled={disabled}
      aria-label={dataSource.label}
      onClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        // the second click of a double click, after a quick answer to the first
        if (event.detail < 2) onClick();
      }}
    >
      <b>{dataSource.value || '--'}</b>
      <span>
        {dataSource.label} {isMain && <small>Enter</small>}
      </span>
    </Button>
  );
}

/** A button for each side. Enter presses the one that was used last. */
export const SideButtons = observer(function SideButtons(props: {
  order: OrderModel;
  lines: readonly (readonly OrderSide[])[];
}) {
  const { order, lines } = props;
  const { side: chosen, form } = order;
  return (
    <div className="side-buttons" role="group" aria-label="下单" aria-busy={form.isSubmitting}>
      {lines.map((sides) => (
        <div key={sides[0]!.value}>
          {sides.map((side) => (
            <ButtonWithPrice
              key={side.value}
              dataSource={{ value: order.priceOn(side), label: side.label }}
              theme={side.colour ?? (side.theme === 'sell' ? 'green' : 'red')}
              isMain={side.value === chosen.value}
              onClick={() => order.sendSide(side.value)}
            />
          ))}
        </div>
      ))}
    </div>
  );
});
