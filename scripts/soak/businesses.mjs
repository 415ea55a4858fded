/*
 * Describes, as plain data, the kinds of trade that a soak's users can make, and leaves the doing
 * to functions from neighbouring modules. Small shared shapes are spread into the entries of one
 * array, and whatever an entry spells out later replaces what the shape gave it. Where `codes` is
 * a function, it takes an account and the firm and answers with what can be traded just then,
 * perhaps nothing. The shapes are constants, so they have to stand above the array that spreads
 * them.
 */
import { banned } from './administrator.mjs';
import { borrow, moveCollateral } from './credit.mjs';
import { orderAgainByKeys, orderByKeys } from './day-trader.mjs';
import { declare, operate, tradeProduct } from './declared.mjs';
import { cancelOf, dropFile, importSheet, resultOf } from './files.mjs';
import {
  allocateMoney,
  buyAtLimit,
  buyConstituents,
  fillIn,
  lendIdleMoney,
  quickOrder,
  repay,
  runStrategy,
  setCondition,
  stopCondition,
  subscribe,
  transferMoney,
} from './forms.mjs';
import {
  borrowedOf,
  conditionsOf,
  fundLegsOf,
  instancesOf,
  instrsOfAll,
  leftOf,
  lentOf,
  limitUpsOf,
  movesOf,
  operationsOf,
  piecesOf,
  REBALANCED,
  repaymentsOf,
  soldOf,
  stoppedOf,
  takenBackOf,
  towardsBasket,
  towardsTarget,
} from './found.mjs';
import { orderInPieces } from './hand.mjs';
import { hedges, isHedged } from './hedges.mjs';
import { followManager, orderAnywhere, orderByQuickKey, orderSimply, reduceHolding } from './other-pages.mjs';

// What users trade in the soak: certain `codes`, or what their accounts have `held`, `least` so many of it. `menu` is the
// page, `open` what is clicked there one after the other, `kind` whose accounts trade it, and `side` or `send` the choice or
// the button of its form. Quantities are multiples of `unit`, up to `most` of them: each order has one that its user's others
// don't have, by which the firm's books tell them apart. One with `isFixed` has no other price than its own. A form of
// another kind is typed by a `hand` of its own.

const [stock, futures, credit, options, products] = ['0', '1', '3', '5', '6'];
/**
 * Strings, because a code such as 000001 would lose its zeros as a number.
 */
const shares = ['600000', '600036', '600100', '600519', '000001', '300002'];

/**
 * Many entries begin with this and override what differs: 买入科创板 sets `unit: 200` after it, so its
 * orders are of 200, 400, 600 and so on. An entry that sells has to replace `side` and also add
 * `isSale`, since neither follows from the other.
 */
const order = { menu: '单券指令', kind: stock, side: '买入', unit: 100 };
/** Nobody else trades them. */
export const limitUps = ['600026', '000026'];
/** Ordered on a page of its own, and in the list of this one. */
const listed = { lists: '单券指令' };
/**
 * `users` narrows an entry to these two. careless.mjs drops entries whose `users` lack its own
 * user, so with its default of 100001 nothing built on this is traded there.
 */
const forDayTraders = { ...order, ...listed, users: [100008, 100015] };
/**
 * Has to follow `forDayTraders` in a spread, so that its `side` and `menu` win over those for
 * buying. The unit of 100 stays, which makes 100 to 900. The pattern wants six digits, so Hong
 * Kong codes such as 00001 don't match. `orderByKeys` finds the form by `side` and presses `key`,
 * so these two belong together.
 */
const daySale = { menu: 'T0交易', key: 'F2', side: '卖出', isSale: true, held: /^00\d{4}/, most: 9 };
/**
 * Names no side: 买入 stays from `order`, and F1 is the key that goes with it.
 */
const byKeys = { menu: '快速下单', key: 'F1' };
/**
 * No `side`, as the clicks in `open` already tell a purchase on credit from a short sale. 买入担保品 is
 * the only entry on this base that adds one.
 */
