/*
 * Runs the troubleshooter when the tab opens and again on request, and shows its findings as a
 * list. The Troubleshooter holds the results as observable state; linesOf turns them into plain
 * rows, with small helpers for the wording. While a run is on, the rows stay but their results are
 * masked, so old findings aren't taken for new ones. If a run breaks off, the fault is shown above
 * rows that may be partly old.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { getPaths } from '../../../core/page/env';
import { Button } from '../../../ui/page/kit/button';
import { Icon } from '../../../ui/page/kit/icons';
import { type Probe, Troubleshooter } from '../../common/help/troubleshooter';
import { speedText } from '../../common/login/speed';
import type { HelpHost } from './help-entry';

interface Line {
  /**
   * Also the React key of the row, so it should differ from the other names in the list.
   */
  readonly name: string;
  /** Nothing where there is nothing to judge. */
  readonly isGood?: boolean;
  readonly text: string;
}

/** Begins to look when it is opened. */
export const TroubleshooterPanel = observer(({ help }: { help: HelpHost }) => {
  // `help.checks` is read once, on the first render. 重新检测 uses the same addresses again; opening
  // the tab anew gathers them afresh.
  const [shooter] = useState(() => new Troubleshooter(help.checks));
  useEffect(() => void shooter.run(), [shooter]);
  const { isRunning, fault } = shooter;
  return (
    <div className="help-page checks">
      <p>
        检测本机与交易系统的连接，以及插件和本地数据的状态。结果会写入日志，供技术支持人员查看。
        <span className="buttons">
          <Button busy={isRunning} onClick={() => void shooter.run()}>
            {isRunning ? '检测中' : '重新检测'}
          </Button>
          <Button onClick={() => help.openPath(getPaths()['logToday'] ?? '')}>打开日志目录</Button>
        </span>
      </p>
      {fault && (
        <p className="bad" role="alert">
          检测未完成：{fault}。以下部分结果没有更新，请重新检测
        </p>
      )}
      <ul aria-busy={isRunning}>
        {linesOf(shooter).map(({ name, isGood, text }) => (
          <li key={name}>
            <span>{name}</span>
            <span className={isRunning || isGood === undefined ? '' : isGood ? 'good' : 'bad'}>
              {isRunning ? (
                '检测中…'
              ) : (
                <>
                  {isGood !== undefined && <Icon name={isGood ? 'success' : 'warning'} size={14} />}
                  {text}
                </>
              )}
            </span>
          </li>
        ))}
      </ul>
    </div>
  );
});

/**
 * A finding can be judged good or bad, stand without a judgement, or be left out altogether. The
 * last two are for what doesn't apply, so that the user isn't alarmed by it.
 */
function linesOf(shooter: Troubleshooter): Line[] {
  const { plugin, currentVersion, sdbCurrentLock, sdbDataVolume, ipcConnect, isMultiOpen } = shooter;
  const { currentTestPlugin, cacheVersion, systemPermission } = plugin;
  // Any lock state other than EXCLUSIVE counts as not writable.
  const isWritable = sdbCurrentLock === 'EXCLUSIVE';
  // An empty currentVersion drops the download row, an empty cacheVersion leaves the plugin's row
  // without a judgement, and an undefined ipcConnect drops the row of the plugin's page.
  return [
    ...shooter.testSpeedResult.map(siteLine),
    ...[...shooter.CDNTestSpeedResult, ...shooter.webTestResult].map(pageLine),
    { name: '用户目录', isGood: systemPermission, text: systemPermission ? '可以写入' : '无法写入，请检查目录权限' },
    { name: '本地证券信息', isGood: isWritable && sdbDataVolume >= 0, text: baseText(isWritable, sdbDataVolume) },
    // the firm may have none for this user
    ...(currentVersion
      ? [
          {
            name: '插件下载',
            isGood: shooter.cdnConnectivity,
            text: shooter.cdnConnectivity ? '可以访问' : '无法访问插件下载地址',
          },
        ]
      : []),
    // nothing is here before the plugin was first opened
    cacheVersion
      ? {
          name: `插件 ${currentTestPlugin}`,
          isGood: shooter.isAsarMd5Same,
          text: shooter.isAsarMd5Same ? `版本 ${cacheVersion}，文件完整` : versionText(cacheVersion, currentVersion),
        }
      : { name: `插件 ${currentTestPlugin}`, text: '本机尚未使用' },
    ...(ipcConnect === undefined
      ? []
      : [{ name: '插件页面', isGood: ipcConnect, text: ipcConnect ? '通信正常' : '没有应答，请关闭后重新打开' }]),
    { name: '其他终端', text: isMultiOpen ? '本机有其他Ombrel终端正在运行' : '无' },
  ];
}

function siteLine({ site, errcode, speed = 0 }: Probe): Line {
  // A missing speed is passed to speedText as 0.
  return { name: site.name, isGood: errcode === 0, text: errcode ? '无法连接' : speedText(speed) };
}

function pageLine({ site, errcode, statusCode }: Probe): Line {
  // A status code tells a server that answered with an error from one that wasn't reached: with
  // errcode -1, statusCode 404 gives 访问异常[404], and no statusCode gives 无法访问.
  const text = errcode ? (statusCode ? `访问异常[${statusCode}]` : '无法访问') : '可以访问';
  return { name: site.name, isGood: errcode === 0, text };
}

function baseText(isWritable: boolean, count: number): string {
  // Goes before the lock, since a negative count is no number of rows to show. A count of 5000
  // without the exclusive lock reads "5000 条，正被其他程序占用".
  if (count < 0) return '没有及时应答，请稍后重新检测，仍然如此请在“数据修复”中修复';
  return isWritable ? `${count} 条` : `${count} 条，正被其他程序占用`;
}

function versionText(cached: string, newest: string): string {
  // Used when the plugin's file doesn't match. Cached 1.2 with newest 1.3 names both versions; if
  // they are equal, or the newest is unknown, only the mismatch is told.
  return newest && newest !== cached
    ? `版本 ${cached}，最新为 ${newest}，打开时自动更新`
    : '文件与最新版本不符，打开时自动更新';
}
