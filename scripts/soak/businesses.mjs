import { declare, tradeProduct } from './declared.mjs';
import {
  centsOf,
  dropFile,
  fillIn,
  hedge,
  quickOrder,
  resultOf,
  setCondition,
  subscribe,
  transferMoney,
} from './forms.mjs';

// What users trade in the soak: certain `codes`, what their accounts have `held`, or a contract of a `product`. `menu` is the
// page, `open` what is clicked there one after the other, `kind` whose accounts trade it, and `side` or `send` the choice or
// the button of its form. Quantities are multiples of `unit`, up to `most` of them: each order has one that its user's others
// don't have, by which the firm's books tell them apart. A form of another kind is typed by a `hand` of its own.

const [stock, futures, credit, options, products] = ['0', '1', '3', '5', '6'];
const shares = ['600000', '600036', '600100', '600519', '000001', '300002'];

const order = { menu: '单券指令', kind: stock, side: '买入', unit: 100 };
const credits = { menu: '单券指令', kind: credit, unit: 100 };
const contracts = { menu: '股票期权', kind: options, codes: ['10006005', '10006006'], unit: 1 };
const bonds = { menu: '固收指令', kind: stock, unit: 10 };
/** On these two sides agree. At outside partners' whose codes end in 1 the other side always takes it. */
const declared = { hand: declare, menu: '固收指令', kind: stock, unit: 100, most: 9 };
const [trader, entity, dealer] = ['W001', 'WI001', '9001'];
const platform = { ...declared, form: '协商成交申报', side: '买入' };
/** Accounts with `held` bonds pledge them. */
const repo = { ...declared, held: /^148/, fields: { ratio: 90, price: 2.5, buybackDays: 7, trdrivaltrader: trader } };
const basket = { menu: '篮子指令', codes: ['蓝筹十只'], unit: 1, most: 9, members: 10 };

/** An account subscribes to each once, to as much as it may have. */
const issue = { hand: subscribe, menu: '新股申购', tab: '新股', kind: stock, most: 1 };
/** Each product's first account for shares goes with its account for futures. */
const isHedged = (projectid) => projectid % 12 === 5;

