// What the firm has of an order. Most are one instruction for each security; others are `found` in a way of their own.
import { centsOf, instanceOf } from './forms.mjs';

/** Their own orders. */
const OF_STRATEGIES = 'V';

const placedBy = ({ instrs }, uid, projectid) =>
  [...instrs.values()].filter((one) => one.directoperid === uid && one.projectid === projectid);

/** What the firm has of an order: one record for each of its securities, if it has come there once. */
export function instrsOf({ exchange }, uid, { projectid, code, units, business }) {
  const own = placedBy(exchange, uid, projectid).filter(
    (one) =>
      !one.hedgeuuid &&
      one.instrsource !== OF_STRATEGIES &&
      // what is done with a contract of before names its security, too
      !/[1-9]/.test(one.ori_matchsno ?? '') &&
      (business.members
        ? one.bastketname === code && one.instrqty === units * 100
        : // a basket may have the same of it
          !one.bastketname &&
          one.stkcode === code &&
          (one[business.isForMoney ? 'instramt' : 'instrqty'] === units || !business.unit)),
  );
  // a make-up asks for the same again, and marks what it is for
  return own.slice(0, own.length - own.filter(isMadeUp).length);
}

/** One for each account that it is for. */
export function instrsOfAll(practice, uid, order) {
  const business = { ...order.business, members: undefined };
  return [order.projectid, ...order.business.others].flatMap((projectid) =>
    instrsOf(practice, uid, { ...order, business, projectid }),
  );
}

export const isMadeUp = ({ paramvaluestk }) => String(paramvaluestk).includes('"chased":"1"');

/** Who isn't asked in time agrees to it while he is at something else. */
export function lentOf({ exchange }, uid, { projectid, units, isPressed }) {
  const all = placedBy(exchange, uid, projectid);
  return isPressed ? all.filter(({ instrsource, instrqty }) => instrsource === 'U' && instrqty === units) : [];
}

export function soldOf({ exchange }, uid, { projectid, code }) {
  const all = placedBy(exchange, uid, projectid);
  // the end of a hedge sells the same
  return all.filter((one) => one.stkcode === code && one.bsflag === '0S' && !one.hedgeuuid);
}

/** Each aims further than the one before. What is there, or on its way, beyond the furthest was ordered twice. */
export function towardsTarget({ exchange }, _uid, order, _, orders) {
  const { projectid, code, said } = order;
  const own = [...exchange.instrs.values()].filter((one) => one.projectid === projectid && one.stkcode === code);
  const same = orders.filter((one) => one.projectid === projectid && one.code === code && one.isPressed);
  const aims = same.filter((one) => one.said === 'done').map(({ units }) => units);
  if (said !== 'done') return [];
  if (order.units < Math.max(...aims)) return [{}];
  const { holdings } = exchange.accounts.get(projectid);
  const there = [...holdings.values()].find((one) => one.stkcode === code && !one.schemeid)?.stkholdqty ?? 0;
  const open = own.filter(({ instrstkstatus }) => instrstkstatus === '1');
  const signOf = ({ bsflag }) => (bsflag === '0S' ? -1 : 1);
  const sum = open.reduce((all, one) => all + signOf(one) * (one.instrqty - one.matchqty), there);
  const most = Math.max(...same.filter((one) => !['refused', 'unsent'].includes(one.said)).map(({ units }) => units));
  // what leads away from there was under way before, and the question said so
  return sum < order.units && !order.isAstray ? [] : sum > most ? [{}, {}] : [{}];
}

/** All that this account holds is what a basket makes of it. */
export const REBALANCED = 1024;
const shareCodes = Array.from({ length: 10 }, (_, at) => String(600_020 + at));
/** The same of a basket, share by share: each with what it has, or twice what was ordered twice. */
export function towardsBasket(practice, uid, order, tools, orders) {
  return shareCodes.flatMap((code) => {
    const ofShare = (one) => ({ ...one, code, units: one.units * 100 });
    const same = orders.filter(({ business, code }) => business === order.business && code === order.code);
    const found = towardsTarget(practice, uid, ofShare(order), tools, same.map(ofShare));
    return found.map(() => ({ stkid: code }));
  });
}

