import { setImmediate } from 'node:timers/promises';
import { errorText, installProcessLog, ManualClock } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { LOOK_ANEW } from '../../../../base/backend/common/connector-sub';
import type { Fault } from '../../../../practice/common/faults';
import { type Random, randomOf } from '../../../../practice/common/random';
import { accountRight } from '../../../../practice/node/account-right.testing';
import { openPageLine } from '../../data/node/page-line.testing';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { lieAboutOrders } from './lies.testing';
import { Machine } from './machine.testing';

// Days that go by in a second: the practice firm, lines and windows in one process and in one time, which passes only when all that
// is under way has been done. What goes wrong when is a matter of the seed, and the same again.

const START = new Date(2027, 0, 4, 10).getTime();
const MINUTE = 60_000;
/** Of who has logged in, and waits for his records. */
const PATIENCE = 15 * MINUTE;

export interface World {
  /** Of the users' machine. */
  readonly clock: Machine;
  readonly firm: TestFirm;
  readonly random: Random;
  /** What has happened, for whoever reads why a day went wrong. */
  tell(text: string): void;
  pass(ms: number): Promise<void>;
  /** Time stands still until this has been done: it isn't part of the world. */
  hold(work: unknown): void;
  /** In so many cases of a hundred. */
  chance(percent: number): boolean;
  pick<T>(list: readonly T[]): T;
  between(least: number, most: number): number;
  /**
   * Something that goes wrong with one of these calls and pushes, or with the line: mostly once, sometimes for a while. Or the back
   * office takes away one of the accounts, or the right to trade it, and gives it back.
   */
  harm(
    funcids: readonly number[],
    topics?: readonly string[],
    owner?: { uid: number; accounts: readonly number[] },
  ): void;
  /** A user comes back to a new page: whether the one before has died, and could keep nothing. */
  isSudden(user?: string): boolean;
  /** Nothing goes wrong any more, and what is late has so long to come. */
  recover(ms: number): Promise<void>;
  stop(): Promise<void>;
}

/** `securities`: how many of each series there are, all unless told. Pages load them at each login. */
export async function openWorld(
  seed: number,
  story: string[] = [],
  { securities }: { securities?: number } = {},
): Promise<World> {
  const time = new ManualClock(START);
  const clock = new Machine(time);
  const random = randomOf(seed);
  const pass = async (ms: number) => {
    await time.advanceAsync(0, settle);
    // users do nothing with a machine that sleeps, and nothing recovers on it
    for (const end = clock.counted() + ms; clock.counted() < end || clock.isAsleep; ) {
      await time.advanceAsync(clock.isAsleep ? 1000 : end - clock.counted(), settle);
    }
  };
  const tell = (text: string) => void story.push(`${(time.passed() / 1000).toFixed(1)} ${text}`);
  const firm = await startFirm(clock, 24, {
    ...{ practice: { clock: time, securities }, tellsState: true },
    async connect(practice, account = '100001', folder) {
      // who can't log in tries again
      for (;;) {
        let line: Awaited<ReturnType<typeof openPageLine>> | undefined;
        let isOver = false;
        openPageLine(practice, folder, account, clock, { openSocket: clock.socketsOf(practice.openSocket) })
          .then((opened) => {
            line = opened;
          })
          .catch((error: unknown) => tell(`no login: ${errorText(error)}`))
          .finally(() => {
            isOver = true;
          });
        for (let left = PATIENCE; !isOver; left -= 50) {
          if (left <= 0) throw new Error('nobody can log in');
          await pass(50);
        }
        if (line) return line;
        await pass(1000);
      }
    },
    async until(check) {
      for (let left = PATIENCE; ; left -= 100) {
        try {
          return check();
        } catch (error) {
          if (left <= 0) throw error;
          await pass(100);
        }
      }
    },
  });
  const between = (least: number, most: number) => least + Math.floor(random() * (most - least + 1));
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  const chance = (percent: number) => random() * 100 < percent;
  /** The firm has said that accounts have changed, and maybe to nobody. */
  let isUnheard = false;
  return {
    ...{ clock, firm, random, pass, between, pick, chance, tell },
    hold(work) {
      const done = Promise.resolve(work).finally(() => held.delete(done));
      held.add(done);
    },
    harm(funcids, topics = [], owner) {
      if (owner && chance(12)) {
        const [account, change] = [pick(owner.accounts), pick(['take', 'bar'] as const)];
        const right = accountRight(firm.practice, owner.uid, account);
        const ms = pick([0, 50, 2000, 20_000]);
        tell(`${account}: ${change} for ${ms}`);
        const does = (what: typeof change | 'give') => {
          right[what]();
          isUnheard ||= firm.practice.faults.list().some(({ kind }) => kind === 'silent');
        };
        does(change);
        time.after(ms, () => {
          does('give');
          tell(`${account}: given back`);
        });
        return;
      }
      const ofCall = (): Fault => {
        const kind = pick(['lose', 'late', 'twice', 'refuse', 'drop'] as const);
        return {
          kind,
          funcid: pick(funcids),
          ms: pick([500, 5000, 15_000, 45_000, 90_000]),
          times: pick([1, 1, 2, 5]),
        };
      };
      const ofPush = (): Fault => {
        const kind = pick(['losePush', 'late', 'twice'] as const);
        return { kind, topic: pick(topics), ms: pick([500, 5000, 20_000]), times: pick([1, 3, 10]) };
      };
      const ofLine = (): Fault =>
        chance(10)
          ? { kind: 'move' }
          : { kind: pick(['drop', 'stall', 'silent']), ms: pick([0, 1000, 10_000, 40_000]) };
      if (chance(8)) {
        const ms = pick([3000, 30_000, 600_000]);
        tell(`the machine sleeps for ${ms}`);
        // who has just pressed something sees it begin
        return void time.after(100, () => clock.sleep(ms));
      }
      if (chance(8)) {
        const ms = pick([-600_000, -5000, 5000, 600_000]);
        tell(`the clock is set by ${ms}`);
        return clock.set(ms);
      }
      const fault = chance(60) ? ofCall() : topics.length && chance(50) ? ofPush() : ofLine();
      firm.practice.faults.add(fault);
      tell(`harm ${JSON.stringify(fault)}`);
    },
    isSudden(user = 'the user') {
      const isSudden = chance(50);
      tell(`${user} ${isSudden ? 'loses his page' : 'leaves'}, and comes back`);
      return isSudden;
    },
    async recover(ms) {
      tell('all goes well again');
      firm.practice.faults.clear();
      await pass(isUnheard ? Math.max(ms, LOOK_ANEW + MINUTE) : ms);
    },
    stop: () => firm.stop(),
  };
}

