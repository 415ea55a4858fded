// The package `@ob/trade`, as plugins import it: the vocabulary, the rules and the arithmetic of the trade, and what code
// without a screen is built from. It runs anywhere, so rules that stand on it serve a page, a worker thread and a test
// alike. What it exports is an interface: nothing may be taken away.

export type { Packed } from '../../../shell/common/packed';
export type { Port } from '../../../shell/common/types';
export type { LbmOptions } from '../../backend/common/api';
export { type Ask, answerFault, answerRows, type Told, toldOf } from '../../backend/common/ask';
export { Asset, algorithmRights, Fund } from '../../backend/common/base-info/assets';
export type { Stock } from '../../backend/common/base-info/records';
export {
  ANSWER_LIMIT,
  type LbmAnswer,
  type LbmResult,
  NOT_SENT,
  TIMED_OUT,
  unsentReason,
} from '../../backend/common/calls';
export {
  makeWorkerEnvelope,
  newMessageId,
  PUSH_CHANNELS,
  RECORDS_LOADING,
  RECORDS_STORED,
  type ToWorker,
  WK_SUBTOPIC,
  WK_TOPIC,
  type WorkerEnvelope,
  type WorkerStart,
} from '../../backend/common/envelope';
export { readFirmSettings } from '../../backend/common/firm-settings';
export * from '../../backend/common/quote/book-quote';
export * from '../../backend/common/quote/cached-quote';
export type { OnQuote, OnStatus, QuoteEngine, SubInfo, SubResult } from '../../backend/common/quote/engine';
export * from '../../backend/common/quote/level2-sources';
export * from '../../backend/common/quote/live-quote';
export * from '../../backend/common/quote/order-quote';
export * from '../../backend/common/quote/plain-book';
export type * from '../../backend/common/quote/quote-record';
export * from '../../backend/common/quote/quote-table';
export * from '../../backend/common/quote/quote-values';
export * from '../../backend/common/quote/quote-watch';
export { chooseSite } from '../../backend/common/site-choice';
export { type LinkHost, SiteLink } from '../../backend/common/site-link';
export { syncRequests } from '../../backend/common/synced-accounts';
export { TaskWorkers } from '../../backend/common/task-workers';
export { formatHms, timeText } from '../../calendar/common/event';
export { type EventTypeNode, leavesOf } from '../../calendar/common/event-types';
export * from '../../core/common/async';
export {
  type Day,
  daysBetween,
  isDay,
  readDay,
  shiftDay,
  shiftMonth,
  sideOf,
  weeksOf,
  writeDay,
} from '../../core/common/calendar';
export * from '../../core/common/clock';
// of two with one name, the one that a service is handed its clock for, exact rounding, and the plugins' own ids
export { sleep } from '../../core/common/clock';
export { writeSignContractLog } from '../../core/common/contract-log';
export * from '../../core/common/dataset';
export * from '../../core/common/date';
export * from '../../core/common/day-lists';
export * from '../../core/common/decimal';
export { round } from '../../core/common/decimal';
export * from '../../core/common/doubts';
export * from '../../core/common/format';
export * from '../../core/common/json';
export * from '../../core/common/kept-doubts';
export { LangUtil } from '../../core/common/lang';
export * from '../../core/common/lifecycle';
export * from '../../core/common/presses';
export * from '../../core/common/process-log';
export * from '../../core/common/push-text';
export type { OpenSocket, Socket } from '../../core/common/socket';
export * from '../../core/common/summary';
export * from '../../core/common/text';
export * from '../../core/common/throttle';
export * from '../../core/common/trade/account-state';
export * from '../../core/common/trade/accounts';
export * from '../../core/common/trade/algo-buttons';
export * from '../../core/common/trade/algo-detail';
export * from '../../core/common/trade/algo-status';
export * from '../../core/common/trade/basket';
export * from '../../core/common/trade/cache';
export * from '../../core/common/trade/capital-digits';
export * from '../../core/common/trade/condition-text';
export * from '../../core/common/trade/dicts';
export * from '../../core/common/trade/etf';
export * from '../../core/common/trade/exchange-rate';
export * from '../../core/common/trade/file-algo-params';
export * from '../../core/common/trade/fixed-income';
export * from '../../core/common/trade/flags';
export * from '../../core/common/trade/flow-point';
export * from '../../core/common/trade/futures';
export * from '../../core/common/trade/holding-selection';
export * from '../../core/common/trade/instr-filters';
export * from '../../core/common/trade/instr-source';
export * from '../../core/common/trade/instr-status';
export * from '../../core/common/trade/instr-texts';
export * from '../../core/common/trade/limit-up';
export * from '../../core/common/trade/markets';
export * from '../../core/common/trade/multi-instr';
export * from '../../core/common/trade/notice-messages';
export * from '../../core/common/trade/operate-lists';
export * from '../../core/common/trade/operations';
export * from '../../core/common/trade/order-quantity';
export * from '../../core/common/trade/order-split';
export * from '../../core/common/trade/ori-param-value';
export * from '../../core/common/trade/price-decimals';
export * from '../../core/common/trade/quantities';
export { quotedMarketOf, transExchange, transMarket } from '../../core/common/trade/quote-constants';
export * from '../../core/common/trade/quoted-stock';
export * from '../../core/common/trade/record-display';
export * from '../../core/common/trade/record-keys';
export * from '../../core/common/trade/repo-calc';
export * from '../../core/common/trade/row';
export * from '../../core/common/trade/scheme-request';
export * from '../../core/common/trade/security-kinds';
export * from '../../core/common/trade/told-securities';
export * from '../../core/common/trade/trace-texts';
export * from '../../core/common/trade/trade-days';
export * from '../../core/common/trade/user-posts';
export * from '../../core/common/trade/validation';
export * from '../../core/common/trade/workflow';
export * from '../../core/common/trade/workflow-users';
export * from '../../core/common/user-modes';
export type { PluginId } from '../../core/common/vocabulary';
export * from '../../core/common/vocabulary';
export * from '../../core/common/vocabulary/codes/accounts';
export * from '../../core/common/vocabulary/codes/algorithms';
export * from '../../core/common/vocabulary/codes/back-office-work';
export * from '../../core/common/vocabulary/codes/bonds';
export * from '../../core/common/vocabulary/codes/client';
export * from '../../core/common/vocabulary/codes/detail-queries';
export * from '../../core/common/vocabulary/codes/file-orders';
export * from '../../core/common/vocabulary/codes/futures';
export * from '../../core/common/vocabulary/codes/instructions';
export * from '../../core/common/vocabulary/codes/markets';
export * from '../../core/common/vocabulary/codes/money';
export * from '../../core/common/vocabulary/codes/notices';
export * from '../../core/common/vocabulary/codes/orders';
export * from '../../core/common/vocabulary/codes/timer-strategies';
export { type StationConfig, TradeSites } from '../../core/common/vocabulary/trade-sites';
export * from '../../counters/common/atp-contracts';
export * from '../../counters/common/counters';
export * from '../../counters/common/hts-contracts';
export * from '../../counters/common/pledged-bonds';
export * from '../../counters/common/special-contracts';
export * from '../../counters/common/special-gaps';
export * from '../../counters/common/stock-gaps';
export * from '../../etf/common/arbitrage-funds';
export * from '../../etf/common/bridge';
export { formatExportData } from '../../exports/common/cells';
export type {
  ExportFileSpec,
  ExportReport,
  ExportResult,
  ExportRows,
  SheetCustomization,
} from '../../exports/common/export-file';
export { exportAnswerOf } from '../../exports/common/export-records';
export { diskName, type FetchedFile, type FileSource, type FileTask } from '../../exports/common/file-run';
export { safeFileName } from '../../exports/common/names';
export { type PlainCsvEnd, plainCsvBlock, plainRow } from '../../exports/common/plain-csv';
export * from '../../holdings/common/bond-prices';
export * from '../../holdings/common/hold-data';
export * from '../../holdings/common/holding-test';
export * from '../../holdings/common/holding-values';
export * from '../../holdings/common/holdings';
export * from '../../host/common/settings/popup-switches';
export type { ImportLooks } from '../../imports/common/import-list';
export {
  countSending,
  detailsOf as importDetailsOf,
  type ImportColumn,
  type ImportDescription,
  type ImportDetails,
  type ImportOutcome,
  ImportRows,
  isOpen as isImportOpen,
  LINE as IMPORT_LINE,
  placesOfSent,
  STATE as IMPORT_STATE,
} from '../../imports/common/import-rows';
export { reasonIn } from '../../lending/common/answers';
export {
  confirmedText,
  demandLook,
  demandRow,
  extensionLook,
  type StateColours,
} from '../../lending/common/applications';
export { fractionOf, isSameRate, listOf, percentOf, withPercentSign } from '../../lending/common/rates';
export * from '../../lists/common/account-filters';
export * from '../../lists/common/agreed-rates';
export * from '../../lists/common/atp-day';
export * from '../../lists/common/bond-info';
export * from '../../lists/common/chase-items';
export {
  columnsOf,
  columnTable,
  type PageColumn,
  pageColumns,
  sortableColumnsOf,
} from '../../lists/common/column-table';
export * from '../../lists/common/credit-contracts';
export * from '../../lists/common/day-filters';
export * from '../../lists/common/derivative-holds';
export * from '../../lists/common/filter-catalog';
export * from '../../lists/common/form-days';
export * from '../../lists/common/fund-info';
export * from '../../lists/common/hold-columns';
export * from '../../lists/common/incomplete-note';
export * from '../../lists/common/instr-columns';
export * from '../../lists/common/instr-facts';
export * from '../../lists/common/instr-kinds';
export * from '../../lists/common/instr-rows';
export * from '../../lists/common/list';
export { fileRowsOf } from '../../lists/common/list-file';
export * from '../../lists/common/list-filter';
export * from '../../lists/common/list-look';
export * from '../../lists/common/list-orders';
export * from '../../lists/common/list-page';
export * from '../../lists/common/live-rows';
export * from '../../lists/common/match-columns';
export * from '../../lists/common/match-rows';
export * from '../../lists/common/message-list';
export * from '../../lists/common/order-columns';
export * from '../../lists/common/order-kinds';
export * from '../../lists/common/order-rows';
export * from '../../lists/common/paged-rows';
export * from '../../lists/common/progress';
export * from '../../lists/common/queried-rows';
export * from '../../lists/common/query-pages';
export * from '../../lists/common/record-loader';
export * from '../../lists/common/records-news';
export * from '../../lists/common/refreshing';
export * from '../../lists/common/row-host';
export * from '../../lists/common/search-conditions';
export * from '../../lists/common/shared-filters';
export * from '../../lists/common/table-rows';
export * from '../../lists/common/top-info';
export * from '../../order-book/common/book-clicks';
export * from '../../outcomes/common/outcomes';
export * from '../../outcomes/common/summary';
export * from '../../risk/common/risk-request';
export * from '../../risk/common/rule';
export * from '../../risk/common/stock-class';
export { type AccountChoice, pathTexts } from '../../ui/common/form/account-choices';
export * from '../../ui/common/form/account-selection';
export {
  type DescribedField,
  type DescribedKind,
  describedFault,
  describedProps,
  describeForm,
  shownValue,
} from '../../ui/common/form/described';
export { Field, type FieldSpec, type SpecOf } from '../../ui/common/form/field';
export { Form, type FormObserver, type FormSpec } from '../../ui/common/form/form';
export { GridSelected } from '../../ui/common/grid/selected';
export type { GridColumn } from '../../ui/common/grid/types';
export { type SeenRecord, ShownOnce } from '../../ui/common/shown-once';
export * from '../../workers/common/worker-events';
