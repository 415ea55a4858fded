/*
 * Covers the path of orders that arrive as files: what a line asks for, how far it has got, and
 * which columns the answer has. Condition orders have a parallel set of tables with types, states
 * and columns of their own. A type code leads through ConditionFoTypeExchange to a name, and that
 * name selects the columns of the result. Tables for exports and for the modes of reading files
 * complete the set, with captions looked up by the stored value.
 */
import { byCode } from '../by-code';
import { names } from '../names';
import { list } from './list';

// Orders from files, exports to files, and condition orders.

export const FoType = { instr: '1', cancel: '2' } as const;
export const FoTypeToCn = byCode({ 1: '报单', 2: '撤单' });
export const FoProgressStatus = { notExec: '1', complete: '2', fail: '3', cancel: '4', process: '5' } as const;
export const FoProgressStatusToCn = byCode({ 1: '未处理', 2: '处理完成', 3: '处理失败', 4: '已取消', 5: '处理中' });
/**
 * Turns a progress status into a numeric level, in an order unlike that of the codes: cancelled 1,
 * failed 2, not handled 3, in process 4, complete 5. For example, "3" for fail gives 2.
 */
export const FoStatusLogLevel = byCode({ 4: 1, 3: 2, 1: 3, 5: 4, 2: 5 });
export const FoLogType = { scan: 'scan', output: 'output' } as const;

/** The columns of the result files, in their order. */
export const FoResFields = {
  instr: [
    'instr_filename',
    'local_group_no',
    'local_group_name',
    'local_report_no',
    'instr_no',
    'instrstk_no',
    'projectid',
    'result',
    'remark',
  ],
  cancel: ['cancel_filename', 'local_cancel_no', 'projectid', 'result', 'remark'],
} as const;

export const FoFileCode = list('gb2312', 'utf8');

/**
 * The numbers in the values lag behind the names: speedModeTwo is "mini2" but singleFileMode is
 * "mini3", and miniMode is "simple". Look the value up by name instead of composing it.
 */
export const fileModeOriValue = {
  normalMode: 'normal',
  miniMode: 'simple',
  speedMode: 'mini1',
  speedModeTwo: 'mini2',
  singleFileMode: 'mini3',
} as const;

/**
 * Holds names from fileModeOriValue, not its values, so a stored "simple" must be brought back to
 * miniMode before it is compared.
 */
export const miniSpeedModeList = list('miniMode', 'speedMode');
export const FileTradeAutoScanStatus = names('start', 'cease');
/**
 * One object under two names, so scanning and exporting share their states.
 */
export const ExportCVSStatus = FileTradeAutoScanStatus;

export const ExportSource = { full: 'full', realTime: 'realTime', after: 'after' } as const;
export const TranslateExportSource = byCode({ full: '全量导出', after: '定时导出', realTime: '实时导出' });

export const ApiQueryExportName = {
  creditAsset: 'credit_asset',
  specialStockGap: 'stk_position_gap',
  specialContract: 'spec_stk',
  collateral: 'col_stk',
} as const;

/**
 * Keyed by the values of ApiQueryExportName, not by its names: specialStockGap gives
 * "stk_position_gap", and that finds the caption.
 */
export const ApiQueryExportChineseName = byCode({
  credit_asset: '两融账户数据',
  stk_position_gap: '专项证券缺口数据',
  spec_stk: '专项合约数据',
  col_stk: '担保品数据',
});

/** Sample and template files. They lie on the content server. */
export const URL = {
  ImportBasketSample: 'basket_template.csv',
  ImportConditionSample: 'strategy_order.rar',
  ImportFolderSample: 'fileorder_import.zip',
  ExportBasketSample: 'fileorder_export.zip',
  InstrImportSample: 'instr_import.zip',
  BatchApplySecuritesSourceTemplate: 'batch_apply_securites_source_template.csv',
} as const;

/**
 * Continues with letters after "9", so the codes cannot be converted to numbers; "a" would become
 * NaN.
 */
export const CoProgressStatus = {
  created: '1',
  starting: '2',
  started: '3',
  running: '4',
  stoped: '5',
  expired: '6',
  ended: '7',
  done: '8',
  invalid: '9',
  deleted: 'a',
  unconfirm: 'b',
  abnormal_stoped: 'c',
  stoping: 'd',
  deleting: 'e',
} as const;

export const conditionOrderValidPeriod = { once: '0', permanent: '1' } as const;
export const ConditionFoType = { task_new: '1', task_modify: '2', task_cancel: '3' } as const;
export const ConditionFoTypeToCn = byCode({ 1: '任务创建', 2: '任务修改', 3: '任务停止' });
/**
 * The reverse of ConditionFoType. Its result is a key of FoConditionResFields: "2" gives
 * task_modify, whose columns include local_modify_no. Change the three together.
 */
export const ConditionFoTypeExchange = byCode({ 1: 'task_new', 2: 'task_modify', 3: 'task_cancel' });
export const ConditionFoLogType = { conditionScan: 'conditionScan', conditionOutput: 'conditionOutput' } as const;

export const FoConditionResFields = {
  task_new: ['projectid', 'local_task_no', 'result', 'remark'],
  task_modify: ['projectid', 'local_modify_no', 'result', 'remark'],
  task_cancel: ['projectid', 'local_cancel_no', 'result', 'remark'],
} as const;

/**
 * Names the column that identifies a row for each type. It has to match the second column of that
 * type in FoConditionResFields, or the identifier is looked for under a name that the file does
 * not have.
 */
export const ConditionUniqueIdField = byCode({ 1: 'local_task_no', 2: 'local_modify_no', 3: 'local_cancel_no' });