/** Without what was taken back. */
export function leftOf({ exchange }, uid, { projectid, code, units }) {
  const all = placedBy(exchange, uid, projectid);
  return all.filter((one) => one.stkcode === code && one.instrqty === units && one.instrstkstatus !== '3');
}

/** What starts, or runs. */
export function instancesOf({ strategies }, uid, { number }) {
  const own = [...strategies.instances.values()].filter((one) => one.uid === uid && one.instance_status <= 1);
  return own.filter(({ instance_name }) => instance_name === instanceOf(number));
}

/** What waits for the upper limit, or has been there: its money tells its user. */
export function limitUpsOf({ conditions }, uid, { projectid, code, units }) {
  const amount = units + (uid % 100);
  return conditions.of(new Set([projectid])).filter(({ stkid, amt }) => stkid.startsWith(code) && amt === amount);
}

/** What has moved today: the book has all days. */
export function movesOf({ money, day }, uid, { projectid, units, code }) {
  const wanted = units + centsOf(uid);
  const own = money.moves.filter(({ projectid: id, date }) => id === projectid && date === day.today);
  const isMeant = ({ kind }) => (kind.startsWith('资金') ? kind === code : !code.startsWith('资金'));
  return own.filter((one) => isMeant(one) && Math.abs(Math.abs(one.amount) - wanted) < 0.005);
}

/** Of a fund's shares: how many a basket has is the fund's to say. */
export function fundLegsOf({ exchange }, uid, { projectid, code, units }, { constituentsOf }) {
  const { securities } = exchange.accounts.get(projectid);
  const fund = securities.get('1', code);
  const wanted = new Map(
    constituentsOf(securities, fund).map(({ security, amount }) => [security.code, amount * units]),
  );
  return placedBy(exchange, uid, projectid).filter(
    (one) => one.bastketname === fund.name && one.instrqty === wanted.get(one.stkcode),
  );
}

/** All of them or none, and twice what has one too many. */
export function piecesOf({ exchange }, uid, { projectid, code, units, business }) {
  const all = placedBy(exchange, uid, projectid);
  // what was bought is sold again
  const { length } = all.filter(({ stkcode, bsflag }) => stkcode === code && bsflag === '7A');
  const wanted = units / business.piece;
  return length > wanted ? [{}, {}] : length === wanted ? [{}] : [];
}

/** What was asked of a contract. */
export function operationsOf({ exchange }, uid, { projectid, code }) {
  const all = placedBy(exchange, uid, projectid);
  return all.filter(({ ori_matchsno }) => ori_matchsno === code);
}

/** Money has no security. */
export function repaymentsOf({ exchange }, uid, { projectid, units }) {
  const all = placedBy(exchange, uid, projectid);
  return all.filter(({ bsflag, instrqty }) => bsflag === '6B' && instrqty === units);
}

/** Whatever the lender has made of it today: he keeps those of all days. */
export function borrowedOf({ exchange }, _uid, { projectid, code, units }) {
  const { date } = exchange.moment();
  const dayOf = (ms) => Number(new Date(ms).toLocaleDateString('sv').replaceAll('-', ''));
  const all = [...exchange.lender.demands.values()].filter(({ created }) => dayOf(created) === date);
  return all.filter((one) => one.project.projectid === projectid && one.security.code === code && one.qty === units);
}

/** None, where one of them may still fire. */
export function stoppedOf({ conditions }, _uid, { projectid, code, units }) {
  const own = conditions.of(new Set([projectid])).filter(({ stkid, qty }) => stkid === `${code}SS` && qty === units);
  return own.some(({ strategy_status }) => ['2', '3', '4'].includes(strategy_status)) ? [] : own;
}

/** None, where it may still be traded. */
export function takenBackOf({ exchange }, uid, { projectid, code, units }) {
  const all = placedBy(exchange, uid, projectid);
  const own = all.filter(({ stkcode, instrqty }) => stkcode === code && instrqty === units);
  return own.length > 1 || own.every(({ instrstkstatus }) => instrstkstatus === '3') ? own : [];
}

/** What waits for its price, or what it has become. */
export function conditionsOf({ conditions, exchange }, uid, { projectid, code, units }) {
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
