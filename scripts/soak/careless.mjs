// npm run careless: one user who trades very fast and makes mistakes, while others trade the same accounts, and an eye on what he
// can have read. See README.md.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { root, setup } from '../setup.mjs';
import { Approver, Dealer } from './approver.mjs';
import { businesses } from './businesses.mjs';
import { findAstray, openEye, whoSent } from './eye.mjs';
import { dropFile } from './files.mjs';
import { pause } from './hand.mjs';
import { listen } from './heard.mjs';
import { Hands } from './slips.mjs';
import { Story } from './story.mjs';
import { Trader } from './trader.mjs';

const text = { type: 'string' };
const { values: options } = parseArgs({ options: { seed: text, minutes: text, user: text, only: text } });
/**
 * Feeds `luck` as well as the practice firm, so giving the seed again repeats the choices, though
 * not the timing, which hangs on the clock.
 */
const seed = Number(options.seed ?? Date.now() % 1_000_000);
const [uid, minutes] = [options.user ?? 100001, options.minutes ?? 5].map(Number);

// The order matters: the build runs after the setup, and the tools are loaded after the build. A
// static import of them would be evaluated before any of this.
setup({ screen: true });
const { build } = await import('../build.mjs');
await build();
const runs = join(root, '.run', 'careless');
mkdirSync(runs, { recursive: true });
const { loadTools } = await import('./tools.mjs');
const tools = await loadTools();
const luck = tools.randomOf(seed);
const pick = (all) => all[Math.floor(luck() * all.length)];

const story = new Story(join(runs, `${uid}-${seed}.log`));
const folder = mkdtempSync(join(tmpdir(), 'careless-'));
const practice = await tools.startPractice({ folder, seed, projects: 24, securities: 1200, quotesEvery: 300 });
const { exchange, faults } = practice;
const heard = listen(tools, practice, uid);

const { projects } = tools.SEED_USERS.find((user) => user.uid === uid);
/**
 * An id without an account yields an empty list and so drops out.
 */
const own = tools.projectIds(projects).flatMap((id) => exchange.accounts.get(id)?.project ?? []);
const tradable = own.filter(({ isActive, isFrozen, isProfessional }) => isActive && !isFrozen && isProfessional);
/** Nobody presses a key for what these send. */
const byItself = ({ name, hand }) => hand === dropFile || ['自动追单', '期权拆单'].includes(name);
const isWanted = ({ name }) => !options.only || options.only.split(',').includes(name);
/**
 * An entry without `users` is taken as meant for whoever runs this.
 */
const traded = businesses.filter((one) => !byItself(one) && isWanted(one) && (one.users ?? [uid]).includes(uid));
const Role = { 100009: Dealer, 100010: Approver }[uid] ?? Trader;
const parts = { uid, practice, tools, story, folder, luck, seen: own, projects: tradable, businesses: traded };
const trader = new Role(parts);

/** Rows come and go while he looks, he has something to answer, and answers take their time. */
const COLLEAGUE = { uid: 100015, name: '白露霜' };
/**
 * A plain trader shares all his accounts with `busiflag` '0'. In the other two roles those with a
 * `flowtype` of '0' are left out.
 */
const shared = tradable.filter(({ busiflag, flowtype }) => busiflag === '0' && (Role === Trader || flowtype !== '0'));
const placed = [];
function disturb() {
  const share = { market: '1', stkcode: String(600_000 + Math.floor(luck() * 80)) };
  // Five percent below the close: 10.00 gives 9.50.
  const price = Number((exchange.security(share).close * 0.95).toFixed(2));
  const more = { bsflag: '0B', qty: 100 + 100 * Math.floor(luck() * 9), amount: 0, more: {}, pricemode: '2', price };
  const [{ instrsno }] = exchange.place([{ ...share, ...more, projectid: pick(shared).projectid }], COLLEAGUE);
  placed.push([instrsno, `${share.stkcode}SS`]);
  // From the seventh on, each new instruction costs a random earlier one its life, so six stay.
  // `splice` cuts the fraction off the index.
  if (placed.length > 6) exchange.cancelInstr(...placed.splice(luck() * placed.length, 1)[0], {}, COLLEAGUE);
  const funcid = pick([30002, 30028, 30005, 30004, 30006]);
  if (luck() < 0.3) faults.add({ kind: 'late', funcid, ms: 200 + luck() * 1500 });
}

