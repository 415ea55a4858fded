/*
 * Shows the strategies on the left, and on the right the files of the chosen one or their log, as
 * two tabs. The choice lives in the shared manage list; the page observes it and hands it to both
 * record sources. Being shown queries the strategies again, and file actions reload both tabs when
 * they are done.
 */
import { type MenuPageProps, systemDict } from '@ob/renderer';
import { HGROUP, ListPanel, ListTabs, pageOf, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { ask } from '../../data/page/trade-data';
import { fileList, fileLogList, strategyFileLog, strategyFiles } from '../common/strategy-lists';
import { strategyLists } from './desk';
import { fileActions } from './file-actions';
import { StrategyListPanel } from './strategy-list';

const list = strategyLists.manage;
/**
 * Made once for the module and not for each mount, so both tabs and the actions work on the same
 * records.
 */
const [files, log] = [strategyFiles(ask), strategyFileLog(ask)];
/**
 * Loads the log as well as the files, since uploading or deleting may have changed both.
 */
const reload = () => {
  void files.load();
  void log.load();
};
const filesPage = () => pageOf('strategyFiles', () => fileList('strategyFiles', files.records, fileActions(reload)));
const logPage = () => pageOf('strategyFileLog', () => fileLogList(log.records, systemDict.nameOf));

const tabs = [
  {
    id: 'files',
    label: '策略文件',
    content: (toolbar: Element | null) => <ListPanel page={filesPage()} toolbar={toolbar} />,
  },
  {
    id: 'log',
    label: '文件日志',
    content: (toolbar: Element | null) => <ListPanel page={logPage()} toolbar={toolbar} hasTicks={false} />,
  },
];

/** The files of the organisation's strategies. */
export default observer(function StrategyManagePage({ isShown }: MenuPageProps) {
  const { selectSno } = list;
  const [tab, setTab] = useState('files');
  useEffect(() => {
    if (isShown) void list.queryStategyList();
  }, [isShown]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another strategy was chosen
  useEffect(() => {
    // A hidden page asks for nothing. When it is shown again the effect runs anew, with whatever
    // is chosen by then.
    if (!isShown) return;
    files.choose(selectSno);
    log.choose(selectSno);
  }, [isShown, selectSno]);
  return (
    <HGROUP id="strategyManage">
      <View width={240}>
        <StrategyListPanel list={list} />
      </View>
      <View className="strategy-lists">
        <ListTabs label="策略文件" tabs={tabs} value={tab} onChange={setTab} />
      </View>
    </HGROUP>
  );
});
