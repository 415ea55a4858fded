/*
 * Helps a user who cannot log in. The help dialog lists what to try, and its report link swaps it
 * for the tools dialog, where one tab sends a problem report and the other packs the logs. Both
 * tools call services handed in through `parts`, keep their own busy state, and turn a failure
 * into a log entry and a toast. The two dialogs share one onClose, so closing the tools leaves the
 * help as well.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { processLog } from '../../../core/common/process-log';
import { errorText } from '../../../core/common/text';
import { Button, Dialog, TabStrip, toast } from '../../../ui/page/kit';
import type { LoginParts } from './create-login';

type Tool = 'report' | 'pack';
interface ToolProps {
  parts: LoginParts;
  onClose(): void;
}

/**
 * Only the chosen tool is mounted, so changing tabs drops a typed description or a shown path. The
 * report gets onClose because it closes the dialog once sent; packing stays open to show where the
 * file went.
 */
export function ToolsDialog({ parts, onClose }: ToolProps) {
  const [tool, setTool] = useState<Tool>('report');
  return (
    <Dialog title="辅助工具" width={480} height={300} onClose={onClose}>
      <TabStrip
        label="辅助工具"
        tabs={[
          { id: 'report', label: '登录异常上报' },
          { id: 'pack', label: '压缩日志' },
        ]}
        value={tool}
        onChange={setTool}
      >
        {tool === 'report' ? <ReportProblem parts={parts} onClose={onClose} /> : <PackLogs parts={parts} />}
      </TabStrip>
    </Dialog>
  );
}

function ReportProblem({ parts, onClose }: ToolProps) {
  const [description, setDescription] = useState('');
  const [isSending, setSending] = useState(false);

  async function send(): Promise<void> {
    setSending(true);
    try {
      // The account is read at the moment of sending. The description goes out as typed, since
      // trimming only decides whether the button is enabled.
      await parts.services.reportProblem.mutate({ account: parts.login.account, description });
      toast({ type: 'success', content: '上报成功，感谢您的反馈' });
      onClose();
    } catch (error) {
      processLog.error('[login] 登录异常上报失败', error);
      toast({ type: 'error', content: errorText(error) });
      // Reset only on failure, where the dialog stays open with its text for another try. After
      // success onClose has already ended the form.
      setSending(false);
    }
  }

  return (
    <div className="tool">
      <p>描述您遇到的问题，今日的运行日志会随描述一起上报。</p>
      <textarea
        aria-label="问题描述"
        placeholder="例如：点击登录后长时间停留在“正在连接交易站点”"
        maxLength={500}
        value={description}
        onChange={(event) => setDescription(event.target.value)}
      />
      <Button kind="main" busy={isSending} disabled={!description.trim()} onClick={() => void send()}>
        上报
      </Button>
    </div>
  );
}

function PackLogs({ parts }: { parts: LoginParts }) {
  const [isPacking, setPacking] = useState(false);
  const [path, setPath] = useState('');

  async function pack(): Promise<void> {
    setPacking(true);
    try {
      // Set only when packing succeeds, so a later run that fails leaves the earlier path on show.
      setPath(await parts.services.packLogs.mutate());
    } catch (error) {
      processLog.error('[login] 压缩日志失败', error);
      toast({ type: 'error', content: `压缩日志失败：${errorText(error)}` });
    }
    // Runs after success and failure alike, because the catch does not throw again.
    setPacking(false);
  }

  return (
    <div className="tool">
      <p>将今日的运行日志压缩为一个文件，保存到“下载”目录。</p>
      {path && <p className="path">{path}</p>}
      <div className="line">
        <Button kind="main" busy={isPacking} onClick={() => void pack()}>
          压缩日志
        </Button>
        {path && (
          <Button onClick={() => parts.context.ipc.send(IPC_EVENTS.request.openFileFolder, path)}>打开所在目录</Button>
        )}
      </div>
    </div>
  );
}

/** What a user can try when no site answers, each a step away. */
export const HelpDialog = observer(({ parts, onClose }: ToolProps) => {
  // Never goes back to false here: from the tools there is no return to the list, only closing.
  const [hasTools, showTools] = useState(false);
  if (hasTools) return <ToolsDialog parts={parts} onClose={onClose} />;
  const openSettings = () => {
    onClose();
    parts.settings.open();
  };
  return (
    <Dialog title="登录异常排查" onClose={onClose}>
      <ol className="help">
        <li>确认本机可以访问网络，必要时请检查防火墙。</li>
        <li>
          在
          <Button kind="link" onClick={openSettings}>
            登录设置
          </Button>
          中测速并更换站点；使用代理上网时请检查代理地址。
        </li>
        <li>
          仍无法登录，请
          <Button kind="link" onClick={() => showTools(true)}>
            上报异常
          </Button>
          或联系客服人员。
        </li>
      </ol>
    </Dialog>
  );
});
