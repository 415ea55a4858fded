/*
 * Draws the update panel from the state of an `Updater`, which decides the stage; nothing here
 * keeps state of its own. `UpdaterView` shows the versions and the news, `Stage` the progress or
 * the fault, and `Buttons` what the user can do at that stage. Clicks go back to the updater, to
 * the main process by IPC, or to `onQuit`. Each of the three is an observer, so a change in the
 * updater redraws those that read it.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useLayoutEffect } from 'react';
import { formatFileSize } from '../../../core/common/format';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { Button } from '../../../ui/page/kit/button';
import { changedByItself } from '../../../ui/page/kit/dialog-keys';
import { Icon } from '../../../ui/page/kit/icons';
import { Progress } from '../../../ui/page/kit/states';
import type { Updater } from '../../common/update/updater';
import type { PageContext } from '../page-context';
import './updater-view.css';

interface ViewProps {
  updater: Updater;
  context: PageContext;
  /** Ends the terminal. */
  onQuit(): void;
}

/** In the place of the login, while an update waits for the user or comes in. */
export const UpdaterView = observer(({ updater, context, onQuit }: ViewProps) => {
  const { info, wasTried } = updater;
  // it comes while the login goes on: an Enter too many of that would load it, and start the terminal anew
  useLayoutEffect(() => changedByItself(false), []);
  // The login window is told to fit itself to the panel when this is mounted, and to go back when
  // it is unmounted. The cleanup keeps the two messages in pairs.
  useEffect(() => {
    context.ipc.send(IPC_EVENTS.update.fitLogin, true);
    return () => context.ipc.send(IPC_EVENTS.update.fitLogin, false);
  }, [context]);
  // This has to stay below the effects: React needs the same hooks in the same order at each
  // render, also when there is no `info` yet.
  if (!info) return null;
  return (
    <section className="updater" aria-label="版本更新">
      <h1>发现新版本</h1>
      <p>
        当前版本 {info.oldVersion}，新版本 <b>{info.version}</b>
        {info.size > 0 && `，${formatFileSize(info.size)}`}
      </p>
      {info.version_text && <p>{info.version_text}</p>}
      <div className="news">{info.text || '本次更新没有说明。'}</div>
      <Stage updater={updater} />
      {wasTried && updater.stage === 'asked' && (
        <Notice>上次更新到该版本没有成功，当前仍在使用原版本。可以再次更新，也可以继续登录。</Notice>
      )}
      <Buttons updater={updater} context={context} onQuit={onQuit} />
    </section>
  );
});

const Stage = observer(({ updater }: Pick<ViewProps, 'updater'>) => {
  const { info, stage, fault, path, progress } = updater;
  // `total` can be 0 while the size is unknown. The bar then gets undefined instead of a division
  // by zero, and the text leaves the total out. With 30 of 120 loaded, the value is 0.25.
  const { loaded, total } = progress;
  switch (stage) {
    case 'loading':
      return (
        <div className="progress">
          <Progress label="下载进度" value={total ? loaded / total : undefined} />
          <span>
            正在下载 {formatFileSize(loaded)}
            {total > 0 && ` / ${formatFileSize(total)}`}
          </span>
        </div>
      );
    case 'preparing':
      return (
        <div className="progress">
          <Progress label="正在安装" />
          <span>下载完成，正在安装新版本，请不要关闭终端…</span>
        </div>
      );
    case 'restarting':
      return (
        <div className="progress">
          <Progress label="正在重新启动" />
          <span>更新已就绪，正在重新启动终端…</span>
        </div>
      );
    case 'installing':
      return <Notice>安装程序已启动，请退出终端，并按安装程序的提示完成更新。</Notice>;
    // Here the package lies on the disk but the user has to go on by himself, so he sees the
    // reason together with the path; `Buttons` offers to open its folder.
    case 'shown':
      return (
        <Notice>
          {fault}。安装包：{path}
        </Notice>
      );
    case 'failed':
      return (
        <div className="fault" role="alert">
          <Icon name="error" />
          <span>更新未完成：{fault}</span>
        </div>
      );
    // For the stages without a case of their own, such as 'asked'. The notice comes only if the
    // update is forced and can't be skipped; otherwise there is nothing to say.
    default:
      return info?.forceUpdate && !updater.canSkip ? <Notice>该版本为必须更新的版本，更新后才能登录。</Notice> : null;
  }
});

/**
 * The last button depends on the stage: cancelling while it loads, going on with the login where
 * skipping is allowed, and quitting otherwise. While 'installing' it is quitting even if `canSkip`
 * is true, as the notice of that stage asks for it. After an earlier attempt at this version, the
 * focus moves from updating to going on with the login, so that Enter doesn't repeat the attempt.
 */
const Buttons = observer(({ updater, context, onQuit }: ViewProps) => {
  const { info, stage, path, canSkip } = updater;
  const start = () => void updater.start();
  // No buttons at all in these stages, so the panel offers no way to quit or skip in the middle of
  // them.
  if (stage === 'preparing' || stage === 'restarting') return null;
  return (
    <footer>
      {info?.type === 'app' && stage !== 'loading' && stage !== 'installing' && (
        <Button kind="link" onClick={updater.manualUpdate}>
          手动下载
        </Button>
      )}
      <span className="gap" />
      {stage === 'asked' && (
        <Button kind="main" autoFocus={!updater.wasTried} onClick={start}>
          {updater.wasTried ? '再次更新' : '立即更新'}
        </Button>
      )}
      {stage === 'failed' && (
        <Button kind="main" autoFocus onClick={start}>
          重试
        </Button>
      )}
      {stage === 'shown' && (
        <Button kind="main" onClick={() => context.ipc.send(IPC_EVENTS.request.openFileFolder, path)}>
          打开所在目录
        </Button>
      )}
      {stage === 'loading' ? (
        <Button onClick={updater.stop}>取消下载</Button>
      ) : canSkip && stage !== 'installing' ? (
        <Button autoFocus={updater.wasTried && stage === 'asked'} onClick={updater.skip}>
          继续登录
        </Button>
      ) : (
        <Button onClick={onQuit}>退出终端</Button>
      )}
    </footer>
  );
});

function Notice({ children }: { children: ReactNode }) {
  return (
    <p className="notice" role="status">
      <Icon name="warning" />
      <span>{children}</span>
    </p>
  );
}
