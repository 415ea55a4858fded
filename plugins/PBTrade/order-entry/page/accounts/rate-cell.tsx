import { numberOf } from '@ob/trade';
import { GridEditCell, NumberField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { TradeAccounts } from './trade-accounts';

/** An account's part of a shared quantity, in relation to those of the others. */
export const RateCell = observer(function RateCell({ accounts, id }: { accounts: TradeAccounts; id: string }) {
  // beside a part that was typed, an empty one is none
  const isEven = !accounts.accounts.some(({ rate }) => numberOf(rate) > 0);
  return (
    <GridEditCell>
      <NumberField
        aria-label="分摊比例"
        placeholder={isEven ? '均分' : '0'}
        decimals={2}
        value={accounts.rates.get(id) ?? ''}
        onChange={(rate) => accounts.setRate(id, rate)}
        onFocus={({ target }) => target.select()}
      />
    </GridEditCell>
  );
});
