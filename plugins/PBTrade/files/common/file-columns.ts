/*
 * Lists the columns of order files and of cancel files as plain data, one entry for each heading,
 * in the order of the firm's templates. An entry is put together from spread parts, of which a
 * later one replaces an earlier one with the same key. Codes with their captions come from the
 * dictionaries of the trade library and from the directions and price types in file-directions, so
 * the help follows when those change; only a few two-way flags have their captions written here.
 */
import { Dict, QXAlgoType } from '@ob/trade';
import { type CodeText, directionsOfFiles, priceTypesOfFiles } from './file-directions';

// The columns of order files: what is checked of them, and what the help beside their template tells.

export interface FileColumn {
  /**
   * The heading as it stands in the template, capitals included: splitAmount and part_rate are
   * both right as they are.
   */
  readonly name: string;
  readonly caption: string;
  readonly type: '字符串' | '整数' | '浮点数';
  /**
   * The numbers in cancel files have 255 here, and validateCancelRow writes the same limit out in
   * its checks, so a change has to be made in both places.
   */
  readonly maxLength: number;
  /** Of every row. What some rows need besides says `meaning`. */
  readonly isRequired?: true;
  readonly meaning: string;
  /** Codes and what they stand for. */
  readonly values?: readonly CodeText[];
}

const text = '字符串';
const decimal = '浮点数';

/**
 * Takes the string apart into characters, so it only suits codes of one character. The string also
 * sets the order: Object.entries would put the digits of '1098GFHIDZ' first in rising order, 0, 1,
 * 8, 9, whatever order was meant. A code without a caption stays in the list with an empty text.
 * With the captions 单笔 and 批量 for 0 and 1, '01' gives the pairs 0 单笔 and 1 批量.
 */
const pick = (captions: Readonly<Record<string, string>>, codes: string) =>
  [...codes].map((code): CodeText => [code, captions[code] ?? '']);

/**
 * The pairs are turned round: the value of QXAlgoType is the code that goes into the file, and its
 * key, with spaces for underscores, is what users read.
 */
const algorithms = Object.entries(QXAlgoType).map(([name, type]): CodeText => [type, name.replaceAll('_', ' ')]);

/**
 * Both kinds of files have this column. The cancel list takes it over with a meaning of its own,
 * so a new length or type here applies to both.
 */
const projectid: FileColumn = {
  ...{ name: 'projectid', caption: '资产单元编号', type: '整数', maxLength: 10, isRequired: true },
  meaning: '下达指令的资产单元',
};

/**
 * The order counts: the test joins the names and compares them with the template, so a new column
 * has to be put at the place that it has there. Columns that only some rows need, such as price or
 * start_time, go without isRequired and say in their meaning when they are needed.
 */