const credits = { menu: '单券指令', kind: credit, unit: 100 };
/**
 * Counted in single contracts. The entries name a button in `send` or `last` where shares have a
 * `side`.
 */
const contracts = { menu: '股票期权', open: ['期权交易'], kind: options, unit: 1 };
/** Calls whose day is today. */
const expiring = ({ securities }, { day }) =>
  securities.all.filter(({ contract }) => contract?.isCall && contract.expires === String(day.today));
/**
 * Serves buying to open as well as selling to open. Buying the expiring call can also give 期权行权
 * something to do, as that entry looks at calls of today alone.
 */
const written = (account, firm) => {
  // `slice` and not an index: on a day without such a call it gives an empty list, which the next
  // line maps and spreads without a check. The result is then two codes, otherwise three.
  const last = expiring(account, firm).slice(0, 1);
  return ['10006005', '10006006', ...last.map(({ code }) => code)];
};
/**
 * That a call expires today isn't enough, the account must also have more than 0 of it to
 * exercise. Each call becomes a list of one code or none, and `flatMap` joins them, so the result
 * may be empty.
 */
const exercisable = (account, firm) =>
  expiring(account, firm).flatMap((option) => (account.exercisable(option) > 0 ? [option.code] : []));
/** What was bought, to be sold again. */
const bought =
  (direction, wanted) =>
  ({ holdings }) =>
    [...holdings.values()]
      .filter((one) => one.direction === direction && one.sellable > 0 && !one.schemeid && wanted.test(one.stkcode))
      .map(({ stkcode }) => stkcode);
/**
 * Takes the first one listed, and there has to be one, as its `code` is read at once. The list
 * around it gives `codes` the same form as a fixed one.
 */
const futuresOf = ({ securities }) => [securities.all.find(({ code }) => code.startsWith('IF')).code];
/**
 * Funds are bought and sold like shares, in hundreds. `issued` replaces `open` and the unit, so
 * its quantities are 100000, 200000 or 300000.
 */
const fund = { ...order, menu: '基金指令', open: ['买卖'] };
/** Of these funds accounts have what their issuers want for them. */
const issued = { ...fund, open: ['申赎'], held: /^510/, unit: 100_000, least: 100_000, most: 3 };
/**
 * Without a `side`, because the entries mean different things by it: buying, lending money or
 * putting a bond in pledge. With `most: 9` the unit of 10 makes 10 to 90.
 */
const bonds = { menu: '固收指令', kind: stock, unit: 10 };
/**
 * The way back from 质押入库. A pattern in `held` couldn't tell what is in pledge, so the holdings are
 * asked, and those with an `impawn_out_avl` of 0 are passed over.
 */
const pledgedBy = ({ holdings }) =>
  [...holdings.values()].flatMap(({ stkcode, impawn_out_avl }) => (impawn_out_avl > 0 ? [stkcode] : []));
/**
 * The '1' asks for owed securities, and the '0' below for owed money. A code comes once for each
 * open row, so the list can have it twice.
 */
const owedShares = ({ project }, { exchange }) =>
  exchange.credit.open(project.projectid, '1').map(({ stkcode }) => stkcode);
/** Whatever was bought with it. */
const owedMoney = ({ project }, { exchange }) => (exchange.credit.open(project.projectid, '0').length ? ['负债'] : []);
/** These accounts have some at another counter. */
const waysOfMoney = ({ project }) => (project.pathtype === 'r' ? ['资金划入', '资金划出'] : []);
/** On these two sides agree. At outside partners' whose codes end in 1 the other side always takes it. */
const declared = { hand: declare, menu: '固收指令', kind: stock, unit: 100, most: 9 };
/**
 * All three end in 1, on which the other side's consent depends. They go into differently named
 * fields below: `trader` is a `contactor` in Shanghai and a `trdrivaltrader` elsewhere.
 */
