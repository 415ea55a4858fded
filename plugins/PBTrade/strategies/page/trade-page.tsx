import { type MenuPageProps, systemDict } from '@ob/renderer';
import { FilterCatalog, numberOf, type TradeRow, textOf } from '@ob/trade';
import { Button, Checkbox, HGROUP, Icon, ListPanel, pageOf, storedChoices, VGROUP, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { ask } from '../../data/page/trade-data';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { dayTabsOf } from '../../query-panels/page/query-tabs';
import { cancelInstructions, chaseAs, stopChases } from '../../workflow/page/list-actions';
import { isEditable, isOfStrategy } from '../common/instances';
import { fileList, instanceFiles, instanceList, instanceLogList, logFilters } from '../common/strategy-lists';
import { strategyInstanceListStore as instances, strategyInstanceLogStore as logs, strategyLists } from './desk';
import { instanceActions } from './instance-actions';
import { choices, openInstanceForm } from './instance-editor';
import { StrategyListPanel } from './strategy-list';

const list = strategyLists.trade;
const files = instanceFiles(ask);

function EditButton({ row }: { row: TradeRow }) {
  return (
    <button
      type="button"
      className="tm-icon-button"
      title={isEditable(row) ? '修改备注和配置文件' : '只有运行中或已暂停的实例可以修改'}
      tabIndex={-1}
      disabled={!isEditable(row)}
      onClick={() => void openInstanceForm(row, true)}
    >
      <Icon name="edit" size={14} />
    </button>
  );
}

const instancePage = () =>
  pageOf('strategyInstances', () =>
    instanceList({
      ...{ records: instances.records, actions: instanceActions, nameOf: systemDict.nameOf },
      edit: (row) => <EditButton row={row} />,
    }),
  );
const levels = () => choices('strategy_instance_log_level');
const logPage = (type: 'operate' | 'running') => {
  const id = `strategyLog.${type}`;
  const describe = () => instanceLogList(id, logs.recordsOf(type), systemDict.nameOf);
  return pageOf(id, describe, (place) => new FilterCatalog(logFilters(levels), storedChoices(place)));
};
const filesPage = () => pageOf('strategyInstanceFiles', () => fileList('strategyInstanceFiles', files.records));

const actions = [cancelInstructions, chaseAs('stockAdditionOrder'), stopChases];

const tabs: readonly DayTab[] = [
  {
    ...{ id: 'operate', label: '操作日志', isOpen: true },
    content: (toolbar) => <ListPanel page={logPage('operate')} toolbar={toolbar} hasTicks={false} />,
  },
  {
    ...{ id: 'running', label: '运行日志' },
    content: (toolbar) => <ListPanel page={logPage('running')} toolbar={toolbar} hasTicks={false} />,
  },
  {
    ...{ id: 'files', label: '实例文件' },
    content: (toolbar) => <ListPanel page={filesPage()} toolbar={toolbar} hasTicks={false} />,
  },
  ...dayTabsOf('strategy_instance', isOfStrategy, { actions }),
];

const StrategyInstanceList = observer(function StrategyInstanceList() {
  const { rows, filter } = instances;
  const [toolbar, setToolbar] = useState<Element | null>(null);
  const tools = (
    <Checkbox checked={filter} onChange={(isOn) => instances.updateFilter(isOn)}>
      过滤已完成
    </Checkbox>
  );
  return (
    <section className="strategy-instances">
      <header>
        <h3>策略实例列表（{rows.length}）</h3>
        <div ref={setToolbar} className="list-bar" />
      </header>
      <ListPanel
        page={instancePage()}
        {...{ toolbar, tools }}
        hasCurrent
        onFocus={(row) => instances.updateSelectInstance(row)}
      />
    </section>
  );
});

/** Instances of strategies: what runs, and what it says. */
export default observer(function StrategyTradePage({ isShown }: MenuPageProps) {
  const { selected, selectSno } = list;
  const instance = numberOf(instances.selectInstance?.['instance_sno']) || 0;
  const changes = textOf(instances.selectInstance?.['config_file_times']);
  useEffect(() => {
    if (!isShown) return;
    void list.queryStategyList();
    const following = [instances.follow(), logs.follow()];
    return () => {
      for (const one of following) one.dispose();
    };
  }, [isShown]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another strategy was chosen
  useEffect(() => {
    if (isShown) instances.choose(selectSno);
  }, [isShown, selectSno]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: its files were changed
  useEffect(() => {
    logs.setSelectInstance(instance);
    files.choose(instance);
  }, [instance, changes]);
  return (
    <HGROUP id="strategyTrade">
      <View width={240}>
        <StrategyListPanel list={list} hasAll>
          <Button
            size="s"
            disabled={!selected}
            title={selected ? `运行${textOf(selected['strategy_name'])}` : '请先选择策略'}
            onClick={() => selected && void openInstanceForm(selected, false)}
          >
            新建实例
          </Button>
        </StrategyListPanel>
      </View>
      <VGROUP id="strategyTrade:instances">
        <View>
          <StrategyInstanceList />
        </View>
        <View className="strategy-lists">
          <DayTabs tabs={tabs} isShown={isShown} />
        </View>
      </VGROUP>
    </HGROUP>
  );
});
