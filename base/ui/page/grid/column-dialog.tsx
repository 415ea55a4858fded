/*
 * Lets the user edit drafts of a grid's filter tags and columns in a dialog on its own layer. The
 * drafts are read from the settings store when the dialog opens, and the lists replace them
 * through the state setters. Confirming writes both back in one call and then closes; closing
 * without it drops them, as they live only in the component's state.
 */
import { useState } from 'react';
import type { ColumnSetting, ColumnSettings } from '../../common/grid/column-settings';
import { Button } from '../kit/button';
import { Dialog } from '../kit/dialog';
import { showLayer } from '../kit/layers';
import { TabStrip } from '../kit/tab-strip';
import { SettingList } from './setting-list';

export interface ColumnDialogProps {
  settingsStore: ColumnSettings;
  /** Whether filter tags and columns can be chosen here. */
  configFilter?: boolean;
  configColumns?: boolean;
  onClose(): void;
}

export function showColumnDialog(props: Omit<ColumnDialogProps, 'onClose'>, closed?: () => void): void {
  // `close` is read only when the dialog is dismissed, after `showLayer` has returned it. `closed`
  // runs after a save as well as after a cancel and isn't told which it was.
  const close = showLayer(
    <ColumnDialog
      {...props}
      onClose={() => {
        close();
        closed?.();
      }}
    />,
  );
}

/** Which columns and filter tags of a grid are shown, and in which order. Nothing is stored before it is confirmed. */
export function ColumnDialog({ settingsStore, configFilter = true, configColumns = true, onClose }: ColumnDialogProps) {
  const [filters, setFilters] = useState(() => settingsStore.getFilterSettings());
  const [columns, setColumns] = useState(() => settingsStore.getColumnSettings());
  const [tab, setTab] = useState<'filters' | 'columns'>(configFilter ? 'filters' : 'columns');

  function reset(): void {
    setFilters(settingsStore.getFilterDefaults());
    // The defaults replace only the drafts and still have to be confirmed. Each column is copied
    // with `hide` cleared, so a reset shows every column and leaves the store's own objects as
    // they are.
    setColumns(settingsStore.getColumnDefaults().map((column) => ({ ...column, hide: false })));
  }
  function save(): void {
    // Both lists are written even if only one could be edited here; the other goes back as it was
    // read on opening.
    settingsStore.saveSettings(filters, columns);
    onClose();
  }

  const isSpacer = (column: ColumnSetting) => column.isEmptyColumn;
  // Spacer columns aren't offered for editing, but a save without them would lose them. Each
  // change puts them back at the end: from A, spacer, B, moving B to the front gives B, A, spacer.
  const columnList = (
    <SettingList
      caption="栏目名称"
      settings={columns.filter((column) => !isSpacer(column))}
      onChange={(next) => setColumns([...next, ...columns.filter(isSpacer)])}
    />
  );
  const filterList = <SettingList caption="标签名称" settings={filters} onChange={setFilters} />;
  return (
    <Dialog
      title="栏目设置"
      height={520}
      onConfirm={save}
      onClose={onClose}
      footer={<Button onClick={reset}>恢复默认</Button>}
    >
      {configFilter && configColumns ? (
        <TabStrip
          label="设置内容"
          tabs={[
            { id: 'filters', label: '标签栏' },
            { id: 'columns', label: '列表' },
          ]}
          value={tab}
          onChange={setTab}
        >
          {tab === 'filters' ? filterList : columnList}
        </TabStrip>
      ) : configFilter ? (
        filterList
      ) : (
        columnList
      )}
    </Dialog>
  );
}
