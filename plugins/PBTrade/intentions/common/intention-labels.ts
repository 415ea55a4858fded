/*
 * Maps the business flag of an intention to the operation type, the caption and the colour theme
 * of the button that takes it up.
 */
import { bsFlagConst as f, opTypeConst } from '@ob/trade';

// What the trader's button says to an intention, and which side of the form it fills in.

const { Buy, Sale, MarginBuy, MarginSale, ContractBuy, ContractSale } = opTypeConst;

/**
 * The theme has only two values, so margin and contract operations share the colours of plain
 * buying and selling.
 */
export interface BsflagLabel {
  readonly opType: string;
  readonly label: string;
  readonly theme: 'buy' | 'sell';
}

/**
 * A flag that isn't listed has no entry, so whoever looks one up has to expect undefined.
 */
export const bsflagLabels: Readonly<Record<string, BsflagLabel>> = {
  [f.ZQMR]: { opType: Buy, label: '证券买入', theme: 'buy' },
  [f.ZQMC]: { opType: Sale, label: '证券卖出', theme: 'sell' },
  [f.ZHG]: { opType: Buy, label: '正回购', theme: 'buy' },
  [f.NHG]: { opType: Sale, label: '逆回购', theme: 'sell' },
  [f.RZMR]: { opType: MarginBuy, label: '融资买入', theme: 'buy' },
  [f.RQMC]: { opType: MarginSale, label: '融券卖出', theme: 'sell' },
  [f.BONDB]: { opType: Buy, label: '债券买入', theme: 'buy' },
  [f.BONDS]: { opType: Sale, label: '债券卖出', theme: 'sell' },
  [f.MQHQ]: { opType: ContractBuy, label: '买券还券', theme: 'buy' },
  [f.MQHK]: { opType: ContractSale, label: '卖券还款', theme: 'sell' },
};
