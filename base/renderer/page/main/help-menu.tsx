import { useState } from 'react';
import type { SettingsPlace } from '../../../host/common/settings-menu';
import { Icon } from '../../../ui/page/kit/icons';
import { MenuList } from '../../../ui/page/kit/menu-list';
import { HELP } from '../help/help-entry';
import { useServices } from './services';

interface HelpEntry {
  readonly title: string;
  /** The page of the settings dialog that it opens. */
  readonly place: SettingsPlace;
}

/** Where users look when something is wrong, or new. */
const entries: readonly HelpEntry[] = [
  { title: '版本更新', place: { menuId: HELP, subMenuId: 'version' } },
  { title: '故障排查', place: { menuId: HELP, subMenuId: 'troubleshooter' } },
  { title: '数据修复', place: { menuId: HELP, subMenuId: 'repair' } },
  { title: '日志', place: { menuId: HELP, subMenuId: 'logs' } },
  { title: '关于', place: { menuId: HELP, subMenuId: 'about' } },
];

export function HelpMenu() {
  const { settingsMenu } = useServices().host;
  const [anchor, setAnchor] = useState<Element>();
  return (
    <span className="panel-button">
      <button
        type="button"
        className="bare"
        title="帮助"
        aria-label="帮助"
        aria-haspopup="menu"
        aria-expanded={anchor !== undefined}
        onClick={({ currentTarget }) => setAnchor(anchor ? undefined : currentTarget)}
      >
        <Icon name="help" size={16} />
      </button>
      {anchor && (
        <MenuList
          {...{ anchor, placement: 'bottom-end', label: '帮助', options: entries }}
          onPick={({ place }) => {
            setAnchor(undefined);
            settingsMenu.open(place);
          }}
          onClose={() => setAnchor(undefined)}
        />
      )}
    </span>
  );
}
