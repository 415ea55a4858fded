// What goes wrong while users trade: all of it by luck, so that a seed repeats it.
import { readdirSync, readFileSync } from 'node:fs';
import { limitUps } from './businesses.mjs';
import { pause } from './hand.mjs';

const [ORDER, CANCEL] = [30002, 30005];
/**
 * Hedges, what dealers and approvers do, chases and their end, what a day trader's keys take back, idle money, files, orders
 * that wait for a price, whole holdings, users' strategies, money, what a lender is asked for.
 */
const others = [
  30001, 30004, 30006, 30007, 30011, 30008, 30013, 30024, 30035, 30036, 30018, 30043, 44312, 60314, 60316, 2401001,
];
const topics = ['instr', 'order', 'match', 'stkhold', 'asset'];

/** How often each happens against the others, and what it is. The firm answers `faults`; `users` are those who trade. */
const harms = [
  [
    4,
    'an answer comes late',
    ({ faults, luck }) => faults.add({ kind: 'late', funcid: callOf(luck), ms: Math.round(500 + luck() * 12_000) }),
  ],
  [4, 'an answer gets lost', ({ faults, luck }) => faults.add({ kind: 'lose', funcid: callOf(luck) })],
  [3, 'an answer comes twice', ({ faults, luck }) => faults.add({ kind: 'twice', funcid: callOf(luck) })],
  [4, 'the line drops during a call', ({ faults, luck }) => faults.add({ kind: 'drop', funcid: callOf(luck) })],
  [3, 'all lines drop', ({ faults, luck }) => faults.add({ kind: 'drop', ms: Math.round(luck() * 8000) })],
  [
    2,
    'a site falls silent',
    ({ faults, luck }) =>
      faults.add({
        kind: 'silent',
        site: `仿真站点${1 + Math.floor(luck() * 2)}`,
        ms: Math.round(3000 + luck() * 12_000),
      }),
  ],
  [2, 'the firm refuses', ({ faults, luck }) => faults.add({ kind: 'refuse', funcid: callOf(luck), text: '柜台拒绝' })],
  [
    4,
    'a push gets lost',
    ({ faults, luck }) => faults.add({ kind: 'losePush', topic: topics[Math.floor(luck() * topics.length)] }),
  ],
  [
    2,
    'shares rise to their limits',
    ({ faults }) => {
      for (const code of limitUps) faults.add({ kind: 'rise', code, ms: 10_000 });
    },
  ],
  [1, 'another server takes over', ({ faults }) => faults.add({ kind: 'move' })],
  [
    1,
    'the firm restarts its sites',
    ({ faults }) => {
      faults.add({ kind: 'forget' });
      faults.add({ kind: 'drop', ms: 1000 });
    },
  ],
  [2, 'an account is taken from its user for a while', takeAway],
  [2, 'the page is loaded anew', ({ user }) => user.main.reload()],
  [1, 'the page crashes', ({ user }) => restart(user, () => crashPage(user))],
  [1, 'a process is killed', ({ user, luck }) => killOne(user, luck)],
  [1, 'the terminal is killed', ({ user }) => restart(user, () => killTerminal(user))],
];

function callOf(luck) {
  const next = luck();
  return next < 0.5 ? ORDER : next < 0.65 ? CANCEL : others[Math.floor(luck() * others.length)];
}

/** So many things users have done between two harms, however slow the machine is; nobody is waited for longer. */
const [STEPS, LONGEST] = [4, 60_000];

/** Goes on until it is told to stop; then everything is left to heal. */
export function doHarm({ practice, traders, story, luck, every }) {
  let isStopped = false;
  /** What others have taken away is given back, whatever happens meanwhile. */
  const later = [];
  // the first one's terminal runs all week, and shows what that leaves behind
  const mortal = traders.length > 1 ? traders.slice(1) : traders;
  const all = harms.flatMap(([times, ...harm]) => Array.from({ length: times }, () => harm));
  const running = (async () => {
    while (!isStopped) {
      const [begin, before] = [Date.now(), stepsOf(traders)];
      await pause(every * (0.3 + 1.4 * luck()));
      while (!isStopped && stepsOf(traders) < before + STEPS && Date.now() < begin + LONGEST) await pause(200);
      if (isStopped) break;
      const [what, run] = all[Math.floor(luck() * all.length)];
      const among = /crashes|terminal/.test(what) ? mortal : traders;
      const user = among[Math.floor(luck() * among.length)];
      const isOfUser = /account|page|process|terminal/.test(what);
      story.tell('harm', isOfUser ? `${what}: ${user.uid}` : what);
      try {
        await run({ practice, faults: practice.faults, luck, user, later });
      } catch (error) {
        story.tell('harm', `didn't work: ${String(error?.message ?? error).split('\n')[0]}`);
      }
    }
  })();
  return async () => {
    isStopped = true;
    await running;
    await Promise.all(later);
    practice.faults.clear();
  };
}

/** He is at no terminal here, and loses nothing himself. */
const OFFICER = 80013;
/** He may be typing an order for it, or be asked about one. When he has it again, his terminal knows what was done with it. */
function takeAway({ practice: { staff }, luck, user, later }) {
  if (!user.hasRecords) return;
  const [own, officer] = [staff.user(user.uid), staff.user(OFFICER)];
  const traded = new Set(user.projects.map(({ projectid }) => projectid));
  const all = staff.productLines(own, officer).filter(({ projectid, layer }) => layer === '1' && traded.has(projectid));
  const right = all[Math.floor(luck() * all.length)];
  if (!right) return;
  const set = (change) => {
    const fault = staff.setProducts(own, [{ ...right, ...change }], officer);
    if (fault) throw new Error(fault);
  };
  const away = Math.round(1000 + luck() * 15_000);
  user.tell(`loses account ${right.projectid} for ${away} ms`);
  set({ action: 'D' });
  const giveBack = () => {
    set({ qryflag: '1', operflag: '1', traderight: '@', action: 'A' });
    user.tell(`has account ${right.projectid} again`);
  };
  later.push(pause(away).then(giveBack));
}

const stepsOf = (traders) => traders.reduce((sum, { steps }) => sum + steps, 0);

/** One of the terminal's own helpers. The terminal itself goes on. */
function killOne(user, luck) {
  const own = readdirSync('/proc').flatMap((pid) => {
    if (!/^\d+$/.test(pid) || Number(pid) === user.terminal.process.pid) return [];
    const [args, environment] = ['cmdline', 'environ'].map((name) => read(`/proc/${pid}/${name}`));
    const isHelper = /receive-process|utility/.test(args);
    return isHelper && `${args}${environment}`.includes(user.userData) ? [{ pid: Number(pid), args }] : [];
  });
  const one = own[Math.floor(luck() * own.length)];
  if (!one) return;
  user.tell(`loses process ${/--type=\w+|[\w-]+\.js/.exec(one.args)?.[0]}`);
  process.kill(one.pid, 'SIGKILL');
}

async function killTerminal(user) {
  await user.terminal.stop('SIGKILL');
  await user.start();
}

/** He is asked what to do, closes the terminal and opens it again. */
async function crashPage(user) {
  const { main, terminal } = user;
  const session = await main.context().newCDPSession(main);
  void session.send('Page.crash').catch(() => {});
  try {
    const box = await terminal.page('dialog');
    await box.getByRole('button', { name: '关闭' }).click();
  } finally {
    await killTerminal(user);
  }
}

/** Meanwhile he does nothing. */
async function restart(user, run) {
  user.restarting = run();
  try {
    await user.restarting;
  } finally {
    user.restarting = undefined;
  }
}

function read(path) {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}
