import { filterDecimal } from '@ob/ui';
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
      onChange={(event) => accounts.setRate(id, filterDecimal(event.target.value, rate).value)}
    />
  );
});
