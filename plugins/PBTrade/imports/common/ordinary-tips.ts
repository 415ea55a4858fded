/*
 * Builds the help for the instruction sheet: one hint for each column that its user fills in, each
 * with the kind of value and what may stand there. The price types come from the same dictionaries
 * that rows are read with, so both accept the same words.
 */
import { Dict } from '@ob/trade';
import { marketKinds, ordinaryColumns } from './ordinary';
import { tipsOf } from './tips';

const priceTypes = Object.values(Dict.instr_import_price_type_select).join('、');
/**
 * Markets may share a caption, and the set names each of them once.
 */
const kinds = [...new Set(Object.values(marketKinds).flatMap((types) => Object.values(types)))].join('、');

export const ordinaryTips = tipsOf('指令导入模板', '指令导入模板说明', [
  {
    columns: ordinaryColumns,
    fields: {
      exfundacct: ['字符串', '下达指令的资金账号。'],
      marketname: ['字符串', '沪市、深市、京市、沪港通或深港通。'],
      code: ['字符串', '证券代码，如 000001。'],
      business: [
        '字符串',
        '买入、卖出、融资买入、融券卖出、专项融券卖出、买券还券、专项买券还券、卖券还款、正回购或逆回购。',
      ],
      mode: ['字符串', '限价、跟盘价、市价或任意价，不填为限价。'],
      type: ['字符串', `跟盘价时必填：${priceTypes}。市价时必填，以交易市场支持的为准：${kinds}。`],
      price: ['浮点数', '限价时必填；沪市和京市的市价须填写保护价格。'],
      qty: ['整数', '以股、份、张为单位。'],
      group_no: ['字符串', '编号相同的行作为一个篮子指令下达。'],
      group_name: ['字符串', '篮子的名称。'],
    },
  },
]);