const held = new Set<Promise<unknown>>();
/** What pages import when they need it. */
const isImporting = () =>
  (globalThis as { __vitest_worker__?: { resolvingModules: Set<unknown> } }).__vitest_worker__!.resolvingModules.size >
  0;

/** All that is under way is done, on the disk too. */
async function settle(): Promise<void> {
  do {
    await setImmediate();
    await Promise.allSettled(held);
    if (isImporting()) await vi.dynamicImportSettled();
  } while (process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq')));
}

const [first = 1, last] = (process.env['SEEDS'] ?? '').split('-').filter(Boolean).map(Number);
const quiet = () => {};
if (process.env['BREAK']) lieAboutOrders(process.env['BREAK']);

/**
 * One day for each seed. `live` gives what is wrong at its end, each fault in a sentence. More of them, and the story of those
 * that go wrong: `SEEDS=1-500 npx vitest run --project=unit plugins/PBTrade/simulation/node/NAME`. Without that it is the first
 * `days`, each of which may take `patience` ms.
 */
export function simulate(
  name: string,
  live: (world: World) => Promise<readonly string[]>,
  {
    days = 3,
    patience = 60_000,
    ...parts
  }: Parameters<typeof openWorld>[2] & { days?: number; patience?: number } = {},
): void {
  const seeds = Array.from({ length: (last ?? days) - first + 1 }, (_, at) => first + at);
  const run = async (seed: number) => {
    const story: string[] = [];
    const say = process.env['LOG']
      ? (...parts: unknown[]) => void story.push(`  ${parts.map(String).join(' ')}`)
      : quiet;
    installProcessLog({ error: say, warn: say, silent: quiet, info: say, log: say, debug: quiet });
    const world = await openWorld(seed, story, parts);
    const faults = await live(world)
      .catch((error: unknown) => [errorText(error)])
      .finally(() => world.stop());
    if (process.env['STORY']) console.log(`seed ${seed}\n${story.join('\n')}`);
    expect(faults, `seed ${seed}\n${[...story, ...faults].join('\n')}\n`).toEqual([]);
  };
  test.each(seeds)(`${name}, seed %i`, run, patience);
}
