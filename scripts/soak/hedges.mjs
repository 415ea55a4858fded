// Shares against futures: both legs from the form to the last order, and what of them is in the books.
import { send } from './actions.mjs';
import { choose, nameOf } from './forms.mjs';
import { confirm, openMenu, until } from './hand.mjs';

/** Each product's first account for shares goes with its account for futures. */
export const isHedged = (projectid) => projectid % 12 === 5;
/** Where the account for futures stands after that for shares. */
const FUTURES = 3;

/** Shares against futures: so many baskets and as many lots. Or what two accounts hold so ends, whole. */
export async function hedge(page, { business, accounts, projectid, code, qty }, press) {
  await openMenu(page, business.menu);
  const form = () => page.getByLabel('期现下单');
  const field = (name) => form().getByLabel(name, { exact: true });
  const isEnd = business.side === '平仓';
  await form().getByText(`多空${business.side}`).click();
  await form()
    .getByText(business.first ?? '同时期现')
    .click();
  if (isEnd) {
    await choose(page, field('期现组合'), code);
    await until('the lots', async () => Number(await field('期货手数').inputValue()) > 0);
  } else {
    await choose(page, field('现货账户'), nameOf(accounts, projectid));
    await choose(page, field('期货账户'), nameOf(accounts, projectid + FUTURES));
    await choose(page, field('标的代码'), code);
    await field('现货数量').fill(String(qty));
    await choose(page, field('期货合约'), 'IF');
    await field('期货手数').fill(String(qty));
  }
  // the second leg goes out when the first one is there
  if (business.first) {
    await field('现货联动').fill('100');
    await field('期货联动').fill(String(qty));
  }
  const basis = form().locator('[data-field=basis] input');
  if ((await basis.count()) !== Number(business.basis !== undefined))
    await form().locator('[data-field=isBasis]').click({ timeout: 15_000 });
  if (business.basis) await basis.fill(business.basis);
  await until('prices', async () => Number((await field('指令价格').inputValue()).replaceAll(',', '')) > 0);
  await until('what the shares come to', async () => /约 [1-9]/.test(await form().innerText()));
  await form()
    .getByRole('button', { name: `${business.side}下单` })
    .click();
  const isBusy = async () => (await form().innerText()).includes('处理中');
  return confirm(page, { form, isBusy }, press);
}

/** One whose difference never comes, until its user no longer wants it. */
export async function stopHedge(page, typed, press) {
  const answer = await hedge(page, typed, press);
  if (answer.said !== 'done') return answer;
  const waiting = page.getByLabel('期现监控');
  await waiting.getByText('基差监控').click({ timeout: 15_000 });
  await waiting.getByText('监控中').first().waitFor({ timeout: 15_000 });
  const unticked = waiting.locator('.GridRow:not(.checked) .check_box');
  while (await unticked.count()) await unticked.first().click({ timeout: 15_000 });
  await waiting.getByRole('button', { name: '终止' }).click();
  const yes = page.getByRole('dialog', { name: '强制终止' }).getByRole('button', { name: '确定' });
  await yes.waitFor({ timeout: 15_000 });
  const { said, text } = await send(page, '强制终止：', () => yes.click({ timeout: 5000 }));
  return { ...answer, said, text };
}

/** Schemes of which both halves can be sold. */
export function hedged({ holdings, project }, { exchange }) {
  const futures = [...exchange.accounts.get(project.projectid + FUTURES).holdings.values()];
  const isOpen = ({ schemeid, sellable }) => schemeid && sellable > 0;
  const schemes = [holdings.values(), futures].map((all) => [...all].filter(isOpen).map(({ schemeid }) => schemeid));
  return [...new Set(schemes[0])].filter((scheme) => schemes[1].includes(scheme)).map(String);
}

/** Whatever he has hedged, leg by leg. */
const allLegs = ({ exchange }, uid) =>
  [...exchange.instrs.values()].filter((one) => one.hedgeuuid && one.directoperid === uid);

/** Both legs of a hedge, or none. What ends one sells as much of the same shares. */
export function legsOf(practice, uid, { projectid, units }) {
  const legs = allLegs(practice, uid);
  const isBought = (one) => one.projectid === projectid && one.bsflag === '0B' && one.instrqty === units * 100;
  const own = new Set(legs.flatMap((one) => (isBought(one) ? [one.hedgeuuid] : [])));
  return legs.filter(({ hedgeuuid }) => own.has(hedgeuuid));
}

/** Both legs of the end of a hedge, which is called after its scheme. */
export function endOf(practice, uid, { code }) {
  const isEnd = ({ schemeid, bsflag }) => String(schemeid) === code && ['0S', '1X'].includes(bsflag);
  return allLegs(practice, uid).filter(isEnd);
}

/** A hedge that has ended, as the firm's records say it. */
const ENDED = 5;

/** None, where it may still be ordered, or was. */
export function endedHedgeOf(practice, uid, order) {
  const legs = legsOf(practice, uid, order);
  const isOver = legs.every(({ hedgeparams, orderqty }) => JSON.parse(hedgeparams).status === ENDED && !orderqty);
  return isOver ? legs : [];
}

/** Both legs go out at once. */
const TOGETHER = '2';

/** Hedges that go on, and of which something is due: nobody orders it any more, and one leg may be there alone. */
export function unfinishedHedges(practice, uid) {
  const legs = allLegs(practice, uid);
  const hedges = [...new Set(legs.map(({ hedgeuuid }) => hedgeuuid))];
  return hedges.filter((uuid) => {
    const own = legs.filter(({ hedgeuuid }) => hedgeuuid === uuid);
    const { status, isBasis, priority } = JSON.parse(own[0].hedgeparams);
    // the second leg waits for what the market makes of the first
    const waits = isBasis || (priority !== TOGETHER && own.some((one) => one.orderqty > one.matchqty));
    return status !== ENDED && !waits && own.some((one) => one.orderqty < one.instrqty);
  });
}

const pair = { hand: hedge, menu: '期现对冲', kind: '0', isFor: isHedged, unit: 1, isWhole: true };
const begun = { ...pair, side: '开仓', codes: ['蓝筹十只'], most: 4, members: 11, found: legsOf };
export const hedges = [
  { ...begun, name: '期现对冲' },
  { ...begun, name: '先现后期', first: '先现后期' },
  { ...begun, name: '终止期现单', hand: stopHedge, basis: '99999', found: endedHedgeOf },
  { ...pair, name: '期现平仓', side: '平仓', codes: hedged, most: 1, members: 2, found: endOf },
];
