import { ProgressBar } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { FileResult, StrategyFileStore } from '../common/strategy-files';
import { progressText, resultText } from '../common/upload-text';

/** Files that something went wrong with, and what. */
export function FailureTable({ title, head, rows }: { title: string; head: string; rows: readonly FileResult[] }) {
  if (!rows.length) return null;
  return (
    <>
      <p>{title}</p>
      <div className="failures">
        <table>
          <thead>
            <tr>
              <th>{head}</th>
              <th>失败原因</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(({ name, errmsg }) => (
              <tr key={name + errmsg}>
                <td>{name}</td>
                <td>{errmsg}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </>
  );
}

/** How the files of one upload are getting on, and what became of them. */
export const UploadView = observer(function UploadView({
  store,
  isOver,
  isEdit,
}: {
  store: StrategyFileStore;
  isOver: boolean;
  isEdit?: boolean;
}) {
  const { status } = store;
  if (!isOver) {
    return (
      <>
        <ProgressBar progress={status.exec} showLabel={false} label="上传进度" />
        <p role="status">{progressText(status)}</p>
      </>
    );
  }
  const { message, failures } = resultText(status, isEdit);
  return (
    <>
      <p role="status">{message}</p>
      <FailureTable title="上传失败列表：" head="文件名称" rows={failures} />
    </>
  );
});
