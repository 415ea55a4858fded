// npm run soak: a week of several users, each at a terminal of his own, while everything goes wrong that can. See
// scripts/soak/README.md.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { root, setup } from './setup.mjs';
import { Administrator } from './soak/administrator.mjs';
import { Approver, Dealer } from './soak/approver.mjs';
import { businesses } from './soak/businesses.mjs';
import { Growth } from './soak/growth.mjs';
import { pause } from './soak/hand.mjs';
import { doHarm } from './soak/harm.mjs';
import { kinds } from './soak/judge.mjs';
import { reckon } from './soak/reckon.mjs';
import { Story } from './soak/story.mjs';
import { Trader } from './soak/trader.mjs';

/**
 * parseArgs hands these over as strings, so numbers are converted further down. Its strict default
 * throws on an option that isn't listed here.
 */
const text = { type: 'string' };
const { values: options } = parseArgs({
  options: { seed: text, minutes: text, days: text, users: text, calm: { type: 'boolean' }, only: text },
});
/**
 * Without --seed the last six digits of the clock serve: 1700000123456 gives 123456. All random
 * draws below derive from it.
 */
const seed = Number(options.seed ?? Date.now() % 1_000_000);
const [minutes, days, users] = [options.minutes ?? 60, options.days ?? 5, options.users ?? 6].map(Number);
const wanted = businesses.filter(({ name }) => !options.only || options.only.split(',').includes(name));

// What follows is imported dynamically because static imports are evaluated before any statement
// here, and these modules must load after setup, the tools even after the build.
setup({ screen: true });
const { build } = await import('./build.mjs');
await build();
mkdirSync(join(root, '.run', 'soak'), { recursive: true });
const { loadTools } = await import('./soak/tools.mjs');
const tools = await loadTools();
const { randomOf, SEED_USERS, projectIds, startPractice } = tools;

const story = new Story(join(root, '.run', 'soak', `${seed}.log`));
const folder = mkdtempSync(join(tmpdir(), 'soak-'));
const practice = await startPractice({ folder, seed, projects: 24, securities: 1200, quotesEvery: 500 });
practice.dayEnd.pace = 30;
const accounts = practice.exchange.accounts;
const [APPROVER, DEALER, COLLEAGUE, ADMINISTRATOR] = [100010, 100009, 100012, 80012];
const roles = new Map([
  [APPROVER, Approver],
  [DEALER, Dealer],
  [COLLEAGUE, Dealer],
  [ADMINISTRATOR, Administrator],
]);
// the last ones trade too: one receives pushes in a process of its own
const uids = [100001, 100015, APPROVER, DEALER, ADMINISTRATOR, COLLEAGUE, 100005, 100008].slice(0, users);
/** What is placed for these accounts waits for somebody else. */
const waits = { 1009: DEALER, 1021: APPROVER };
// two dealers, and two approvers, have the same in hand, and the first to act gets it
if (uids.includes(COLLEAGUE)) practice.changeWorkflow({ ...practice.workflows.of(1009)[0], mode: '2' });
// Holds whoever is at a terminal: the second approver of this account has none, and acts from
// within Approver.meanwhile.
practice.changeWorkflow({ ...practice.workflows.of(1021)[0], mode: '2' });
/**
 * With flowtype '0' nobody else is needed. Otherwise the one it waits for must be at a terminal:
 * with --users 3 the dealer is missing, so such an order for 1009 would wait in vain and the
 * account is left out. An account that `waits` doesn't list is left out too.
 */
const canTrade = ({ projectid, isActive, isFrozen, flowtype, isProfessional }) =>
  isActive && !isFrozen && isProfessional && (flowtype === '0' || uids.includes(waits[projectid]));
// a day trader's menus, for somebody who is always there
for (const menu of practice.staff.user(100008).menus) practice.staff.user(100015).menus.add(menu);
/**
 * The place in the list becomes part of the trader's seed, so another order of uids changes what
 * everybody does.
 */
const traders = uids.map((uid, at) => {
  const own = projectIds(SEED_USERS.find((user) => user.uid === uid).projects).filter((id) => accounts.has(id));
  const seen = own.map((id) => accounts.get(id).project);
  const parts = {
    uid,
    practice,
    tools,
    story,
    folder,
    businesses: wanted.filter(({ users = uids }) => users.includes(uid)),
  };
  const Role = roles.get(uid) ?? Trader;
  // He sees all his accounts, but places orders for those that canTrade lets through. Seed 7 gives
  // the draws 70 to 77 for up to eight traders; 79 is left for the harm, and 80 begins the next
  // seed.
  return new Role({ ...parts, seen, projects: seen.filter(canTrade), luck: randomOf(seed * 10 + at) });
});
const luck = randomOf(seed * 10 + 9);
const growth = new Growth(folder);
// Must come before the traders start, since a child process by default gets the environment as it
// is when it's spawned.
Object.assign(process.env, growth.env);
const faults = [];
const counts = { orders: 0, changes: 0, unknown: 0 };
/** How often each business was begun, and done. */
const tried = new Map(wanted.map(({ name }) => [name, { begun: 0, done: 0 }]));

