import { useState } from 'react';
import { textOf } from '../../core/common/trade/row';
import { host } from '../../host/page/host';
import { FolderSelect } from '../../ui/page/kit/path-field';
import { exportFolder } from './export-method';
import './folder-tool.css';

/** Where files of one kind go, as the user has said it last there. `group` is the name of the setting. */
export const folderOf = (group: string): string => textOf(host.prefs.getPref(group)['filePath']) || exportFolder();

export function FolderTool({ group }: { group: string }) {
  const [folder, setFolder] = useState(() => folderOf(group));
  return (
    <label className="folder-tool">
      保存到
      <FolderSelect
        value={folder}
        onChange={(path) => {
          host.prefs.savePref(group, 'filePath', path);
          setFolder(path);
        }}
      />
    </label>
  );
}
