/*
 * Describes to the general import how a sheet becomes condition orders: its columns, the help for
 * its template, how a row is built and checked, and how the rows are sent. Building, checking and
 * creating go through the same functions as the form for single orders, so both keep to the same
 * rules. Before anything is sent the host is asked which rows are to go, and those left out get an
 * outcome of their own.
 */
import {
  accountNameOf,
  businessProps,
  type ImportColumn,
  type ImportDescription,
  type ImportLooks,
  processLog,
  type RowAccount,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { tipsOf } from '../../imports/common/tips';
import { conditionCreation, type NextOperator } from './condition-requests';
import {
  type ConditionDesk,
  type ConditionRow,
  conditionChecks,
  conditionColumns,
  conditionRowOf,
} from './condition-row';
import { type ConditionSender, sendConditions } from './condition-sending';

// Condition orders from a sheet. Its columns are called as the firm calls them, and so are they in the words of the checks.

const own: readonly (readonly [header: keyof typeof conditionColumns, label: string, width: number])[] = [
  ['project_id', '资产单元', 72],
  ['instr_type', '指令类型', 66],
  ['stk_id', '证券或篮子', 84],
  ['bs_flag', '买卖方向', 66],
  ['price_mode', '价格模式', 66],
  ['price_type', '价格类型', 66],
  ['offset_type', '偏移类型', 66],
  ['offset_vol', '偏移量', 60],
  ['price', '价格', 66],
  ['qty', '数量', 66],
  ['effect_time', '生效时间', 108],
  ['condition', '触发条件', 180],
  ['valid_period', '有效时长', 66],
  ['amt', '金额', 76],
];

/**
 * The two built columns have no header, as they are filled in by `build` and not read from the
 * sheet. The others take their field name from `conditionColumns`, and a header that is missing
 * there doesn't compile.
 */
export const conditionImportColumns: readonly ImportColumn[] = [
  { title: 'accountname', label: '产品/账户', width: 130, isBuilt: true },
  { title: 'stkname', label: '名称', width: 78, isBuilt: true },
  ...own.map(([header, label, width]) => ({ title: conditionColumns[header], label, header, width })),
];

/**
 * The fields go by their names in a row, such as `bsflag`, and not by the header `bs_flag`.
 */
export const conditionTips = tipsOf('条件单导入模板', '条件单导入模板说明', [
  {
    columns: conditionImportColumns,
    fields: {
      projectid: ['整数', '资产单元编号，须有条件单权限。'],
      instr_type: ['字符串', '1：单券；2：篮子。不填为1。'],
      stkid: [
        '字符串',
        '单券为代码加后缀，如 600000SS（SS沪市、SZ深市、NT北交所、GG沪港通、SG深港通）；篮子为篮子模板代码。',
      ],
      bsflag: [
        '字符串',
        '0B证券买入、0S证券卖出、3B债券买入、3S债券卖出、0R正回购、0Q逆回购、4B融资买入、4S融券卖出、5B买券还券、5S卖券还款、0a碎股卖出。',
      ],
      price_mode: ['字符串', '1：市价；2：限价；3：跟盘价。'],
      price_type: ['字符串', '限价不填；跟盘价如 M最新价、A对方一档、F本方一档；市价如沪市 f、深市 d。'],
      offset_type: ['字符串', '跟盘价的偏移，1：按幅度（%）；2：按数值（元）。'],
      offset_vol: ['浮点数', '偏移量，可为负数；0.5 表示 0.5% 或 0.5 元。'],
      price: ['浮点数', '限价的价格，或市价的保护价格。'],
      qty: ['整数', '数量，篮子为份数；涨停买入不填。'],
      amt: ['整数', '涨停买入的金额，其他条件不填。'],
      effect_time: ['字符串', '如 93000-150000；不填为立即生效。'],
      valid_period: ['字符串', '0：一次性；1：长期有效。'],
      condition: [
        '字符串',
        '最新价 LAST(600000SS)>=10.5；较参考价 REF(600000SS,10)>=3%；当日涨幅 RISE(000300SS)>=2%；当日跌幅 FALL(000300SS)>=2%；涨停买入 TPAMT(600000SS)；跌停卖出 TPDOWN(600000SS)。',
      ],
    },
  },
]);

export interface ConditionImportHost extends ConditionDesk, ConditionSender {
  account(projectid: unknown): RowAccount | undefined;
  readonly nextOperator: NextOperator;
  /** Which of them go out: the firm may have the others already. `undefined`: the user wants none. */
  chosen(rows: readonly TradeRow[]): Promise<ReadonlySet<TradeRow> | undefined>;
}

/**
 * Checks and `send` treat each plain row as a ConditionRow without testing it, so they rely on
 * rows that `build` has completed.
 */
export function conditionImport(host: ConditionImportHost): ImportDescription {
  const { cache, nextOperator } = host;
  return {
    name: 'condition_order',
    sentTo: '条件单',
    columns: conditionImportColumns,
    build(row) {
      // the code stays as it was written: without its letters it wouldn't say of which market it is
      const { stkid: _, ...built } = conditionRowOf(cache, row);
      // A name that is nothing but a slash is shown as empty; one with text beside the slash stays
      // whole.
      return { ...built, accountname: accountNameOf(host.account(built['projectid'])).replace(/^\/$/, '') };
    },
    checks: conditionChecks.map((check) => (row: TradeRow) => check(row as ConditionRow, host)),
    async send(rows, heard) {
      processLog.info(`[importFile][addConditionOrder] girdLength:${rows.length} datasLength: ${rows.length}`);
      const chosen = await host.chosen(rows);
      // Rows are matched by identity, so the host must return the very objects it was given; a
      // copy would count as not chosen. The order of the sheet is kept.
      const going = rows.filter((row) => chosen?.has(row));
      // one that has arrived holds back others for its security, which may not be there
      const reason = chosen ? '可能已有相同的条件单' : '已取消';
      // Without a set no row passes the test, so all of them are kept as cancelled and none is
      // lost from the outcomes.
      const kept = rows.filter((row) => !chosen?.has(row)).map((row) => ({ row, state: 'kept' as const, reason }));
      // Told before the sending begins, so these rows needn't wait for the answers to the others.
      heard?.(kept);
      const request = (row: TradeRow) => conditionCreation(row as ConditionRow, nextOperator);
      // The kept ones come first, not in the order of the sheet: if A and C of A, B, C are chosen,
      // the outcome of B leads. Each outcome carries its row, by which it can be matched.
      return [...kept, ...(await sendConditions(host, going, request, heard))];
    },
  };
}

export const conditionLooks: ImportLooks = {
  label: '条件单下达',
  clearing: '是否确定将所有条件单进行清空？',
  removal: () => '是否确定将所选的条件单进行删除',
  // Only the direction is coloured; a code that has no entry or no colour falls back to white.
  cellClass: (field, row) =>
    field === 'bsflag' ? `${businessProps[textOf(row[field])]?.color || 'white'} text-left` : '',
};
