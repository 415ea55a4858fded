// The package `@ob/ui`, as plugins import it: controls, forms and the live grid. What it exports is an interface: nothing may be
// taken away.

export { askPledge, readPledge } from '../../counters/page/contract-pledge';
export { PledgedTable, pledgeCell } from '../../counters/page/pledge-cell';
export { ExportButton, type ExportButtonProps } from '../../exports/page/export-button';
export { ExportPopup, type ExportPopupProps, ExportResultPopup } from '../../exports/page/export-popup';
export { type FileRunProps, showFileRun } from '../../exports/page/file-run-popup';
export { exportByFirm, type FirmExport } from '../../exports/page/firm-exports';
export { FolderTool, folderOf } from '../../exports/page/folder-tool';
export { OldRows } from '../../exports/page/old-rows';
export { openFiles, openFolderOf } from '../../exports/page/open-files';
export { type AskProps, askInPopup, notice } from '../../holdings/page/popup-question';
export { type SchemeHost, schemeActionsOf } from '../../holdings/page/scheme-actions';
export { importDesk } from '../../imports/page/import-desk';
export { ImportPanel, type ImportPanelProps, type OpenImport, openImport } from '../../imports/page/import-panel';
export { ImportTips, TemplateLink, UploadContent, type UploadContentProps } from '../../imports/page/upload-content';
export { type FilterBarProps as ListFiltersProps, ListFilters } from '../../lists/page/filter-controls';
export { InstrFacts, type InstrFactsProps } from '../../lists/page/instr-facts';
export { listPages, newList, pageOf, storedChoices } from '../../lists/page/list-pages';
export { ListPanel, type ListPanelProps } from '../../lists/page/list-panel';
export { type ListTab, ListTabs, type ListTabsProps } from '../../lists/page/list-tabs';
export { showMessageDetail } from '../../lists/page/message-detail';
export { openInForm } from '../../lists/page/open-in-form';
export {
  type CancelOptions,
  cancelActions,
  OBOrderQry,
  type OBOrderQryProps,
  queryPanelEvents,
} from '../../lists/page/order-query';
export { RefreshBtn, type RefreshBtnProps } from '../../lists/page/refresh-btn';
export {
  QueryBar,
  type QueryBarProps,
  SearchBar,
  type SearchBarHandle,
  type SearchBarProps,
} from '../../lists/page/search-bar';
export { ShowList, type ShowListProps } from '../../lists/page/show-list';
export { startOperation } from '../../lists/page/start-operation';
export { failedStatus } from '../../lists/page/status-cell';
export { followOutcomes, tellOutcomes, tellWhile } from '../../outcomes/page/tell-outcomes';
export { formatAmountWithUnit, unitName } from '../common/amounts';
export { filterDecimal, filterInteger, filterPercent } from '../common/number-filters';
export * from './display';
export * from './fields';
export * from './form';
export * from './grid';
export * from './kit';
export * from './layout';
export * from './messages';
export * from './popup';
export { getThemeColor, loadResource } from './resources';
