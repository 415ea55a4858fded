import { formatMoneyDefault, type OneFilter } from '@ob/trade';
import { Button, classes, Empty, Icon, ListPanel, ListTabs, Loader, RefreshBtn, ToolTip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { contractPage, contracts } from './contract-desk';

/** What has been borrowed: in figures, and contract by contract. */
export function LendingContractTabs() {
  const [tab, setTab] = useState('management');
  // what was told before may have been sold or given back since
  useEffect(() => contractPage().reload(), []);
  /** By its place among the terms that the list can be filtered by. */
  const show = (term: number) => {
    const { catalog } = contractPage();
    const filter = catalog.filters['contractDetailDate'] as OneFilter;
    catalog.choose(filter.choose(term));
    setTab('details');
  };
  return (
    <ListTabs
      label="融券合约"
      hotkey="Alt+4"
      value={tab}
      onChange={setTab}
      tabs={[
        { id: 'management', label: '合约管理', content: () => <Management show={show} /> },
        {
          ...{ id: 'details', label: '合约明细' },
          content: (toolbar) => (
            <ListPanel
              {...{ page: contractPage(), toolbar }}
              hasTicks
              tools={<RefreshBtn countNum={3} onClick={() => contractPage().reload()} />}
            />
          ),
        },
      ]}
    />
  );
}

const [ALL, TODAY, WEEK] = [0, 1, 3];

const Management = observer(function Management({ show }: { show(term: number): void }) {
  const { figures, queryAsyncState: state, summaryList } = contracts();
  useEffect(() => void contracts().fetchContractSummary(), []);
  const { count, qty, amount, today, week, waiting } = figures;
  // what was told before stays while it is asked for anew
  if (state.status !== 'normal' && !summaryList.length) return renderLendingAsyncState(state.status, state.errmsg);
  return (
    <div className="lending-figures">
      {state.errmsg && (
        <p className="lending-message fault" role="alert">
          {state.errmsg}
          <Button size="s" kind="link" onClick={() => void contracts().fetchContractSummary()}>
            重试
          </Button>
        </p>
      )}
      <NumCard title="未了结合约" value={count} unit="笔" onValueClick={() => show(ALL)} />
      <NumCard title="剩余数量" value={qty} unit="股" />
      <NumCard title="剩余金额" value={amount} unit="元" precision={2} tips="按借入时的价格" />
      <NumCard title="今日到期" value={today} unit="笔" isUrgent={today > 0} onValueClick={() => show(TODAY)} />
      <NumCard title="近一周到期" value={week} unit="笔" tips="不含今日到期的合约" onValueClick={() => show(WEEK)} />
      <NumCard title="展期处理中" value={waiting} unit="笔" />
    </div>
  );
});

export interface NumCardProps {
  title?: string;
  value: unknown;
  precision?: number;
  unit?: string;
  tips?: string;
  isUrgent?: boolean;
  onValueClick?(): void;
}

/** One figure with what it counts. */
export function NumCard({ title = '-', value, precision = 0, unit, tips, isUrgent, onValueClick }: NumCardProps) {
  const text = formatMoneyDefault(Number(value), precision);
  const figure = (
    <>
      {text}
      {unit && <small>{unit}</small>}
    </>
  );
  return (
    <div className={classes('num-card', onValueClick && 'hightlight', isUrgent && 'urgent')}>
      {onValueClick ? (
        <button type="button" aria-label={`${title} ${text}`} onClick={onValueClick}>
          {figure}
        </button>
      ) : (
        <span>{figure}</span>
      )}
      <p>
        {title}
        {tips && (
          <ToolTip title={tips} placement="bottom">
            <Icon name="info" />
          </ToolTip>
        )}
      </p>
    </div>
  );
}

/** In place of figures that aren't there. */
export function renderLendingAsyncState(
  status: ReturnType<typeof contracts>['queryAsyncState']['status'],
  errmsg: string,
): ReactNode {
  if (status === 'loading') return <Loader className="AsyncState" tip="查询中..." />;
  if (status === 'normal') return null;
  if (status === 'empty') return <Empty title="没有找到匹配的结果" />;
  return (
    <Empty title={errmsg || '查询失败'}>
      <Button size="s" onClick={() => void contracts().fetchContractSummary()}>
        重试
      </Button>
    </Empty>
  );
}
