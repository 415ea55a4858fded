/*
 * Shows a settings button that opens a menu of two cache tools, one to view the cached tables and
 * one to update them. Picking a tool closes the menu first, then waits for agCacheStore to get its
 * list. The tool runs when that worked; otherwise a toast tells the user that the list couldn't be
 * had.
 */
import { agCacheStore, updateCaches, viewCaches } from '@ob/renderer';
import { Icon, MenuList, toast } from '@ob/ui';
import { useState } from 'react';

/** Nothing is ticked to begin with, and what came of it is said for a second. */
const update = { checked: [], tipMs: 1000 };
const tools = [
  { title: '查看系统缓存', run: () => viewCaches(agCacheStore) },
  { title: '更新系统缓存', run: () => updateCaches(agCacheStore, update) },
];

/** Tools for the tables that pages go by. */
export function AdminTopToolbar() {
  // Both where the menu hangs and whether it is open: undefined means closed.
  const [anchor, setAnchor] = useState<Element>();
  async function start({ run }: (typeof tools)[number]): Promise<void> {
    setAnchor(undefined);
    if (await agCacheStore.init()) run();
    else toast({ type: 'error', content: '未能取得系统缓存列表，请稍后重试' });
  }
  return (
    <>
      <button
        type="button"
        className="tm-icon-button"
        title="更多设置"
        aria-label="更多设置"
        aria-haspopup="menu"
        aria-expanded={Boolean(anchor)}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        <Icon name="settings" />
      </button>
      {anchor && (
        <MenuList
          anchor={anchor}
          placement="bottom-end"
          label="更多设置"
          options={tools}
          onClose={() => setAnchor(undefined)}
          onPick={(tool) => void start(tool)}
        />
      )}
    </>
  );
}
