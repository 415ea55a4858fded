/*
 * Shows the list for the current choice, with controls to change kind, security and account. Each
 * change goes to contractDesk, and as the panel observes it, the next render picks up the page of
 * the new choice.
 */
import { accountOption, textOf } from '@ob/trade';
import { Button, ListPanel, Select, StockInput } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { contractDesk, contractKinds, contractPage } from './contract-desk';

/** Contracts of one credit account at a time, and what it owes for them. */
export const ContractPanel = observer(function ContractPanel({ toolbar }: { toolbar: Element | null }) {
  const page = contractPage();
  const { accounts, account, kind, stock } = contractDesk;
  const choose = (change: Parameters<typeof contractDesk.choose>[0]) => {
    contractDesk.choose(change);
    // Asks for the page again after the choice has changed; the page from this render still
    // belongs to the previous one.
    contractPage().reload();
  };
  // Clearing the code hands over undefined, which lifts the filter on securities. The button
  // reloads the page on show without changing the choice.
  return (
    <ListPanel
      {...{ page, toolbar }}
      tools={
        <span className="list-filters">
          <Select
            aria-label="合约类型"
            options={contractKinds}
            value={kind}
            onChange={(value) => choose({ kind: value })}
          />
          <StockInput
            aria-label="证券代码"
            placeholder="证券代码"
            width={150}
            value={stock ?? ''}
            onInputStock={(next) => choose({ stock: next.stkcode ? next : undefined })}
          />
          <Select
            aria-label="信用账户"
            options={accounts.map(accountOption)}
            value={textOf(account?.projectid)}
            onChange={(value) => choose({ account: value })}
          />
          <Button size="s" onClick={() => page.reload()}>
            查询
          </Button>
        </span>
      }
    />
  );
});
