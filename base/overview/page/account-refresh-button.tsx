/*
 * Asks the counters of the given accounts through the shared `accountRefresh`, and warns with a
 * toast if that ends in a refusal. While its `waitTime` runs, the button is disabled and shows the
 * seconds left.
 */
import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';
import { Button } from '../../ui/page/kit/button';
import { toast } from '../../ui/page/kit/toast';
import type { FundAccount } from '../common/fund-info';
import { accountRefresh } from './stores';

export interface AccountRefreshButtonProps {
  /** Asks the firm anew. */
  refresh(): void;
  /** Whose counters are asked first. */
  assets: readonly FundAccount[];
  style?: CSSProperties;
}

/** All of them in a window count down together. */
export const AccountRefreshButton = observer(function AccountRefreshButton(props: AccountRefreshButtonProps) {
  const { refresh, assets, style } = props;
  // Read during rendering, so that `observer` draws the button again whenever it changes.
  const { waitTime } = accountRefresh;
  const run = async () => {
    // An empty result means there is nothing to warn of.
    const refusal = await accountRefresh.run(assets, refresh);
    if (refusal) toast({ type: 'warning', content: `柜台未同步，资产可能不是最新：${refusal}` });
  };
  return (
    <Button size="s" style={style} disabled={waitTime > 0} onClick={() => void run()}>
      {waitTime ? `${waitTime}S` : '刷新'}
    </Button>
  );
});
