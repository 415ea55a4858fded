// From the Enter key in the login window until the user can order and has the day's records, on a quiet day and on one
// with 50,000 orders. What has come by then must be what the firm has, row by row. BENCH_STEPS=1 tells every step.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { root } from '../setup.mjs';
import { importModules } from './modules.mjs';
import { processorTime, threadTimes, watchMemory } from './processes.mjs';
import { booksOf, differences, hasAll, openTables } from './same-records.mjs';
import { openTerminal, typeLogin, until } from './terminal.mjs';

/**
 * An unset variable, 0 and anything that isn't a number all fall back to the default.
 */
const ORDERS = Number(process.env.BENCH_ORDERS) || 50_000;
const ROUNDS = 3;
const LONGEST = 120_000;
const LOGIN_CHANNEL = 'unityLoginChannel';
/**
 * Steps named here are told in every run; others, such as the progress of the login, only when
 * BENCH_STEPS is set, under their own name.
 */
const figuresOf = {
  window: 'main window',
  form: 'order form (aim: 2)',
  records: 'all records (aim: 5)',
  tables: 'all records in the local tables',
};

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'login-'));
  const { startPractice, fillDay } = await importModules(folder, [
    'practice/node/practice',
    'practice/common/exchange/bustle',
  ]);
  const practice = await startPractice({ folder: join(folder, 'practice') });
  try {
    // what the browser compiles it keeps for the next start
    await logIn(folder, practice);
    // The quiet day must come first: fillDay changes the same practice firm, and nothing takes its
    // orders away again.
    yield* day('quiet day', folder, practice);
    fillDay(practice.exchange, ORDERS);
    // a few wait for their price
    await until(() => practice.exchange.matches.size > 0.99 * ORDERS, LONGEST);
    yield* day(`${ORDERS} orders`, folder, practice);
  } finally {
    await practice.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  }
}

async function* day(name, folder, practice) {
  const rounds = [];
  for (let round = 0; round < ROUNDS; round++) rounds.push(await logIn(folder, practice));
  // Of three values, sorted, the one at 3 >> 1 = 1 is the median. Each figure is sorted by itself,
  // so the figures of one day can come from different rounds.
  const middle = (of) => rounds.map(of).sort((a, b) => a - b)[rounds.length >> 1];
  for (const step of Object.keys(rounds[0].steps)) {
    const figure = figuresOf[step] ?? (process.env.BENCH_STEPS && step);
    if (figure) yield [`login, ${name}: ${figure}`, middle(({ steps }) => steps[step]), 's'];
  }
  yield [`login, ${name}: processor time until then`, middle(({ work }) => work), 's'];
  // Threads are compared by their rank in each round, not by their number, as every round starts
  // new ones. The program in the label is that of the first round.
  for (const [place, { program }] of rounds[0].busiest.entries()) {
    const figure = `login, ${name}: processor time of thread ${place + 1}, in ${program} (aim: 4)`;
    yield [figure, middle(({ busiest }) => busiest[place].time), 's'];
  }
  const { program } = rounds[0].largest;
  yield [`login, ${name}: largest process, ${program} (aim: 700)`, middle(({ largest }) => largest.size), 'MB'];
}