const [trader, entity, dealer] = ['W001', 'WI001', '9001'];
/**
 * Three platforms share this form. The tab, the market, the fields for the other side and
 * `numbered` differ between them, so each entry brings its own. The quantities come from
 * `declared`: 100 to 900.
 */
const platform = { ...declared, form: '协商成交申报', side: '买入' };
/** Accounts with `held` bonds pledge them. */
const repo = { ...declared, held: /^148/, fields: { ratio: 90, price: 2.5, buybackDays: 7, trdrivaltrader: trader } };
/** Money that was borrowed until today. */
const dueIn =
  (market) =>
  ({ project }, { exchange, day }) =>
    [...exchange.contracts.rows(new Set([project.projectid]))]
      .filter((one) => one.market === market && one.bsflag === '0b' && one.bb_matchdate === day.today)
      .filter((one) => one.brp_contract_status === '1')
      .map(({ hs_contract_id }) => hs_contract_id);
/**
 * Its `codes` are contract ids from `dueIn` and no securities, so the quantity is 1 whatever the
 * amount. `last` tells paying back from extending, and in Shanghai both draw on the same list.
 */
const due = { hand: operate, menu: '固收指令', kind: stock, unit: 1, most: 1, found: operationsOf };
/**
 * Both entries that extend hold this same object, so a change to the `fields` of one while running
 * would show in the other.
 */
const longer = { 续做利率: '2.1', 回购期限: '7' };
/**
 * The code is a basket's name and the quantity a number of baskets, 1 to 9. `members` goes with
 * the basket and has to change with `codes`: 10 here, 20 where the ETF entry names another.
 */
const basket = { menu: '篮子指令', template: '篮子', codes: ['蓝筹十只'], unit: 1, most: 9, members: 10 };

/** What managers want done, and how much of it is left. */
const wished = ({ project }, { exchange }) =>
  [...exchange.advices.rows()]
    .filter(({ projectid, advicestatus, days_rest }) => {
      // An advice with 0 days left still counts, one with -1 doesn't. The 500 in the next filter
      // fits the entry 交易意向: with a unit of 100 and `most: 5` its largest order is 500, which what
      // is left can still take.
      return projectid === project.projectid && advicestatus === '1' && days_rest >= 0;
    })
    // in Hong Kong lots are larger
    .filter(({ adviceqty_rest, stkcode }) => adviceqty_rest >= 500 && stkcode.length === 6)
    .map(({ stkcode }) => stkcode);

/** An account subscribes to each once, to as much as it may have. */
const issue = { hand: subscribe, menu: '新股申购', tab: '新股', kind: stock, most: 1 };
/** Each product's second account on credit has one for shares beside it. */
const hasOwner = (projectid) => projectid % 12 === 2;

/**
 * The pieces written as `...{ }` inside an entry are merged from top to bottom, so moving one
 * above its base shape would let the base win. `isFor` gets a projectid and limits the accounts,
 * `users` limits who trades. Names are more than labels: careless.mjs picks entries by them for
 * its option `only` and leaves out 自动追单 and 期权拆单. A code doesn't identify an entry, as 600045 is
 * in both 买入担保品 and 文件单.
 */
