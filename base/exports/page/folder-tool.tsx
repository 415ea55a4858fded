import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { textOf } from '../../core/common/trade/row';
import { host } from '../../host/page/host';
import { FolderSelect } from '../../ui/page/kit/path-field';
import { exportFolder } from './export-method';
import './folder-tool.css';

/** Counts the changes: pages that live on behind others name the same folder. */
const changes = observable.box(0);

/** Where files of one kind go, as the user has said it last there. `group` is the name of the setting. */
export function folderOf(group: string): string {
  changes.get();
  return textOf(host.prefs.getPref(group)['filePath']) || exportFolder();
}

export const FolderTool = observer(function FolderTool({ group }: { group: string }) {
  return (
    <label className="folder-tool">
      保存到
      <FolderSelect
        value={folderOf(group)}
        onChange={(path) => {
          host.prefs.savePref(group, 'filePath', path);
          runInAction(() => changes.set(changes.get() + 1));
        }}
      />
    </label>
  );
});