/** As it is done at a terminal, where an administrator is there. */
async function endDay() {
  // Kept to tell afterwards whether the day has moved on. With fewer than five users there is no
  // administrator, and the optional chain skips the catch as well.
  const { today } = practice.day;
  const administrator = traders.find(({ uid }) => uid === ADMINISTRATOR);
  await administrator?.endDay().catch(({ message }) => {
    const { at } = administrator.tell(`couldn't end the day: ${message}`);
    faults.push({ kind: kinds[2], who: String(ADMINISTRATOR), at, text: `the day ${today} didn't end: ${message}` });
  });
  // Also the way out when the administrator failed: his fault is recorded, and the next round
  // still begins on a new day.
  if (practice.day.today === today) practice.endDay();
}

// terminals end with this process, if it ends itself
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(1));
console.log(`seed ${seed}: ${days} days in ${minutes} minutes, ${users} users; the story is in ${story.path}`);
try {
  await Promise.all(traders.map((trader) => trader.start()));
  // The order within a day matters: harm stops before the traders end, all is reckoned and counted
  // while they still hold their records, then they forget, and last the day ends.
  for (let day = 1; day <= days; day++) {
    story.tell('firm', `the day ${practice.day.today} begins`);
    for (const trader of traders) trader.begin();
    const stop = options.calm ? async () => {} : doHarm({ practice, traders, story, luck, every: 6000 });
    // By default 60 minutes over 5 days, which is 720,000 ms or 12 minutes for each.
    await pause((minutes * 60_000) / days);
    await stop();
    const away = ({ uid }, { message }) =>
      faults.push({ kind: kinds[2], who: String(uid), at: Date.now(), text: `${uid} can't get back: ${message}`, day });
    // Each failure is caught by itself, so one trader who can't get back becomes a fault and the
    // others are still reckoned.
    await Promise.all(traders.map((trader) => trader.end().catch((error) => away(trader, error))));
    const found = await reckon(practice, traders);
    faults.push(...found.map((fault) => ({ ...fault, day })));
    for (const { orders, changes, repeats } of traders) {
      for (const { business, said } of orders) {
        const times = tried.get(business.name);
        times.begun++;
        // An unknown outcome counts as done here, so that a business isn't called vain because its
        // answer was lost.
        times.done += Number(said === 'done' || said === 'unknown');
      }
      // Fewer than were begun, perhaps: an order that was given up before the key was pressed
      // counts as begun, but not here.
      counts.orders += orders.filter(({ isPressed }) => isPressed).length;
      counts.changes += changes.length + repeats.length;
      counts.unknown += [...orders, ...changes, ...repeats].filter(({ said }) => said === 'unknown').length;
    }
    console.log(
      `${practice.day.today}: ${counts.orders} orders, ${counts.changes} cancelled or chased so far, ${found.length} faults`,
    );
    for (const { text } of found) console.log(`  ${text}`);
    for (const line of await growth.note(traders)) story.tell('firm', line);
    for (const trader of traders) trader.forget();
    await endDay();
  }
} finally {
  // Also runs when a start or a day throws. A trader who never got a terminal is passed over. The
  // folder goes last, since the practice and the traders work with it; the retries help where a
  // file is still held for a moment.
  await Promise.all(traders.map(({ terminal }) => terminal?.stop()));
  await practice.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
}

// many rows that differ have one story
const told = faults.filter(
  ({ kind, who, day }, at) =>
    faults.findIndex((one) => one.kind === kind && one.who === who && one.day === day) === at || kind !== kinds.at(-1),
);
// At most twenty are told at length, while the totals at the end count every fault, also those
// folded into one story.
for (const { kind, who, at, text } of told.slice(0, 20)) {
  console.log(
    `\n${kind}: ${text}\n${story
      .around(who, at)
      .map((line) => `  ${line}`)
      .join('\n')}`,
  );
}
/**
 * Three attempts without success are reported, two aren't yet. This is a hint and doesn't change
 * the exit code.
 */
const vain = [...tried].flatMap(([name, { begun, done }]) => (begun > 2 && !done ? `${name} (${begun} times)` : []));
if (vain.length) console.log(`\nnever got through: ${vain.join(', ')}`);
const growing = growth.faults();
for (const line of growing) console.log(line);
console.log(
  `\n${counts.orders} orders, ${counts.changes} cancelled or chased, ${counts.unknown} of them unknown to the screen for a while`,
);
console.log(kinds.map((kind) => `${faults.filter((one) => one.kind === kind).length} ${kind}`).join(', '));
// Growth keeps its faults apart from the others, so both are asked, here and for the exit code.
if (faults.length || growing.length)
  console.log(`npm run soak -- --seed ${seed} --minutes ${minutes} --days ${days} --users ${users}`);
// Exits explicitly, so that nothing still open can keep the process alive.
process.exit(faults.length || growing.length ? 1 : 0);
