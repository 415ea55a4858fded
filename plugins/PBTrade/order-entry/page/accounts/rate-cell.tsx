import { filterDecimal, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { TradeAccounts } from './trade-accounts';

/** An account's part of a shared quantity, in relation to those of the others. */
export const RateCell = observer(function RateCell({ accounts, id }: { accounts: TradeAccounts; id: string }) {
  const rate = accounts.rates.get(id) ?? '';
  return (
    <input
      className="account-rate"
      aria-label="分摊比例"
      inputMode="decimal"
      placeholder="均分"
      value={rate}
      onChange={(event) => {
        const { value, fault } = filterDecimal(event.target.value, rate);
        if (fault) void toast({ type: 'warning', content: `${fault}，未填入` });
        // the one before must not divide the order in its place
        accounts.setRate(id, fault ? '' : value);
      }}
    />
  );
});
