/*
 * Draws the bar at the top of the login window, with the tools and, where the system gives the
 * window no frame, buttons to minimise and close it. The close button and the system's own wish to
 * close take the same path, so both ask first while a login is running.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { hasFrame } from '../../../core/page/window-frame';
import { confirm, Icon, Tooltip } from '../../../ui/page/kit';
import type { LoginParts } from './create-login';
import { ToolsDialog } from './tools-dialog';

export const MenuBar = observer(({ parts }: { parts: LoginParts }) => {
  const [hasTools, showTools] = useState(false);
  const { ipc } = parts.context;

  // Quits at once unless a login is under way. If the user then declines, nothing happens and the
  // login goes on.
  async function close(): Promise<void> {
    if (parts.login.isBusy && !(await confirm({ message: '正在登录，确定要退出吗？' }))) return;
    parts.quit();
  }

  // the system wants to close the window
  useEffect(() => {
    // There is no dependency list, so the handler is replaced after each render and disposed of
    // before the next one is set; two never listen at once.
    const listening = ipc.handle(IPC_EVENTS.sys.closeSystem, () => void close());
    return () => listening.dispose();
  });

  return (
    <nav>
      <Tooltip text="异常上报、压缩日志">
        <button type="button" className="plain" onClick={() => showTools(true)}>
          辅助工具
        </button>
      </Tooltip>
      {!hasFrame() && (
        <>
          <button
            type="button"
            className="tm-icon-button"
            aria-label="最小化"
            onClick={() => ipc.send(IPC_EVENTS.sys.loginWinMin)}
          >
            <Icon name="minimise" />
          </button>
          <button type="button" className="tm-icon-button" aria-label="关闭" onClick={() => void close()}>
            <Icon name="close" />
          </button>
        </>
      )}
      {hasTools && <ToolsDialog parts={parts} onClose={() => showTools(false)} />}
    </nav>
  );
});
