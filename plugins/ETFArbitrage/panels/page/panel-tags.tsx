/*
 * Shows the panels as a strip of tabs and turns clicks, the plus button and the context menu into
 * calls of etfTagStore. The component keeps no state: the store changes the list or the active
 * tag, and the observer draws again.
 */
import { Icon, Menu, TabStrip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { etfTagStore } from '../../page/stores';
import type { CloseKind } from '../common/tag-store';

/**
 * The kind rides along in the menu's options and comes back with the chosen one, so a line needs
 * no handler of its own.
 */
const closings: readonly { readonly title: string; readonly kind: CloseKind }[] = [
  { title: '关闭', kind: 'current' },
  { title: '关闭其他', kind: 'notCurrent' },
  { title: '关闭左侧', kind: 'left' },
  { title: '关闭右侧', kind: 'right' },
  { title: '全部关闭', kind: 'all' },
];

/** One tag for each panel, and a new one for another. */
export const PanelTags = observer(function PanelTags() {
  // The methods are called without the store in front, so they must be bound to it or do without
  // `this`.
  const { tagList, activeTag, addNewTag, updateTag, closeTag } = etfTagStore;
  // The place is looked up by id at the time of closing, as closeTag wants it too. An unknown id
  // gives -1, hence no tag, and nothing is closed.
  const close = (tagId: string, kind: CloseKind = 'current') => {
    const index = tagList.findIndex((tag) => tag.tagId === tagId);
    const tag = tagList[index];
    if (tag) closeTag(kind, tag, index);
  };
  const showMenu = (event: MouseEvent) => {
    const tabs = [...event.currentTarget.querySelectorAll('[role=tab]')];
    // Relies on the tabs standing in the document in the order of tagList. A click beside them
    // finds -1 and opens no menu.
    const tag = tagList[tabs.findIndex((tab) => tab.contains(event.target as Node))];
    if (tag) Menu.show(event, { options: closings }, ({ kind }) => close(tag.tagId, kind));
  };
  return (
    <div className="panel-tags" onContextMenu={showMenu}>
      <TabStrip
        label="套利面板"
        tabs={tagList.map(({ tagId, label }) => ({ id: tagId, label, closable: true }))}
        value={activeTag?.tagId ?? ''}
        onChange={(tagId) => {
          const tag = tagList.find((one) => one.tagId === tagId);
          if (tag) updateTag(tag);
        }}
        onClose={close}
        more={
          <button
            type="button"
            className="tm-icon-button"
            aria-label="新套利"
            title="新套利"
            onClick={() => addNewTag()}
          >
            <Icon name="plus" />
          </button>
        }
      />
    </div>
  );
});
