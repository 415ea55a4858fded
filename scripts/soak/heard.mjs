// What a user's terminal has the firm do, as the orders that he should have read before.

/** Instructions, orders, cancels, chases, approvals, orders that wait for a price, money. */
const changing = [
  ...[30001, 30002, 30003, 30004, 30005, 30006, 30007, 30008, 30011, 30013, 30018, 30024, 30039, 30043],
  ...[60003, 60314, 60316, 807453, 807455],
];
const CANCEL = 30005;
/** Letters come as their codes. */
const [LIMIT, FOLLOW] = ['2', '3'].map((mode) => mode.charCodeAt(0));
const VOTE = '00';
/** Shares are locked for calls, and set free, by the account for options; its user reads whose they are. */
const LOCKING = ['7H', '7I'];
/** What is pledged for a loan is changed and set free for all of it, and its question names the contract. */
const PLEDGED = ['DB', 'DF'];
/** Its manager wants it back, and somebody has to agree. */
const WANTED_BACK = '5';
/** No security: a password for votes becomes valid, or void. */
const PASSWORD = '369999';
/** Money has no code. */
const NONE = '000000';
/** What is taken back and ordered anew with two keys goes out at the market's price, as soon as the old one is gone. */
const ANEW = 13_000;
/** Its quantity is what was left of that, in lots; or all that the account can pay for by then, with what that costs. */
const [LOT, COSTS] = [100, 1.001];

const [STOP, ORDINARY] = [41003, 20001];
/** What questions say before orders that wait for a price start, stop and go. They name the first few of them only. */
const changes = {
  41002: ['确定启动', '稍后处理'],
  [STOP]: ['确定停止'],
  41004: ['确定删除', '稍后处理', '原条件单随即删除', '删除重复的'],
};

/** Gives what has come since it was asked last, call by call. */
export function listen({ handlers, businessProps }, { exchange, conditions }, uid, now = () => Date.now()) {
  const heard = [];
  const cancelled = new Map();
  const changeOf = ({ cmd, strategy_info }) => {
    const number = Number(strategy_info.strategy_sno);
    const order = conditions.get(number);
    // who waits for the upper limit has a button in its row, and no question
    if (cmd === STOP && order && order.strategy_type !== ORDINARY) return {};
    const { project } = exchange.accounts.get(order?.projectid) ?? {};
    return { number, ...(project && { account: [project.fundname, project.projectname] }), sides: changes[cmd] };
  };
  const orderOf = (id, row, params) => {
    const order = exchange.orders.get(Number(row.ordersno));
    const number = Number(row.instrsno ?? order?.instrsno);
    const all = [...exchange.instrs.values()].filter(({ instrsno }) => instrsno === number);
    const code = row.stkcode ?? order?.stkcode;
    const instr = all.find(({ stkid, stkcode }) => (row.stkid ? stkid === row.stkid : !code || stkcode === code));
    const { projectid, bsflag, stkcode, market } = { ...instr, ...row };
    const owner = LOCKING.includes(bsflag) ? row.targetprojectid : projectid;
    const { project, available } = exchange.accounts.get(Number(owner)) ?? {};
    const letter = typeof market === 'number' ? String.fromCharCode(market) : market;
    const isWantedBack =
      instr?.confirmstatus === WANTED_BACK && instr.awaitlist.some(({ userid }) => Number(userid) === uid);
    const side = isWantedBack ? '撤单' : stkcode === PASSWORD ? '密码服务' : businessProps[bsflag]?.text;
    // others follow the market, and their question says so; bonds have a mode of their own
    const follows = Object.entries(params).some(([name, mode]) => name.endsWith('pricemode') && mode === FOLLOW);
    const hasPrice =
      bsflag !== VOTE && stkcode !== PASSWORD && !follows && [undefined, 0, LIMIT].includes(row.pricemode);
    const like = `${projectid} ${stkcode} ${bsflag}`;
    if (id === CANCEL) cancelled.set(like, { at: now(), instr });
    const old = cancelled.get(like);
    const isAnew = now() - old?.at < ANEW;
    const price = Number(row.orderprice ?? row.price ?? 0);
    const qty = Number(row.orderqty ?? row.instrqty ?? row.occur_balance ?? (params.strategy_info && sizeOf(row)) ?? 0);
    const isRest = isAnew && old.instr && qty === lotsOf(old.instr.instrqty - old.instr.matchqty);
    const isAll = isAnew && price * (qty + LOT) * COSTS > available;
    return {
      // several of one security may be answered at once
      ...(row.instrsno && { number }),
      ...(project && { account: [project.fundname, project.projectname] }),
      ...(row.occur_balance && { account: [row.fundacct] }),
      // what is left of a basket is asked about by its name
      ...(stkcode !== NONE && {
        code: stkcode,
        name: instr?.bastketname || exchange.security({ market: letter, stkcode })?.name,
      }),
      // forms and lists have shorter words for it
      ...(side && {
        sides: [
          side,
          side.slice(-2),
          side.slice(0, 3),
          side[0] + side[2],
          { 债券出质: '出库', 债券入质: '入库' }[side] ?? side,
        ].concat(
          // a sheet of these has codes
          params.strategy_info ? bsflag : [],
        ),
      }),
      qty: isRest || isAll || PLEDGED.includes(bsflag) ? 0 : qty,
      // each of an account's has an order of its own
      ...(row.secuid && { card: row.secuid }),
      // today's lots are closed apart from the earlier ones
      ...((row.td_close ?? params.td_close) && { lots: row.td_close ?? params.td_close }),
      price: hasPrice && !isAnew ? price : 0,
    };
  };
  for (const id of changing) {
    const answer = handlers[id];
    handlers[id] = (call, firm) => {
      const { params, session } = call;
      if (session.user.uid === uid) {
        const orders = changes[params.cmd]
          ? [changeOf(params)]
          : [...recordsIn(params)].map((row) => orderOf(id, row, params));
        const [{ account } = {}] = orders;
        // of a basket its sum is asked, also when it is taken back. What others have placed is named one by one
        const isBasket =
          (orders.length > 1 || params.queryparam) &&
          orders.every((one) => (!one.number || id === CANCEL) && `${one.account}` === `${account}`);
        const parts = orders.map(({ code, qty }) => `${qty} ${code}`);
        const qty = orders.reduce((sum, one) => sum + one.qty, 0);
        const basket = { account, ...(params.queryparam && { qty }), parts };
        heard.push({ at: now(), id, orders: isBasket ? [basket] : orders });
      }
      return answer(call, firm);
    };
  }
  return () => heard.splice(0);
}

const lotsOf = (qty) => Math.floor(qty / LOT) * LOT;

/** Who waits for the upper limit spends so much, or so much of what there is. */
const sizeOf = ({ qty, amt, avl_percent }) => qty || amt || avl_percent;

function* recordsIn(value) {
  if (!value || typeof value !== 'object') return;
  const isRecord = ['stkcode', 'stkid', 'instrsno', 'ordersno', 'occur_balance'].some((field) => value[field]);
  if (isRecord) yield value;
  else for (const one of Object.values(value)) yield* recordsIn(one);
}
