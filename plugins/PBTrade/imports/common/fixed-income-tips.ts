/*
 * Builds the help for the fixed-income import sheet from the columns the import itself uses, with
 * a type and an explanation for each column a user fills in.
 */
import { fixedIncomeColumns } from './fixed-income';
import { tipsOf } from './tips';

/**
 * The keys match titles in fixedIncomeColumns; accountname and stkname have no entry because they
 * are built, not typed.
 */
export const fixedIncomeTips = tipsOf('固收指令导入模板', '固收指令导入模板说明', [
  {
    columns: fixedIncomeColumns,
    fields: {
      extraId: ['字符串', '用户系统中的指令序号。'],
      exfundacct: ['字符串', '下达指令的资金账号。'],
      marketname: ['字符串', '沪市、深市或京市。'],
      code: ['字符串', '债券代码。'],
      side: ['字符串', '债券买入或债券卖出。'],
      way: ['字符串', '协商成交或点击成交，合并申报时不填。'],
      merged: ['字符串', '是或否，不填为否。'],
      price: ['浮点数', '每百元面额的价格。'],
      instramt: ['浮点数', '债券面额，单位为元。'],
      settlement: ['字符串', '多边净额或逐笔全额，不填时按债券的交收模式。'],
      trdrivaltrader: ['字符串', '协商成交时对方交易员的代码。'],
      trdrivalinvestor: ['字符串', '深市协商成交时对方交易主体的代码。'],
      trdrivalcompany: ['字符串', '京市协商成交时对方交易商的代码。'],
      contractno: ['字符串', '与对方约定的编号：沪市为3位，深市、京市最多8位。'],
      declarestrategy: ['字符串', '随申报发出的备注。'],
    },
  },
]);