export const businesses = [
  { ...order, name: '买入股票', open: ['A股'], codes: shares },
  {
    ...{ ...order, name: '多账户买入', open: ['A股'], codes: ['600055', '000055'] },
    // others carry it out for one of them
    ...{ isFor: (projectid) => projectid === 1001, others: [1009, 1012], members: 3, found: instrsOfAll },
  },
  { ...order, name: '卖出股票', open: ['A股'], side: '卖出', isSale: true, held: /^(60|00)\d{4}/, most: 9 },
  { ...order, name: '买入科创板', open: ['科创板'], codes: ['688002', '688010'], unit: 200 },
  { ...order, name: '买入北交所', open: ['A股'], codes: ['830002', '830010'] },
  { ...credits, name: '融资买入', open: ['融资融券', '融资买入'], codes: ['600030', '600050'] },
  { ...credits, name: '融券卖出', open: ['融资融券', '融券卖出'], codes: ['600030', '600060'], isSale: true, most: 9 },
  // what each of them has owed since the day before
  { ...credits, name: '买券还券', open: ['融券还券', '买券还券'], codes: ['603010', '603020', '603030'], most: 3 },
  { ...credits, name: '卖券还款', open: ['融券还券', '卖券还款'], held: /^60/, most: 9 },
  { ...order, name: '算法单', open: ['A股'], algorithm: 'QX TWAP', codes: ['600060', '600065'] },
  { ...order, name: '参与率算法单', open: ['A股'], algorithm: 'JN POV', codes: ['600061', '600069'] },
  { ...order, name: '均价算法单', open: ['A股'], algorithm: 'KF VWAP', codes: ['600062', '600067'] },
  {
    ...{ ...order, name: '自动追单', open: ['A股'], algorithm: '自动追单', codes: ['600063', '600068'] },
    // of others' instructions the firm decides what becomes of the orders
    isFor: isHedged,
  },
  {
    ...{ ...order, name: '调仓', open: ['A股'], side: '调仓', codes: ['600085'], found: towardsTarget },
    // nobody else trades it there, or refuses it
    ...{ users: [100001], isFor: isHedged },
  },
  { ...order, name: '买入限制股', open: ['A股'], codes: banned },
  { ...order, ...listed, hand: orderByQuickKey, name: '快捷键买入', open: ['A股'], codes: ['600086', '000086'] },
  { ...order, name: '配售', open: ['配售'], side: '', isFixed: true, codes: ['764010'], unit: 10, most: 2 },
  { ...fund, name: '买入基金', codes: ['510217', '510220', '159005', '508001'] },
  { ...fund, name: '卖出基金', side: '卖出', isSale: true, held: /^510/, most: 9 },
  { ...issued, name: '申购ETF', side: '申购' },
  { ...issued, name: '赎回ETF', side: '赎回' },
  {
    name: '期货开仓',
    menu: '期货指令',
    open: ['开仓'],
    kind: futures,
    side: '买入',
    codes: futuresOf,
    unit: 1,
    step: 0.2,
    most: 20,
  },
  {
    ...{ name: '期货平仓', menu: '期货指令', open: ['平仓'], kind: futures, side: '卖出', isSale: true },
    ...{ codes: bought('B', /^(IF|T)/), unit: 1, most: 2, step: 0.2 },
  },
  { ...contracts, name: '期权卖出平仓', codes: bought('0', /^1000/), send: '卖出平仓', isSale: true },
  { ...contracts, name: '期权买入开仓', codes: written, send: '买入开仓' },
  { ...contracts, name: '期权卖出开仓', codes: written, send: '卖出开仓', isSale: true },
  {
    ...{ ...contracts, hand: orderInPieces, name: '期权拆单', codes: ['10006007', '10006008'], send: '买入开仓' },
    ...{ unit: 4, piece: 1, most: 1, found: piecesOf },
  },
  { ...contracts, name: '期权行权', open: ['期权行权'], codes: exercisable, last: '行权确认' },
  { ...bonds, name: '买入债券', open: ['债券买卖'], side: '买入', codes: ['019501', '019510', '110006'] },
  { ...bonds, name: '卖出债券', open: ['债券买卖'], side: '卖出', isSale: true, held: /^1752/, most: 9 },
  { ...bonds, name: '质押入库', open: ['质押出入库'], side: '入库', held: /^1752/, most: 9 },
  { ...bonds, name: '质押出库', open: ['质押出入库'], side: '出库', codes: pledgedBy, most: 9 },
  {
    ...bonds,
    name: '出借资金',
    open: ['质押回购'],
    side: '逆回购',
    codes: ['204001', '204007'],
    face: 100,
    step: 0.005,
  },
  {
    ...bonds,
    name: '借入资金',
    open: ['质押回购'],
    side: '正回购',
    codes: ['204001'],
    face: 100,
    step: 0.005,
    most: 9,
  },
  { ...order, name: '买入港股', open: ['港股通'], codes: ['00001', '00002', '00003'], unit: 2000, most: 9 },
  {
    ...{ ...order, name: '卖出港股', open: ['港股通'], side: '卖出', isSale: true, held: /^0\d{4}$/, unit: 2000 },
    ...{ least: 2000, most: 1 },
  },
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
    ...{ ...declared, name: '优先股买入', menu: '新三板交易', form: '互报成交申报', side: '买入', codes: ['826001'] },
    ...{ market: '9', fields: { targetSeat: '010001' }, numbered: 'contractNo' },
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
  { ...due, name: '上海到期购回', tab: '上海协议回购', last: '到期购回', codes: dueIn('1') },
  { ...due, name: '上海到期续做', tab: '上海协议回购', last: '到期续做', codes: dueIn('1'), fields: longer },
  { ...due, name: '深圳到期续做', tab: '深圳协议回购', last: '到期续做', codes: dueIn('0'), fields: longer },
  {
    ...{ hand: tradeProduct, name: '申购产品', menu: '场外基金', side: '申购', kind: products },
    ...{ held: /^00/, unit: 1000, isForMoney: true },
  },
  { hand: tradeProduct, name: '赎回基金', menu: '场外基金', side: '赎回', kind: products, held: /^00/, unit: 1000 },
  { ...basket, name: '买入篮子', open: ['普通篮子'], kind: stock, side: '买入' },
  {
    ...basket,
    name: '买入ETF篮子',
    open: ['普通篮子'],
    kind: stock,
    side: '买入',
    template: 'ETF',
    codes: ['510306'],
    members: 20,
    found: fundLegsOf,
  },
  {
    ...{ ...basket, name: '篮子调仓', open: ['普通篮子'], kind: stock, side: '调仓', found: towardsBasket },
    // it sells whatever else is there: nobody else trades it
    ...{ users: [100001], isFor: (projectid) => projectid === REBALANCED },
  },
  { ...basket, name: '融资买入篮子', open: ['信用篮子', '融资'], kind: credit },
  { ...issue, name: '申购新股', codes: ['730991', '301991', '787991', '889991'] },
  { ...issue, name: '申购新债', tab: '新债', codes: ['754991'] },
  ...hedges,
  { ...order, hand: setCondition, name: '条件单', menu: '条件单', codes: ['600020', '600025'], found: conditionsOf },
  {
    ...{ ...order, hand: stopCondition, name: '停止条件单', menu: '条件单', codes: ['600071', '600072'] },
    ...{ trigger: '99999', found: stoppedOf, users: [100001] },
  },
  {
    ...{ ...order, hand: dropFile, name: '文件撤单', menu: '文件交易', codes: ['600042', '600043'], market: '1' },
    ...{ later: cancelOf, found: takenBackOf },
  },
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
    ...{ hand: fillIn, name: '投票', menu: '综合交易', tab: '议案投票', form: '议案投票', kind: stock },
    ...{ codes: ['600000', '600010'], unit: 1, most: 3, quantity: '表决意见', words: ['同意', '反对', '弃权'] },
    fields: { 议案: '总议案' },
  },
  { ...order, hand: importSheet, name: '指令导入', menu: '文件交易', tab: '指令导入', codes: ['600070', '600080'] },
  { ...credits, hand: repay, name: '现券还券', last: '还券确认', codes: owedShares, unit: 10, most: 5 },
  {
    ...credits,
    hand: repay,
    name: '现金还款',
    last: '现金还款',
    codes: owedMoney,
    found: repaymentsOf,
    unit: 10,
    most: 9,
  },
  {
    ...{ hand: allocateMoney, name: '资金划拨', menu: '账户管理', tab: '资金划拨', kind: stock },
    ...{ codes: waysOfMoney, unit: 100, found: movesOf },
  },
  {
    ...{ hand: transferMoney, name: '银证转账', menu: '账户管理', tab: '银证转账', kind: stock, codes: ['衡江银行'] },
    ...{ unit: 100, found: movesOf },
  },
  { ...order, ...listed, hand: followManager, name: '交易意向', menu: '交易意向', codes: wished, most: 5 },
  {
    ...{ hand: runStrategy, name: '运行策略', menu: '策略平台', tab: '策略交易', kind: stock, unit: 1 },
    ...{ codes: ['均值回归', '趋势跟踪', '故障演练'], found: instancesOf },
  },
  {
    ...{ ...order, ...listed, hand: orderAnywhere, name: '快速交易', menu: '打板交易' },
    codes: ['600006', '600016', '510227'],
  },
  {
    ...{ ...order, hand: buyAtLimit, name: '打板', menu: '打板交易', codes: limitUps, unit: 50_000 },
    ...{ most: 9, found: limitUpsOf },
  },
  { ...forDayTraders, hand: orderSimply, name: '简易买入', menu: '简易交易', codes: ['600046', '000046'] },
  {
    ...{ ...forDayTraders, hand: orderSimply, name: '多面板卖出', menu: '简易交易', open: ['多面板'], side: '卖出' },
    ...{ isSale: true, held: /^60/, most: 9 },
  },
  { ...forDayTraders, ...byKeys, hand: orderByKeys, name: '快速买入', codes: ['600076'] },
  { ...forDayTraders, ...byKeys, hand: orderAgainByKeys, name: '快速撤单再买', codes: ['600096'], found: leftOf },
  { ...forDayTraders, hand: orderByKeys, name: 'T0买入', menu: 'T0交易', key: 'F1', codes: ['600056'] },
  { ...forDayTraders, ...daySale, hand: orderByKeys, name: 'T0卖出' },
  { ...forDayTraders, ...daySale, hand: orderAgainByKeys, name: 'T0撤单再下单', found: leftOf },
  {
    ...{ hand: lendIdleMoney, name: '盘后逆回购', kind: stock, codes: idleMoney, unit: 10, face: 100 },
    found: lentOf,
  },
  { ...order, ...listed, hand: reduceHolding, name: '减仓', isSale: true, held: /^(60|00)\d{4}/, most: 9 },
  { ...credits, hand: moveCollateral, name: '担保品划转', isFor: hasOwner, held: /^(51|30)/, most: 9 },
  {
    ...{ ...credits, hand: borrow, name: '券源融入', isFor: hasOwner, codes: ['600020', '600040'], most: 3 },
    // the lender knows clients, and not who asks for them
    ...{ found: borrowedOf, users: [100001] },
  },
  {
    ...{ ...order, hand: buyConstituents, name: 'ETF套利买入篮子', menu: 'ETF套利', send: '买入篮子' },
    ...{ codes: ['510011', '510012', '510021'], unit: 1, most: 1, members: 4, found: fundLegsOf },
    // The same limit as for ETF套利买入, which is on the same page: 1001 is the account chosen there
    // at first.
    isFor: (projectid) => projectid === 1001,
  },
  // the firm finds out how many there are
  {
    ...{ ...forDayTraders, ...daySale, hand: orderByKeys, name: 'T0全仓卖出', held: /^30/, isAll: true, most: 1 },
    found: soldOf,
  },
];

/** Of an account that hasn't lent it today. */
function idleMoney({ project }, { timerStrategies, day }) {
  // Made into an array for `some`. As a function declaration this can stand below the list that
  // refers to it, which the constants above couldn't.
  const all = [...timerStrategies.strategies.values()];
  // One strategy of this account that last ran today is enough for an empty list, while one from
  // yesterday doesn't count. The comparison is strict and without `String`, so `lastDay` has to be
  // of the same type as `day.today`.
  return all.some(({ projectid, lastDay }) => projectid === project.projectid && lastDay === day.today)
    ? []
    : ['204001'];
}
