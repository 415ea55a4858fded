import type { TradeRow } from '@ob/trade';
import { classes, extendConfig, ListPanel, ListTabs, Popup, StandardIcon } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { recordPage } from '../../page/record-list';
import { accountColumns, accountSteps, frozenList, sendUnfreeze, type Unfrozen, unfrozen } from '../common/unfreeze';
import { accountHost } from './account-host';
import './accounts.css';

const columnsOf = (isResult: boolean) => [
  ...accountColumns.map((column) => ({ ...column, sortable: false })),
  ...(isResult ? [{ title: 'mark', label: '失败原因', width: 200, sortable: false }] : []),
];

const icons = { success: StandardIcon.success, fail: StandardIcon.error, unknown: StandardIcon.warn };

const AccountPopupGrid = extendConfig({
  useRaw: false,
  dataForRow(row) {
    const icon = icons[row['status'] as keyof typeof icons];
    const name = String(row['fundname']);
    const fundname_s = icon ? (
      <span className="unfrozen-name">
        {icon}
        {name}
      </span>
    ) : (
      name
    );
    return { ...row, fundname_s };
  },
  cssClassForCell: () => 'text-left',
})();

/** Asks whether these are meant, and says what became of each. */
export function AccountVertifyPopup({ rows, result }: { rows: readonly TradeRow[]; result?: Unfrozen | undefined }) {
  return (
    <div className="account-vertify">
      <p role="status" className={classes(result?.kind)}>
        {result && StandardIcon[result.kind]}
        {result?.text ?? '确定对以下产品的资产单元进行解冻操作？'}
      </p>
      <AccountPopupGrid
        key={result ? 'result' : 'accounts'}
        name="AccountPopup_Grid"
        headers={columnsOf(Boolean(result))}
        data={(result?.rows ?? rows).map((row) => row)}
        flatten
        paginationVisible={false}
      />
    </div>
  );
}

/** Nothing goes out for rows that nobody has ticked. */
function askToUnfreeze(rows: readonly TradeRow[]): Promise<undefined> {
  if (!rows.length) return Promise.resolve(undefined);
  const result = observable.box<Unfrozen | undefined>(undefined, { deep: false });
  const Content = observer(() => <AccountVertifyPopup rows={rows} result={result.get()} />);
  let isSending = false;
  const popup = Popup.show({
    ...{ title: '资产单元解冻', className: 'Standard', style: { width: 760 }, buttons: ['确定', '取消'] },
    ...{ content: <Content />, force: true },
    async onBtnClick(press) {
      if (press === 1 || result.get()) return true;
      isSending = true;
      const answer = await sendUnfreeze(accountHost, rows).finally(() => {
        isSending = false;
      });
      runInAction(() => result.set(unfrozen(rows, answer)));
      popup.setButton(['关闭']);
      frozen().reload();
      return false;
    },
    // who leaves while it is on its way would take it for given up
    popupClosing: () => isSending,
  });
  return Promise.resolve(undefined);
}

const frozen = () => recordPage('AccountUnfreeze', () => frozenList(accountHost, askToUnfreeze));
const steps = () => recordPage('AccountQuery', () => accountSteps(accountHost));

/** Frozen accounts, which are freed here, and what was done with any of them. */
export default function AccountUnfreeze() {
  const [tab, open] = useState('frozen');
  return (
    <div className="record-screen">
      <ListTabs
        label="账户解冻"
        value={tab}
        onChange={open}
        tabs={[
          {
            id: 'frozen',
            label: '资产单元解冻',
            content: (toolbar) => <ListPanel page={frozen()} toolbar={toolbar} />,
          },
          {
            ...{ id: 'steps', label: '账户查询' },
            content: (toolbar) => <ListPanel page={steps()} toolbar={toolbar} hasTicks={false} />,
          },
        ]}
      />
    </div>
  );
}
