/*
 * Shows the margin accounts in a list whose rows open a popup with their facts, and submits the
 * first question by itself. Once the cached accounts have come, the effect chooses the margin
 * accounts where the form has none chosen, and then submits.
 */
import { CacheStore } from '@ob/renderer';
import type { TradeRow } from '@ob/trade';
import { Button, ListPanel } from '@ob/ui';
import { useEffect } from 'react';
import { showFacts } from '../../page/facts-popup';
import { queryPage } from '../../page/query-host';
import { everyone, isMarginAccount, marginAccounts, marginFacts } from '../common/margin-accounts';

const open = (row: TradeRow) => showFacts('两融账户信息详情', marginFacts(row));
const draw = (row: TradeRow) => (
  <Button size="s" kind="link" onClick={() => open(row)}>
    查看
  </Button>
);

export default function MarginAccountsPage() {
  const page = queryPage('marginAccounts', (host) => marginAccounts(host, { open, draw }));
  useEffect(() => {
    // accounts may come after the page
    void CacheStore.getdebounceFreeze().then(() => {
      const funds = page.form?.$('funds');
      // A question that was asked meanwhile stands: accounts that come late neither change the
      // choice nor submit again.
      if (!funds || page.hasAsked) return;
      const all = everyone(CacheStore.getAllAsset().filter(isMarginAccount));
      if (!all.projectids.length) return;
      if (!(funds.value as typeof all).projectids.length) funds.value = all;
      void page.form?.submit();
    });
  }, [page]);
  return <ListPanel page={page} />;
}
