import { getStkid, PB_LBM } from '@ob/trade';
import { contract, follow, hedgeBooks, hedgeOrder } from '../../hedges/node/hedge-window.testing';
import { simulate, type World } from './world.testing';

// Hedges, whatever happens to them: no leg is ordered beyond what it is for, none is left alone without a word, and what
// ends early leaves nothing in the market.

const calls = [
  ...[PB_LBM.HEDGE_INSTR_ORDER, PB_LBM.BATCH_ORDER, PB_LBM.OB_STRATEGY_MODIFY],
  ...[PB_LBM.BATCH_ORDER, PB_LBM.OB_STRATEGY_MODIFY],
];
const ENDED = 5;

async function openWindow(world: World) {
  const window = await world.firm.open();
  const now = () => new Date(world.clock.now());
  const followed = follow(window, 100001, undefined, { clock: world.clock, now });
  followed.warn.mockImplementation((text) => world.tell(`told: ${text}`));
  followed.seeAll();
  return { window, followed };
}

simulate('hedges', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const books = hedgeBooks(world);
  let { window, followed } = await openWindow(world);
  const told: string[] = [];
  const ids: string[] = [];
  const place = () => {
    const terms = {
      priority: pick(['0', '1', '2']),
      stkQty: pick([0.25, 0.5, 1]),
      ftQty: pick([1, 2, 3]),
      isBasis: chance(20),
      basis: 90,
    };
    const prices = [pick([92, 109, 109, 120]), pick([92, 109, 109, 120])] as const;
    const { uuid, send } = hedgeOrder(window, followed, terms, { prices }, world);
    ids.push(uuid);
    tell(`hedge ${ids.length} ${JSON.stringify({ ...terms, prices })}`);
    void send().then(({ errcode, errmsg }) => tell(`hedge answered ${errcode ?? 0} ${errmsg ?? ''}`));
  };
  const cancel = () => {
    const rows = ids.flatMap((id) => books.booked(id));
    if (!rows.length) return;
    const row = pick(rows);
    tell(`taken back ${row.stkcode} of hedge ${ids.indexOf(String(row.hedgeuuid)) + 1}`);
    firm.practice.exchange.cancelInstr(row.instrsno, getStkid(row));
  };
  const reload = async () => {
    tell('the page begins anew');
    told.push(...followed.warn.mock.calls.map(([text]) => String(text)));
    followed.service.dispose();
    window.line.close();
    ({ window, followed } = await openWindow(world));
  };
  const basis = () => {
    const now = new Date(world.clock.now());
    const updatetime = now.getHours() * 10_000 + now.getMinutes() * 100 + now.getSeconds();
    const { stkcode } = contract(world);
    followed.quotes.fire({ market: 'F', stkcode, basis: 95, isvalidbasis: '1', updatetime });
  };
  for (let step = between(4, 12); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'match']);
    const what = between(0, 9);
    if (what < 5 && ids.length < 3) place();
    else if (what < 7) cancel();
    else if (what === 7 && chance(40)) await reload();
    else basis();
    await pass(pick([50, 500, 3000, 12_000, 40_000]));
  }
  tell('all goes well again');
  firm.practice.faults.clear();
  for (let time = 0; time < 10; time++) {
    basis();
    await pass(30_000);
  }
  told.push(...followed.warn.mock.calls.map(([text]) => String(text)));
  const all = told.join('\n');
  const faults: string[] = [];
  for (const [at, id] of ids.entries()) {
    const name = `hedge ${at + 1}`;
    const rows = books.booked(id);
    if (!rows.length) continue;
    const orders = books.ordersOf(id);
    const status = books.statusOf(id);
    for (const row of rows) {
      const own = orders.filter(({ instrkid }) => instrkid === row.kid);
      const taken = own.reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
      if (taken > row.instrqty) faults.push(`${name}: ${row.stkcode} has ${taken} ordered, and wants ${row.instrqty}`);
    }
    const open = orders.filter(({ orderqty, matchqty, cancelqty }) => orderqty > matchqty + cancelqty);
    const part = (isShare: boolean) => {
      const leg = rows.filter(({ market }) => (market === '1') === isShare);
      const sum = (field: 'instrqty' | 'matchqty') => leg.reduce((all, row) => all + Number(row[field]), 0);
      return sum('matchqty') / sum('instrqty');
    };
    const [shares, futures] = [part(true), part(false)];
    tell(`${name}: status ${status}, ${shares} of its shares, ${futures} of its futures, ${open.length} orders open`);
    const isUneven = Math.abs(shares - futures) > 0.34;
    if (status === ENDED && isUneven && !/未成交|剩余/.test(all))
      faults.push(`${name}: ended with one leg, and nobody was told`);
    const isWhole = rows.every((row) => orders.some(({ instrkid }) => instrkid === row.kid));
    if (status === ENDED && open.length && !isWhole)
      faults.push(`${name}: ended before all was ordered, with orders in the market`);
    if (status < ENDED && isUneven && !open.length && !/剩余|尚未/.test(all))
      faults.push(`${name}: goes on with one leg, nothing in the market, and nobody was told`);
  }
  followed.service.dispose();
  window.line.close();
  return faults;
});