export const instrFileColumns: readonly FileColumn[] = [
  projectid,
  {
    ...{ name: 'local_report_no', caption: '本地报单编号', type: text, maxLength: 255, isRequired: true },
    meaning: '报单方自己的编号，反馈文件和撤单文件以它指明该行，同一文件内不能重复',
  },
  {
    ...{ name: 'local_group_no', caption: '本地报单组编号', type: text, maxLength: 255 },
    meaning: '同一资产单元中编号相同的行作为一个篮子指令下达，价格模式和价格类型须一致；不填为单笔指令',
  },
  {
    ...{ name: 'local_group_name', caption: '本地报单组名称', type: text, maxLength: 255 },
    meaning: '篮子的名称，在反馈文件中原样返回',
  },
  {
    ...{ name: 'market', caption: '交易市场', type: text, maxLength: 1, isRequired: true },
    ...{ meaning: '证券所在的市场', values: pick(Dict.outMarketToCn, '1098GFHIDZ') },
  },
  {
    ...{ name: 'stkcode', caption: '证券代码', type: text, maxLength: 10, isRequired: true },
    meaning: '证券或合约代码，保留前面的0，如 000001',
  },
  {
    ...{ name: 'bsflag', caption: '交易方向', type: text, maxLength: 3, isRequired: true },
    ...{ meaning: '买卖方向，区分大小写', values: directionsOfFiles },
  },
  {
    ...{ name: 'price_mode', caption: '价格模式', type: text, maxLength: 1 },
    ...{ meaning: '算法指令以外必填', values: Object.entries(Dict.price_mode) },
  },
  {
    ...{ name: 'price_type', caption: '价格类型', type: text, maxLength: 2 },
    meaning: '市价和跟盘价必填，期货市价除外；可用的类型随市场而不同',
    values: priceTypesOfFiles,
  },
  {
    ...{ name: 'price', caption: '指令价格', type: decimal, maxLength: 15 },
    meaning: '限价必填；市价填写保护价格',
  },
  {
    ...{ name: 'qty', caption: '指令数量', type: decimal, maxLength: 15, isRequired: true },
    meaning: '以股、份、张或手为单位；现金还款为金额',
  },
  {
    ...{ name: 'hedgeflag', caption: '投机套保标志', type: text, maxLength: 1 },
    ...{ meaning: '用于期货，不填为投机', values: Object.entries(Dict.ftHedgeFlagToCn) },
  },
  {
    ...{ name: 'credit_flag', caption: '信用标志', type: text, maxLength: 1 },
    ...{ meaning: '用于信用账户', values: pick({ 0: '普通', 1: '信用' }, '01') },
  },
  {
    ...{ name: 'algo_type', caption: '算法类型', type: text, maxLength: 10 },
    meaning: '填写后作为算法指令下达，以下各列用于算法指令',
    values: algorithms,
  },
  {
    ...{ name: 'algo_price', caption: '算法限价', type: decimal, maxLength: 15 },
    meaning: '算法指令必填，0 为不限价；FT 算法和 T0 策略总是不限价',
  },
  {
    ...{ name: 'start_time', caption: '算法开始时间', type: text, maxLength: 6 },
    meaning: 'hhmmss，24 小时制，如 093000；T0 策略以外必填',
  },
  {
    ...{ name: 'end_time', caption: '算法结束时间', type: text, maxLength: 6 },
    meaning: 'hhmmss，须晚于开始时间；T0 策略以外必填',
  },
  { name: 'limit_action', caption: '涨跌停处理', type: text, maxLength: 20, meaning: '到达涨跌停时是否继续' },
  { name: 'after_action', caption: '过期处理', type: text, maxLength: 20, meaning: '到结束时间后是否继续' },
  { name: 'algo_style', caption: '执行风格', type: text, maxLength: 20, meaning: 'JN 算法的执行风格' },
  { name: 'softlimit_base', caption: '软限价基准', type: text, maxLength: 20, meaning: 'JN 算法' },
  { name: 'softlimit_type', caption: '软限价类型', type: text, maxLength: 20, meaning: 'JN 算法' },
  { name: 'softlimit_offset', caption: '软限价偏移', type: text, maxLength: 20, meaning: 'JN 算法' },
  { name: 'max_amt', caption: '最大委托金额', type: decimal, maxLength: 15, meaning: 'JN 算法' },
  { name: 'min_amt', caption: '最小委托金额', type: decimal, maxLength: 15, meaning: 'JN、FT 和 XT 算法' },
  {
    ...{ name: 'part_rate', caption: '参与率', type: decimal, maxLength: 15 },
    meaning: '大于 0，不超过 1，如 0.1 为 10%；JN、HX 和 XT 算法',
  },
  {
    ...{ name: 'reach_limit_continue', caption: '涨跌停继续', type: text, maxLength: 1 },
    ...{ meaning: 'FT 算法到达涨跌停时是否继续', values: pick({ 0: '否', 1: '是' }, '01') },
  },
  { name: 'splitAmount', caption: '拆单金额', type: text, maxLength: 20, meaning: 'HX 算法' },
  { name: 'enableOpenAuction', caption: '参与开盘集合竞价', type: text, maxLength: 20, meaning: 'HX 算法' },
  { name: 'povOpen', caption: '开盘参与率', type: text, maxLength: 20, meaning: 'HX 算法' },
  { name: 'maxPovOpen', caption: '开盘最大参与率', type: text, maxLength: 20, meaning: 'HX 算法' },
  { name: 'sell_type', caption: '卖出方向', type: text, maxLength: 20, meaning: 'T0 策略' },
  { name: 'buy_type', caption: '买入方向', type: text, maxLength: 20, meaning: 'T0 策略' },
  { name: 'remark', caption: '备注', type: text, maxLength: 255, meaning: 'HX 算法和 T0 策略' },
];

/**
 * Here, too, the order is that of the template. What local_no refers to depends on group_flag in
 * the same row: with 0 it is the number of one order row, with 1 that of a whole basket.
 */
export const cancelFileColumns: readonly FileColumn[] = [
  {
    ...{ name: 'local_cancel_no', caption: '本地撤单编号', type: text, maxLength: 255, isRequired: true },
    meaning: '报单方自己的编号，反馈文件以它指明该行',
  },
  {
    ...{ name: 'group_flag', caption: '批量处理标记', type: text, maxLength: 1, isRequired: true },
    ...{ meaning: '撤销单笔指令，或整个篮子', values: pick({ 0: '单笔', 1: '批量' }, '01') },
  },
  {
    ...{ name: 'local_no', caption: '本地报单组编号', type: text, maxLength: 255, isRequired: true },
    meaning: '单笔时为报单文件中的 local_report_no，批量时为 local_group_no',
  },
  { ...projectid, meaning: '指令所属的资产单元' },
];
