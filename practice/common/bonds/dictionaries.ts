import {
  Bond_Investor_Type,
  BondLevel,
  CollateralKindCode as settle,
} from '../../../base/core/common/vocabulary/codes';

// What the codes of bonds and of their platforms read as.

const clearSpeeds = { [settle.DBJS]: 'T+1', [settle.FDBJS]: 'T+0', [settle.DBJFDBJS]: 'T+0、T+1' };

export const bondDictionaries = {
  settle_type: { [settle.DBJS]: '担保交收', [settle.FDBJS]: '非担保交收', [settle.DBJFDBJS]: '担保和非担保交收' },
  settle_period: clearSpeeds,
  bond_clear_speed: clearSpeeds,
  bond_investor_type: {
    ...{ '01': '自营', '02': '资产管理' },
    ...{ [Bond_Investor_Type.JGJJ]: '机构经纪', [Bond_Investor_Type.GRJJ]: '个人经纪' },
  },
  entrust_bs: { 1: '买入', 2: '卖出' },
  entrust_prop: { BTA: '协商成交申报', BTC: '点击成交申报', BTJ: '交易解除申报' },
  bondtrade_trans_status: { 0: '待确认', 1: '已成交', 2: '已拒绝', 3: '已撤销' },
  // where a bond is traded
  26028: { 1: '集中竞价平台', 2: '固定收益平台', 3: '集中竞价和固定收益平台' },
  // what holders and issuers may choose to do
  25308: { 1: '回售', 2: '赎回', 3: '转股' },
  203020: BondLevel,
};
