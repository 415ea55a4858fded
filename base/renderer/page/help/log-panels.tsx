/*
 * Shows how much room the logs take, cleans them, and moves them to another folder. The work on
 * files is done by the `logs` procedures of the help client; the panels here ask, report and write
 * to the process log. Cleaning measures the size again when it ends. Moving goes in a fixed order:
 * the user agrees, the folder is prepared, the setting is kept, and the terminal restarts.
 */
import { useEffect, useState } from 'react';
import { systemClock } from '../../../core/common/clock';
import { formatFileSize } from '../../../core/common/format';
import { processLog } from '../../../core/common/process-log';
import { getPaths } from '../../../core/page/env';
import { NetworkStatus, type NetworkStatusProps } from '../../../ui/page/display/network-status';
import { Button } from '../../../ui/page/kit/button';
import { FormRow } from '../../../ui/page/kit/form-row';
import { FolderSelect } from '../../../ui/page/kit/path-field';
import { Popup } from '../../../ui/page/popup/popup';
import type { HelpHost } from './help-entry';

export function LogPanels({ help }: { help: HelpHost }) {
  return (
    <div className="help-page setting-rows">
      <CleanLog help={help} />
      <hr />
      <CustomLogDirPanel help={help} />
    </div>
  );
}

/** How much room the logs of all days take, and how to have it back. */
export function CleanLog({ help }: { help: HelpHost }) {
  const [totalSize, setTotalSize] = useState('未知');
  const [tips, setTips] = useState<NetworkStatusProps & { key: number }>();
  const [isBusy, setBusy] = useState(false);
  const { logs } = help.client;

  async function measure(): Promise<void> {
    try {
      const size = formatFileSize(await logs.getSize.query());
      processLog.info(`[CleanLog] Total size of directory: ${size}`);
      setTotalSize(size);
    } catch (error) {
      // A failure is only logged, so the last known size, or 未知 at first, stays on show and
      // callers needn't catch anything.
      processLog.error('[CleanLog] Error calculating directory size:', error);
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it opens
  useEffect(() => void measure(), []);

  async function clean(all: boolean): Promise<void> {
    // Serves as the start for the duration, and as the part of the key that tells one run's tips
    // from another's.
    const begin = systemClock.passed();
    // The type is part of the rendered key: 1200pending and then 1200success are two elements, so
    // NetworkStatus starts afresh with each change. Only success is told to hide by itself.
    const tell = (type: NetworkStatusProps['type'], text: string) =>
      setTips({ key: begin, type, tips: text, autoHiden: type === 'success' });
    setBusy(true);
    tell('pending', '清理中,请勿关闭窗口...');
    processLog.info('[CleanLog] 开始清理');
    const took = () => `耗时：${Math.round(systemClock.passed() - begin)}ms`;
    try {
      const { removed, failed, inUse } = await logs.clean.mutate({ all });
      // Days still in use are mentioned with either outcome, while a single failed day makes the
      // whole a failure. With removed 3, failed 1 and inUse 2 the text says that 1 day could not
      // be deleted, 3 were cleaned and 2 were kept.
      const kept = inUse ? `，${inUse}天的日志仍在使用，已保留` : '';
      if (failed) tell('fail', `清理失败：${failed}天的日志未能删除，已清理${removed}天${kept}`);
      else tell('success', `清理成功${kept}`);
      processLog[failed ? 'error' : 'info'](`[CleanLog] 清理${failed ? '失败' : '成功'}，${took()}`);
      if (!failed) help.openPath(getPaths()['log'] ?? '');
    } catch (error) {
      tell('fail', '清理失败');
      processLog.error(`[CleanLog] 清理失败，${took()}`, error);
    }
    // Runs after a failure too, because some days may be gone already. The buttons stay busy until
    // the new size is in.
    await measure();
    setBusy(false);
  }

  return (
    <>
      <FormRow group label="日志统计：">
        <b>{totalSize}</b>
      </FormRow>
      <FormRow group label="">
        <Button busy={isBusy} onClick={() => void clean(false)}>
          清理非本月日志
        </Button>
        <Button busy={isBusy} onClick={() => void clean(true)}>
          清理所有日志
        </Button>
      </FormRow>
      {tips && <NetworkStatus {...tips} key={`${tips.key}${tips.type}`} />}
    </>
  );
}

/** Moves the logs elsewhere. The program takes that up when it starts. */
export function CustomLogDirPanel({ help }: { help: HelpHost }) {
  const current = getPaths()['log'] ?? '';
  const [logDirPath, setLogDirPath] = useState(current);

  async function handleFilePath(folder: string): Promise<void> {
    if (folder === current) return;
    // The field shows the new folder while the question is open; declining, or a folder that can't
    // be prepared, puts the current one back.
    setLogDirPath(folder);
    const text = `将当前目录 ${current} 改为 ${folder}，需要重新登录才能生效，是否进行重新登录？`;
    if (!(await ask('自定义日志目录', text, ['确定', '取消']))) return setLogDirPath(current);
    try {
      // Comes before keepLogRoot, so that the setting never names a folder whose preparation has
      // failed.
      await help.client.logs.prepareRoot.mutate(folder);
    } catch (error) {
      processLog.error('修改自定义日志目录失败', error);
      setLogDirPath(current);
      return void ask('修改自定义日志目录失败', '目录创建失败，请检查目录写入权限', ['确定']);
    }
    processLog.info('修改自定义日志目录成功', folder);
    help.keepLogRoot(folder);
    await help.restart();
  }

  return (
    <FormRow label="当前目录 ">
      <FolderSelect className="log-folder" value={logDirPath} onChange={(folder) => void handleFilePath(folder)} />
    </FormRow>
  );
}

/** Nobody gets past it without an answer: true for the first button. */
function ask(title: string, text: string, buttons: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    Popup.show({
      ...{ title, buttons, closable: false, className: 'help-question Standard', content: <p>{text}</p> },
      onBtnClick(press) {
        // The Enter key counts as the first button.
        resolve(press === 0 || press === 'enter');
        return true;
      },
    });
  });
}