const eye = { shots: [], presses: [] };
/** When the same was sent before. */
const known = new Map();
const found = new Map();
let [count, hurried] = [0, 0];

async function tellFault(kind, what, at = Date.now()) {
  found.set(kind, (found.get(kind) ?? 0) + 1);
  // Numbers run on across all kinds, so that no screenshot overwrites another of this run.
  const number = [...found.values()].reduce((sum, one) => sum + one);
  trader.tell(`FAULT ${number}: ${kind}: ${what}\n${lastSeen(at)}`);
  await trader.main.screenshot({ path: join(runs, `${uid}-${seed}-${number}.png`), timeout: 3000 }).catch(() => {});
}

/** His last presses, with what was on the screen. */
function lastSeen(at) {
  const presses = eye.presses.map((one) => ({ at: one.at, text: `pressed ${one.key} at "${one.what}"` }));
  const shots = eye.shots.map((one) => ({ at: one.at, text: `saw ${one.text.slice(0, 400)}` }));
  const all = [...presses, ...shots].filter((one) => one.at <= at).sort((one, other) => one.at - other.at);
  return all
    .slice(-25)
    .map((one) => `          ${one.at - at} ms ${one.text}`)
    .join('\n');
}

async function lookBack() {
  const { main } = trader;
  // Fetched before the page's records, so that the presses behind these calls are already among
  // what `take` returns.
  const calls = heard();
  // Without an answer in five seconds `pause` wins the race, and `taken` is empty.
  const taken = await Promise.race([main.evaluate('window.eye.take()'), pause(5000)]);
  if (!taken) return tellFault('the page hangs', '');
  const [shots, presses, errors] = taken;
  eye.shots = [...eye.shots, ...shots].slice(-800);
  eye.presses = [...eye.presses, ...presses].slice(-800);
  // The search needs the older records too, but only presses of this round are told, or each would
  // be reported again and again.
  for (const { at, what } of findAstray(eye).filter((one) => presses.includes(one)))
    await tellFault('a click goes astray', what, at);
  for (const error of errors) await tellFault('error', error.slice(0, 600));
  for (const { at, id, orders } of calls) {
    count++;
    const keys = orders.map((order) => `${id} ${JSON.stringify(order)}`);
    for (const [index, order] of orders.entries()) {
      const { unread, isHurried } = whoSent(eye, { ...order, at, since: known.get(keys[index]) });
      trader.tell(`  the firm gets ${keys[index]}${isHurried ? ', in a hurry' : ''}`);
      if (isHurried) hurried++;
      if (unread) await tellFault(`nobody has read ${unread}`, keys[index], at);
    }
    // Only after the loop above, so that `since` is the time of an earlier call and not of this
    // one.
    for (const key of keys) known.set(key, at);
  }
  const strange = /.{0,60}(undefined|NaN|\[object|Infinity).{0,40}/.exec(
    await main.evaluate('document.body.innerText'),
  );
  if (strange) await tellFault('strange text', strange[0]);
}

for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1));
console.log(`seed ${seed}: ${uid} for ${minutes} minutes; the story is in ${story.path}`);
let disturbing;
try {
  await trader.start();
  const { main } = trader;
  const hands = new Hands(main, luck, (told) => trader.tell(told));
  main.setDefaultTimeout(1500);
  await main.evaluate(openEye);
  if (shared.length) disturbing = setInterval(disturb, 700);
  // `lookBack` is the loop's last step, so it follows each action, the final one included.
  for (const end = Date.now() + minutes * 60_000; Date.now() < end; await lookBack()) {
    const fault = luck() < 0.85 && (await hands.tidyUp());
    if (fault) await tellFault(...fault);
    // `doNext` gets three turns in four, and `fumble` the rest.
    if (luck() < 0.75) await hands.run(() => trader.doNext(), 4000);
    else await hands.fumble();
  }
} finally {
  // First the colleague's timer, so that it places nothing while the firm is being stopped. There
  // may be no terminal yet if the start failed, hence the `?.`.
  clearInterval(disturbing);
  await trader.terminal?.stop();
  await practice.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
}
for (const [kind, times] of found) console.log(`${times} × ${kind}`);
console.log(
  `the firm was called ${count} times, ${hurried} of them in a hurry; ${found.size ? 'see FAULT in the story' : 'no faults'}`,
);
// Ends with 1 if there was a fault, so that a calling script notices.
process.exit(found.size ? 1 : 0);