export const businesses = [
  { ...order, name: '买入股票', open: ['A股'], codes: shares },
  { ...order, name: '卖出股票', open: ['A股'], side: '卖出', isSale: true, held: /^(60|00)/, most: 9 },
  { ...order, name: '买入科创板', open: ['科创板'], codes: ['688002', '688010'], unit: 200 },
  { ...order, name: '买入北交所', open: ['A股'], codes: ['830002', '830010'] },
  { ...credits, name: '融资买入', open: ['融资融券', '融资买入'], codes: ['600030', '600050'] },
  { ...credits, name: '融券卖出', open: ['融资融券', '融券卖出'], codes: ['600030', '600060'], isSale: true, most: 9 },
  // what each of them has owed since the day before
  { ...credits, name: '买券还券', open: ['融券还券', '买券还券'], codes: ['603010', '603020', '603030'], most: 3 },
  { ...order, name: '买入基金', menu: '基金指令', codes: ['510217', '510220', '159005', '508001'] },
  {
    name: '期货开仓',
    menu: '期货指令',
    open: ['开仓'],
    kind: futures,
    side: '买入',
    product: 'IF',
    unit: 1,
    step: 0.2,
    most: 20,
  },
  { ...contracts, name: '期权买入开仓', send: '买入开仓' },
  { ...contracts, name: '期权卖出开仓', send: '卖出开仓', isSale: true },
  { ...bonds, name: '买入债券', open: ['债券买卖'], side: '买入', codes: ['019501', '019510', '110006'] },
  { ...bonds, name: '质押入库', open: ['质押出入库'], held: /^1752/, most: 9 },
  {
    ...bonds,
    name: '出借资金',
    open: ['质押回购'],
    side: '逆回购',
    codes: ['204001', '204007'],
    face: 100,
    step: 0.005,
  },
  { ...order, name: '买入港股', open: ['港股通'], codes: ['00001', '00002', '00003'], unit: 2000, most: 9 },
  { ...credits, name: '买入担保品', open: ['担保品买卖'], side: '买入', codes: ['600035', '600045'] },
  { ...declared, name: '债券回售', tab: '债券回售', form: '债券回售', held: /^175.08$/, unit: 10 },
  {
    ...{
      ...declared,
      name: '大宗买入',
      tab: '大宗交易',
      form: '协商成交',
      side: '买入',
      codes: ['175208'],
      unit: 1000,
    },
    ...{ market: '1', fields: { targetSeat: '010001' }, numbered: 'contractno' },
  },
  {
    ...{ ...platform, name: '上海平台买入', tab: '上海固收平台', codes: ['175301', '175302'], market: '1' },
    ...{ fields: { contactor: trader }, numbered: 'contractNo' },
  },
  {
    ...{ ...platform, name: '深圳平台买入', tab: '深圳固收平台', codes: ['148301', '148302'], market: '0' },
    ...{ fields: { trdrivaltrader: trader, trdrivalinvestor: entity }, numbered: 'cbpconfer_id' },
  },
  {
    ...{ ...platform, name: '北京平台买入', tab: '北京固收平台', codes: ['821001', '821002'], market: '9' },
    ...{ fields: { trdrivaltrader: trader, trdrivalcompany: dealer }, numbered: 'cbpconfer_id' },
  },
  {
    ...{
      ...repo,
      name: '上海协议回购',
      tab: '上海协议回购',
      form: '成交申报',
      last: '成交申报确认',
      held: /^1753/,
      unit: 1000,
    },
    fields: { ...repo.fields, trdrivalcompany: dealer, trdrivaltradername: '外部交易商' },
  },
  {
    ...{ ...repo, name: '深圳协议回购', tab: '深圳协议回购', form: '初始交易', last: '初始交易确认', unit: 1000 },
    fields: { ...repo.fields, trdrivalinvestor: entity, trdrivalcompany: dealer },
  },
  {
    ...{
      ...repo,
      name: '借入债券',
      tab: '债券借贷',
      form: '债券借贷初始交易',
      last: '债券借贷初始交易确认',
      unit: 1000,
    },
    fields: {
      ...{ price: 1.5, buybackDays: 7, pledged: '148304', instrqty: 9000 },
      ...{ trdrivaltrader: trader, trdrivalinvestor: entity, trdrivalcompany: dealer },
    },
    numbered: 'cbpconfer_id',
  },
  { hand: tradeProduct, name: '赎回基金', menu: '场外基金', side: '赎回', kind: products, held: /^00/, unit: 1000 },
  { ...basket, name: '买入篮子', open: ['普通篮子'], kind: stock, side: '买入' },
  { ...basket, name: '融资买入篮子', open: ['信用篮子', '融资'], kind: credit },
  { ...issue, name: '申购新股', codes: ['730991', '301991', '787991', '889991'] },
  { ...issue, name: '申购新债', tab: '新债', codes: ['754991'] },
  {
    ...{ hand: hedge, name: '期现对冲', menu: '期现对冲', kind: stock, isFor: isHedged, codes: ['蓝筹十只'] },
    ...{ unit: 1, most: 4, members: 11, isWhole: true, found: legsOf },
  },
  { ...order, hand: setCondition, name: '条件单', menu: '条件单', codes: ['600020', '600025'], found: conditionsOf },
  { ...order, hand: dropFile, name: '文件单', menu: '文件交易', codes: ['600040', '600045'], later: resultOf },
  {
    ...{ ...order, hand: quickOrder, name: 'ETF套利买入', menu: 'ETF套利', send: '买入', codes: ['510020', '510030'] },
    // the account that is chosen there at first
    isFor: (projectid) => projectid === 1001,
  },
  {
    ...{ hand: fillIn, name: '预受要约', menu: '综合交易', tab: '通用交易', form: '预受要约', kind: stock },
    ...{ codes: ['600000'], unit: 100, quantity: '预受数量', fields: { 要约价格: 12.5 } },
  },
  {
    ...{ hand: transferMoney, name: '银证转账', menu: '账户管理', tab: '银证转账', kind: stock, codes: ['衡江银行'] },
    ...{ unit: 100, found: movesOf },
  },
];

/** What came from the bank today: the book has all days. */
function movesOf({ money, day }, uid, { projectid, units }) {
  const wanted = units + centsOf(uid);
  const own = money.moves.filter(({ projectid: id, date }) => id === projectid && date === day.today);
  return own.filter(({ amount }) => Math.abs(amount - wanted) < 0.005);
}

/** Both legs of a hedge, or none. */
function legsOf({ exchange }, uid, { projectid, units }) {
  const legs = [...exchange.instrs.values()].filter((one) => one.hedgeuuid && one.directoperid === uid);
  const own = new Set(
    legs.flatMap((one) => (one.projectid === projectid && one.instrqty === units * 100 ? [one.hedgeuuid] : [])),
  );
  return legs.filter(({ hedgeuuid }) => own.has(hedgeuuid));
}

/** What waits for its price, or what it has become. */
function conditionsOf({ conditions, exchange }, uid, { projectid, code, units }) {
  // baskets and hedges have the same shares
  const all = [...exchange.instrs.values()].filter(
    (one) =>
      one.projectid === projectid &&
      one.stkcode === code &&
      one.instrqty === units &&
      !one.hedgeuuid &&
      !one.bastketname,
  );
  const fired = all.filter(({ directoperid }) => directoperid === uid);
  const others = new Set(all.flatMap(({ directoperid, instrsno }) => (directoperid === uid ? [] : [instrsno])));
  const kept = conditions
    .of(new Set([projectid]))
    .filter(({ stkid, qty, instr_sno }) => stkid === `${code}SS` && qty === units && !others.has(instr_sno));
  return fired.length > kept.length ? fired : kept;
}
