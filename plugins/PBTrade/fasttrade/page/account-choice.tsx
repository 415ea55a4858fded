import { accountBusiFlag, asset_path_type } from '@ob/trade';
import { AssetSelect } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { FastDesk } from './fast-host';

const forShares = new Set<string | undefined>([accountBusiFlag.stock, accountBusiFlag.credit]);
const counters = new Set<string | undefined>([asset_path_type.ATP, asset_path_type.uft]);

/** The one account that the screen trades for. Day traders' credit accounts are kept by two kinds of counter only. */
export const AccountChoice = observer(function AccountChoice({ desk }: { desk: FastDesk }) {
  return (
    <AssetSelect
      trade
      aria-label="交易账户"
      onFilter={(account) =>
        forShares.has(account.busiflag) &&
        (!desk.screen.isForDayTraders || !account.isCreditAsset() || counters.has(account.pathtype))
      }
      value={desk.account?.projectid as number | undefined}
      onSelect={(id: string | number) => void desk.accounts.choose(id)}
    />
  );
});
