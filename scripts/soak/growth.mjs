// What the terminals' processes take after each day, and what they keep of it when their garbage is gone. One that takes more
// day after day is never done growing.
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { processesOf } from '../bench/processes.mjs';
import { pause } from './hand.mjs';

/**
 * In megabytes, and in open files and sockets: less is the breath of a terminal at work. The system's allocator gives little
 * back: after some logins it holds twice of what is kept, and then no more.
 */
const STEPS = { kept: 10, memory: 40, handles: 10 };
/** Each thread has cleared its garbage away by then, also on a busy machine. */
const COLLECTING = 5000;

export class Growth {
  #days = [];

  /** Each program writes into `folder` what it keeps. */
  constructor(folder) {
    this.folder = join(folder, 'kept');
    mkdirSync(this.folder);
  }

  /** What the terminals are started with. */
  get env() {
    const program = join(import.meta.dirname, 'collect.cjs');
    return { SOAK_KEPT: this.folder, NODE_OPTIONS: `--require ${JSON.stringify(program)}` };
  }

  async note(traders) {
    const programs = traders.flatMap(({ terminal }) => processesOf(terminal.process.pid));
    const [kept, ...pages] = await Promise.all([this.keptBy(programs), ...traders.map(({ main }) => keptByPage(main))]);
    const day = new Map();
    for (const [at, { uid, terminal }] of traders.entries()) {
      const { pid } = terminal.process;
      const page = { program: 'page', kept: pages[at], memory: 0, handles: 0 };
      for (const one of [page, ...processesOf(pid)]) {
        const key = `${uid} ${one.program}`;
        const known = day.get(key) ?? { kept: 0, memory: 0, handles: 0 };
        day.set(key, {
          terminal: pid,
          kept: known.kept + (one.kept ?? kept.get(one.pid) ?? 0),
          memory: known.memory + one.memory,
          handles: known.handles + one.handles,
        });
      }
    }
    this.#days.push(day);
    return [...day].map(([program, { kept, memory, handles }]) => {
      const sizes = [`${Math.round(memory)} MB`, `${Math.round(kept)} MB kept`, `${handles} handles`];
      return `${program} ${sizes.filter((size) => !size.startsWith('0 ')).join(', ')}`;
    });
  }

  /** In megabytes, by process: what is left in all its threads. Browsers have nothing to say. */
  async keptBy(processes, patience = COLLECTING) {
    const { folder } = this;
    const own = processes.filter(({ pid }) => existsSync(join(folder, `${pid}-0`)));
    // threads that have ended since
    for (const name of readdirSync(folder)) if (!name.endsWith('-0')) rmSync(join(folder, name));
    for (const { pid } of own) ask(pid);
    await pause(patience);
    const sizes = readdirSync(folder).map((name) => [
      Number.parseInt(name, 10),
      readFileSync(join(folder, name), 'utf8'),
    ]);
    const sumOf = (pid) => sizes.reduce((sum, [of, size]) => sum + (of === pid ? Number(size) / 1e6 : 0), 0);
    return new Map(own.map(({ pid }) => [pid, sumOf(pid)]));
  }

  faults() {
    return growing(this.#days);
  }
}

/** The first day warms up. It takes three more to tell growth from chance, at a terminal that wasn't begun anew. */
export function growing([, ...days]) {
  if (days.length < 4) return [];
  return [...days[0]].flatMap(([program, { terminal }]) => {
    const own = days.map((day) => day.get(program));
    if (own.some((one) => one?.terminal !== terminal)) return [];
    return Object.entries(STEPS).flatMap(([what, step]) => {
      const sizes = own.map((one) => one[what]);
      const isGrowing = sizes.slice(1).every((size, at) => size > sizes[at] + step);
      return isGrowing ? [`${program} grows for ever: ${what} ${sizes.map(Math.round).join(', ')}`] : [];
    });
  });
}

function ask(pid) {
  try {
    process.kill(pid, 'SIGUSR2');
  } catch {
    // it has ended meanwhile
  }
}

/** A page that hangs has nothing to say. */
async function keptByPage(page) {
  const look = async () => {
    const session = await page.context().newCDPSession(page);
    await session.send('HeapProfiler.collectGarbage');
    const { usedSize } = await session.send('Runtime.getHeapUsage');
    await session.detach();
    return usedSize / 1e6;
  };
  return Promise.race([look().catch(() => 0), pause(COLLECTING).then(() => 0)]);
}
