/*
 * Asks for the client version on offer, compares it with the running ones and shows the outcome
 * beside the system type and a button for the log folder. PopupNoUpdater owns the query and its
 * state; the panel below it only draws what it is handed. A view passes from loading to an answer
 * or a failure, and asking again after a failure raises the attempt counter, which runs the query
 * effect anew and brings the loading view back.
 */
import { useEffect, useState } from 'react';
import { processLog } from '../../../core/common/process-log';
import { env, getPaths } from '../../../core/page/env';
import { Button } from '../../../ui/page/kit/button';
import { Icon } from '../../../ui/page/kit/icons';
import { Loader } from '../../../ui/page/kit/veil';
import { queryClientVersion, runningVersions } from '../../common/update/client-version';
import { checkIsNeedUpdate, type UpdateCheck } from '../../common/update/update-check';
import type { HelpHost } from './help-entry';

/** Whether a newer version is there. It comes with the next login. */
export function PopupNoUpdater({ help }: { help: HelpHost }) {
  const [attempt, setAttempt] = useState(0);
  // Undefined means the answer is still awaited, which is why a failure needs a value of its own
  // here. VersionPanel is only drawn after the wait, so there undefined can stand for the failure.
  const [found, setFound] = useState<UpdateCheck | 'failed'>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup clears it, so an answer that comes after the
    // panel is gone, or after a newer attempt has begun, can't overwrite what is shown now.
    let isOpen = true;
    setFound(undefined);
    processLog.info('Checking for update in system setting...');
    queryClientVersion(help.api).then(
      (remote) => isOpen && setFound(checkIsNeedUpdate(remote, runningVersions(env))),
      (error) => {
        // An Error's message and stack are not enumerable, so plain JSON.stringify would log {}.
        // Naming the error's own properties as the list of keys brings them in.
        processLog.error('Cannot update app:', JSON.stringify(error, Object.getOwnPropertyNames(error), 2));
        if (isOpen) setFound('failed');
      },
    );
    return () => {
      isOpen = false;
    };
  }, [help, attempt]);
  if (!found) return <LoadingPanel />;
  return (
    <VersionPanel
      help={help}
      found={found === 'failed' ? undefined : found}
      onAskAgain={() => setAttempt(attempt + 1)}
    />
  );
}

export function LoadingPanel() {
  return (
    <div className="help-page version">
      <Loader tip="版本信息查询中，请稍候……" />
    </div>
  );
}

interface VersionPanelProps {
  help: HelpHost;
  /** Nothing when the firm couldn't be asked. */
  found: UpdateCheck | undefined;
  onAskAgain(): void;
}

export function VersionPanel({ help, found, onAskAgain }: VersionPanelProps) {
  const notice = env['NOVRA_PUBLIC_NOTICE_URL'];
  return (
    <div className="help-page version">
      <Finding found={found} onAskAgain={onAskAgain} />
      <dl>
        <dt>系统类型</dt>
        <dd>
          操作系统{bitsOf(env['OB_MACHINE'])}，客户端{bitsOf(env['OB_ARCH'])}
        </dd>
        {notice && (
          <>
            <dt>对外展业信息系统公示</dt>
            <dd>
              <Button kind="link" onClick={() => help.openExternal(notice)}>
                {notice}
              </Button>
            </dd>
          </>
        )}
      </dl>
      <p>
        <Button onClick={() => help.openPath(getPaths()['logToday'] ?? '')}>打开日志目录</Button>
      </p>
    </div>
  );
}

function Finding({ found, onAskAgain }: Pick<VersionPanelProps, 'found' | 'onAskAgain'>) {
  if (!found) {
    return (
      <>
        <h3>
          <Icon name="error" /> 版本信息查询失败
        </h3>
        <p>
          当前版本 <b>{env['CONTENT_VERSION']}</b>，暂时无法确认是否有新版本。
          <Button kind="link" onClick={onAskAgain}>
            重新查询
          </Button>
        </p>
      </>
    );
  }
  // A pair: whether to update, then the details. The details are read only in the last branch,
  // when there is a newer version.
  const [shouldUpdate, info] = found;
  if (!shouldUpdate) {
    return (
      <>
        <h3>无需升级</h3>
        <p>您的Quorvex证券Ombrel已是最新版本，无需升级。</p>
        <p>
          版本号: <b>{env['CONTENT_VERSION']}</b>
        </p>
      </>
    );
  }
  return (
    <>
      <h3>发现新版本</h3>
      <p>
        当前版本{info.oldVersion}，新版本<b>{info.version}</b>，请重启客户端进行升级
      </p>
      {info.text && <p className="news">{info.text}</p>}
    </>
  );
}

/** As Node or the system names a processor. */
function bitsOf(machine = ''): string {
  // Looks for a 64 anywhere in the name: x64, arm64 and x86_64 all give 64位, and s390x is listed
  // because its name lacks the number. Names such as ia32, and a missing value through the empty
  // default, give 32位.
  return /64|s390x/.test(machine) ? '64位' : '32位';
}