/** Seconds after Enter, processor time in seconds, of all and of the busiest threads, and megabytes. */
async function logIn(folder, practice) {
  const userData = join(folder, 'user');
  // the tables of earlier runs
  rmSync(join(userData, 'log'), { recursive: true, force: true });
  const terminal = await openTerminal(userData, practice);
  try {
    const { pid, login, main } = terminal;
    await main.waitForFunction(() => 'OB' in window);
    // Must be finished before Enter is pressed: it sets up the listener for what the login window
    // tells, and a step told earlier would be lost.
    await main.evaluate(markSteps);
    await login.evaluate(tellSteps, LOGIN_CHANNEL);
    await typeLogin(login);
    // what starts after the login window has its own work to do first
    await new Promise((resolve) => setTimeout(resolve, 3000));
    const memory = watchMemory(pid);
    const begin = processorTime(pid);
    const threads = threadTimes(pid);
    await login.getByLabel('密码').press('Enter');
    const tables = await until(() => openTables(userData), LONGEST);
    // Not awaited here, so that the tables are watched while the page is still loading. The value
    // is the moment itself, as time since the epoch, to fit the page's marks.
    const stored = until(
      () => hasAll(tables, practice.exchange) && performance.timeOrigin + performance.now(),
      LONGEST,
    );
    // What arrives here is a copy of the page's marks. It holds the steps reached by the time the
    // records are complete, and the time of the tables is added to it alone.
    const marks = await until(() => main.evaluate(() => window.marks.records && window.marks), LONGEST);
    marks.tables = await stored;
    const work = processorTime(pid) - begin;
    const busiest = [...threadTimes(pid)]
      .map(([thread, { program, time }]) => ({ program, time: time - (threads.get(thread)?.time ?? 0) }))
      .sort((a, b) => b.time - a.time)
      .slice(0, 3);
    const largest = memory.stop();
    // The firm's books are read afresh in each try, as both sides may still be moving. An empty
    // list would count as an answer, so success is the word 'none'; when time runs out, the
    // differences are fetched once more for the message.
    const wrong = await until(async () => {
      const found = await differences(main, tables, booksOf(practice.exchange));
      return found.length ? undefined : 'none';
    }, 20_000).catch(() => differences(main, tables, booksOf(practice.exchange)));
    tables.close();
    if (wrong !== 'none') throw new Error(`not what the firm has: ${wrong.length}, ${wrong.slice(0, 5).join('; ')}`);
    // Every time is taken from Enter: a mark 1800 ms after it becomes 1.8.
    const steps = Object.entries(marks).map(([step, time]) => [step, (time - marks.enter) / 1000]);
    return { steps: Object.fromEntries(steps.sort(([, a], [, b]) => a - b)), work, busiest, largest };
  } finally {
    await terminal.close();
  }
}

/** Runs in the login window's page, which hears how far the login is. */
function tellSteps(channel) {
  const { ipc } = window.OB;
  const bench = ipc.channel('bench');
  // Each page counts from its own start. Adding timeOrigin makes times of the two windows
  // comparable.
  const tell = (step, time = performance.now()) => bench.postMessage([step, performance.timeOrigin + time]);
  addEventListener('keydown', ({ key, timeStamp }) => key === 'Enter' && tell('enter', timeStamp));
  ipc.channel(channel).onMessage(({ action, param }) => {
    if (action === 'LoginProgress') tell(`${Math.round(100 * param)} % of the login`);
  });
}

/** Runs in the main window's page. */
async function markSteps() {
  const marks = {};
  window.marks = marks;
  const mark = (step, time = performance.timeOrigin + performance.now()) => {
    // Only the first time of a step counts; later calls with the same name change nothing.
    marks[step] ??= time;
  };
  const { ipc } = window.OB;
  ipc.channel('bench').onMessage(([step, time]) => mark(step, time));
  const renderer = await import('@ob/renderer');
  // the page makes its session after it has loaded
  while (!renderer.recordLoads) await new Promise((resolve) => setTimeout(resolve, 5));
  const { MsgManager, recordLoads, host, agentChannel } = renderer;
  recordLoads.onRecordsChange((state) => state === 'complete' && mark('records'));
  host.pluginStore.onLoaded(() => mark('first plugin'));
  MsgManager.on(MsgManager.event.loginFinish, () => mark('records asked for'));
  MsgManager.addDataHandler('FINAL', ({ topic }) => topic === 'asset' && mark('first records'));
  // Wraps a method so that the step is marked before the method does its work; a step that returns
  // false marks nothing. It is called twice for a hit, so it must not change anything. Binding
  // keeps the method's own object.
  const before = (object, method, step) => {
    const own = object[method].bind(object);
    object[method] = (...args) => {
      if (step(...args)) mark(step(...args));
      return own(...args);
    };
  };
  before(agentChannel, 'postMessage', ({ type }) => type === 'READY' && 'ready for records');
  before(ipc, 'send', (name) => name === 'app:login-finished' && 'window');
  const looking = setInterval(() => {
    // offsetParent is null while the field or something around it isn't displayed, so a form that
    // exists but is hidden doesn't count yet.
    if (!document.querySelector('.order-form input')?.offsetParent) return;
    clearInterval(looking);
    mark('form');
  }, 5);
}
