// What users trade in the soak. `menu` is the page, `open` what is clicked there one after the other, `kind` whose accounts
// trade it, and `side` or `send` the choice or the button of its form. Quantities are multiples of `unit`, up to `most` of
// them: each order has one that its user's others don't have, by which the firm's books tell them apart.

const [stock, futures, credit, options] = ['0', '1', '3', '5'];
const shares = ['600000', '600036', '600100', '600519', '000001', '300002'];
const bonds = { menu: '固收指令', kind: stock };

export const businesses = [
  { name: '买入股票', menu: '单券指令', open: ['A股'], kind: stock, side: '买入', codes: shares, unit: 100 },
  { name: '卖出股票', menu: '单券指令', open: ['A股'], kind: stock, side: '卖出', isSale: true, unit: 100, most: 9 },
  {
    name: '融资买入',
    menu: '单券指令',
    open: ['融资融券', '融资买入'],
    kind: credit,
    codes: ['600030', '600050'],
    unit: 100,
  },
  {
    ...{
      name: '融券卖出',
      menu: '单券指令',
      open: ['融资融券', '融券卖出'],
      kind: credit,
      codes: ['600030', '600060'],
    },
    ...{ isSale: true, unit: 100, most: 9 },
  },
  { name: '买入基金', menu: '基金指令', kind: stock, side: '买入', codes: ['510217', '510220', '159005'], unit: 100 },
  {
    name: '期货开仓',
    menu: '期货指令',
    open: ['开仓'],
    kind: futures,
    side: '买入',
    product: 'IF',
    step: 0.2,
    unit: 1,
    most: 20,
  },
  { name: '期权开仓', menu: '股票期权', kind: options, codes: ['10006005', '10006006'], unit: 1, send: '买入开仓' },
  { ...bonds, name: '买入债券', open: ['债券买卖'], side: '买入', codes: ['019501', '019510'], unit: 10 },
  {
    ...bonds,
    name: '出借资金',
    open: ['质押回购'],
    side: '逆回购',
    codes: ['204001', '204007'],
    unit: 10,
    face: 100,
    step: 0.005,
  },
  { name: '买入篮子', menu: '篮子指令', kind: stock, side: '买入', codes: ['蓝筹十只'], unit: 1, most: 9, members: 10 },
];
