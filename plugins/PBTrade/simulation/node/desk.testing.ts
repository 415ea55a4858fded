import {
  formatDate,
  inTheEnd,
  isRecord,
  type KeptDoubts,
  keptDoubts,
  type RowOutcome,
  sleep,
  storeEvent,
  type TradeRow,
} from '@ob/trade';
import { projectIds } from '../../../../practice/common/seed-projects';
import { doubtOfOrders } from '../../confirm-popups/common/send-order';
import { type DayStore, KeptOrders } from '../../data/common/kept-orders';
import { requestIdOf, TraceStage } from '../../data/common/trace-marks';
import { differences } from '../../data/node/books.testing';
import type { RowOrderHost, RowOrders } from '../../workflow/common/order-rows';
import type { World } from './world.testing';

/** What the firm calls the day. */
const dayOf = (world: World) => formatDate('yyyyMMdd', new Date(world.clock.now()));

/** What a user's pages leave for the next one, on a disk that keeps it. */
export function userStore(world: World): DayStore {
  const kept = new Map<string, string>();
  return {
    keys: () => [...kept.keys()],
    keep: (key, what) => void kept.set(key, JSON.stringify({ day: dayOf(world), ...what })),
    kept(key) {
      const what: unknown = JSON.parse(kept.get(key) ?? 'null');
      return isRecord(what) && what['day'] === dayOf(world) ? what : undefined;
    },
    remove: (key) => void kept.delete(key),
  };
}

/** What he hasn't heard the end of, in settings that outlive his pages. One that is gone writes nothing there. */
export function doubtsOf(
  { firm }: World,
  page: Pick<Desk, 'isClosed'>,
  business: string,
  settings: Map<string, unknown>,
): KeptDoubts {
  return keptDoubts(
    {
      keys: () => [...settings.keys()],
      getItem: (key) => settings.get(key),
      setItem: (key, value) => void (page.isClosed() || settings.set(key, value)),
      removeItem: (key) => void (page.isClosed() || settings.delete(key)),
    },
    () => firm.practice.day.today,
    business,
  );
}

/** He reads a question, and presses nothing else meanwhile. */
export async function think({ clock, between }: World, reader: { isAsked: boolean }, most = 20_000): Promise<void> {
  reader.isAsked = true;
  await sleep(clock, between(600, most));
  reader.isAsked = false;
}

/** He reads what became of something, and what becomes of it in the end, if he is still there. */
export function hear(
  outcomes: RowOutcome[],
  outcome: RowOutcome,
  say: (text: string) => void,
  isThere = () => true,
): void {
  const at = outcomes.push(outcome) - 1;
  say(`${outcome.state} ${outcome.reason}`);
  void inTheEnd(outcome).then((last) => {
    if (!isThere()) return;
    outcomes[at] = last;
    if (last !== outcome) say(`in the end ${last.state} ${last.reason}`);
  });
}

/**
 * What is wrong with what he has heard of something that went out `sent` times, and is there `there` times: of some of them he may have
 * heard nothing.
 */
export function faultsOfTold(
  name: string,
  { sent, there }: { readonly sent: number; readonly there: number },
  heard: readonly Pick<RowOutcome, 'state'>[],
): string[] {
  const count = (wanted: RowOutcome['state']) => heard.filter(({ state }) => state === wanted).length;
  const [done, refused] = [count('done'), count('refused')];
  return [
    ...(there < done ? [`${name} was told as done ${done} times, and is there ${there} times`] : []),
    ...(there > sent - refused
      ? [`${name} went out ${sent} times, was told as refused ${refused} times, and is there ${there} times`]
      : []),
  ];
}

/** What orders from a list's rows need of his page, beside its question. */
export function rowOrdersOf(
  { clock, tell }: World,
  { cache }: Pick<Desk, 'cache'>,
): Omit<RowOrderHost<RowOrders>, 'ask'> {
  return {
    ...{ clock, unanswered: new Set(), isSigned: async () => true, follow() {} },
    exchange: { clock, onInstrs: (listener) => cache.on(storeEvent.CalcInstrChange, listener) },
    doubtAbout: (rows, isReckoned) => doubtOfOrders(cache.untold, rows, isReckoned),
    hint: (text) => tell(`hint: ${text}`),
  };
}

/** What nobody has heard of he asks the firm about, and says so of what never arrived. */
export function callOffLost({ firm, tell }: World, { cache, kept }: Pick<Desk, 'cache' | 'kept'>): void {
  const known = new Set([...firm.practice.exchange.instrs.values()].map((instr) => requestIdOf(instr)));
  const missing = cache.untold.lost.filter(({ id }) => !known.has(id));
  if (missing.length) tell(`asked the firm: ${missing.length} never arrived`);
  kept.callOff(missing);
}

export type Desk = Awaited<ReturnType<typeof openDesk>>;

/** The trading page of a user who has just logged in, with what every page of his has. */
export async function openDesk(
  world: World,
  store: DayStore,
  account = '100001',
  post?: string,
  next: { person?: number } = {},
) {
  const window = await world.firm.open(account, post, next);
  const { cache, requests } = window;
  const tellTrouble = (text: string) => world.tell(`told: ${text}`);
  cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) => {
    for (const row of rows) requests.trace.mark(TraceStage.pushed, row);
  });
  for (const row of cache.getInstr().values()) requests.trace.mark(TraceStage.pushed, row);
  window.records?.onTold(tellTrouble);
  const kept = new KeptOrders({ clock: world.clock, cache, store, recent: requests.recent, tellTrouble });
  const keeping = kept.start();
  kept.takeOver();
  let isClosed = false;
  return {
    ...{ ...window, kept, isClosed: () => isClosed },
    /** What its user reads, as long as it is there. */
    say: (text: string) => isClosed || world.tell(`${account} reads: ${text}`),
    /** `isSudden`: the page dies, and can keep nothing any more. */
    close(isSudden = false) {
      if (!isSudden) kept.keep(true);
      isClosed = true;
      keeping.dispose();
      window.line.close();
    },
  };
}

/**
 * What a window shows of these accounts, and isn't so. All has gone well for minutes, and its user is logged in: what it has is the
 * firm's, and it says so.
 */
export function staleRecords(
  { firm }: World,
  {
    cache,
    records,
  }: Pick<Desk, 'cache'> & {
    records?: { loads: Pick<NonNullable<Desk['records']>['loads'], 'isCurrent'> } | undefined;
  },
  uid: number,
  accounts: readonly number[],
): string[] {
  const faults: string[] = [];
  if (cache.recordsState !== 'complete') faults.push(`the lists still say ${cache.recordsState}`);
  else if (!records!.loads.isCurrent) faults.push('what goes on by itself waits for ever');
  const own = new Set(projectIds(firm.practice.staff.user(uid)!.projects));
  for (const account of accounts) {
    const [isOwn, isShown] = [own.has(account), cache.asset(account) !== undefined];
    if (isOwn !== isShown) faults.push(`${account} is ${isShown ? 'shown' : 'missing'}`);
    if (!isOwn) continue;
    if (cache.lacksRecords(account)) faults.push(`the lists still say that ${account} isn't whole`);
    const different = differences(firm.practice, cache, [account]);
    if (Object.keys(different).length) faults.push(`of ${account} is old: ${JSON.stringify(different)}`);
  }
  return faults;
}
