/*
 * Runs WorkflowStore against FirmWorkflows, a practice firm held in memory, and WorkflowView by
 * itself. Stores come from `open`, which wires them to state that `beforeEach` renews: the firm,
 * the saved choices, the line that can be down and the questions not yet answered. A test then
 * alters the firm or the choices, fires the matching emitter or leaves it silent, and reads what
 * the store says. Calls to the firm stay pending until the test resolves them, so a change can be
 * slipped in between question and answer.
 */
import { reaction } from 'mobx';
import { beforeEach, expect, test, vi } from 'vitest';
import { seedProjects } from '../../../practice/common/seed-projects';
import { type FirmWorkflow, FirmWorkflows } from '../../../practice/common/workflows';
import type { CallLbm } from '../../backend/common/base-info/host';
import { ManualClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import type { TradeRow } from '../../core/common/trade/row';
import { type WorkflowScope, WorkflowStore } from './workflow-store';
import { WorkflowView } from './workflow-view';

// A refused answer makes queryNextProcessor log an error, which happens on purpose below.
vi.mock('../../core/common/process-log', () => ({ processLog: { info() {}, warn() {}, error() {}, debug() {} } }));

// What terminals are told, over what the firm does with instructions: a difference would send them to the wrong person.

/** Traded at once; by a trader; approved first, with a way of its own for Shenzhen; by whom the firm chooses; of advisers. */
const [DIRECT, TRADED, APPROVED, CHOSEN, ADVISED] = [1001, 1009, 1021, 1033, 1045];
const [MANAGER, DEALER, APPROVER, BUSY, AWAY] = [100001, 100009, 100010, 100011, 100012];
const projects = seedProjects();
/**
 * The fund must not be 0: queryNextProcessor returns before it calls the firm when `fundid` or
 * `projectid` is falsy.
 */
const asset = (projectid: number) => ({ projectid, fundid: 1 });

let firm: FirmWorkflows;
/**
 * What the user's choices are read from and written to. Stores opened in one test share it, so two
 * of them act as two pages of one user.
 */
let saved: unknown;
let isDown: boolean;
/**
 * Calls to the firm in the order they came. Tests answer them by index, and an entry stays here
 * after it is answered.
 */
let asked: { resolve(text: string): void; params: TradeRow }[];
/**
 * The three emitters last for the whole file; only the variables above are renewed before each
 * test.
 */
const changed = new Emitter<readonly TradeRow[]>();
const lineBack = new Emitter<void>();
const rechosen = new Emitter<void>();

beforeEach(() => {
  firm = new FirmWorkflows(projects);
  [saved, isDown, asked] = [null, false, []];
});

/**
 * Gives each store a cache and a user of its own, over the shared firm, choices and emitters.
 */
function open(uid = MANAGER) {
  // A function, so that a query takes the firm as it is then, not as it was when the store was
  // opened.
  const rows = () => {
    const [nodes, locations] = firm.rowsFor(projects, uid, () => false);
    return { nodes, locations };
  };
  const cache = {
    data: { workflow: rows() },
    async queryWorkflowInfo() {
      // While the line is down the old rows stay in place and the query yields false, so the store
      // can go on with what it had.
      if (!isDown) cache.data.workflow = rows();
      return !isDown;
    },
  };
  const callLBM = (_funcid: number, params: TradeRow) =>
    new Promise((resolve) => {
      // A name becomes one row with the number 7, shown later as `name(7)`. An empty text becomes
      // a refusal with errcode -1.
      const answered = (username: string) =>
        resolve(
          username ? { errcode: 0, data: [{ username, orderoperid: 7 }] } : { errcode: -1, errmsg: '', data: [] },
        );
      asked.push({ resolve: answered, params });
    });
  return new WorkflowStore({
    ...{ clock: new ManualClock(0), cache: cache as never, uid: () => uid },
    ...{ onDataChange: changed.event, onLineBack: lineBack.event },
    callLBM: callLBM as CallLbm,
    choices: {
      read: () => saved,
      write(choices) {
        // The round trip through JSON cuts the tie to the store's own object and drops properties
        // that are undefined, as text in a storage would.
        saved = JSON.parse(JSON.stringify(choices));
        // Fired after `saved` is set, since listeners read the choices again when they hear of it.
        rechosen.fire();
      },
      onChange: rechosen.event,
    },
  });
}

/**
 * Merges the given fields into the product's first workflow and then announces it. With `{}` the
 * workflow keeps its content but still counts as changed, which is enough to overtake an open
 * question.
 */
const change = (workflow: Partial<FirmWorkflow>, projectid = TRADED) => {
  firm.set({ ...firm.of(projectid)[0]!, ...workflow });
  changed.fire([{ event_name: 'fundworkflow', projectid }]);
};

test.each([
  ['who places it trades it', MANAGER, [DIRECT, '0B', '1'], undefined],
  ['to the first of the traders', MANAGER, [TRADED, '0B', '1'], DEALER],
  ['to an approver', MANAGER, [APPROVED, '0B', '1'], APPROVER],
  ['to the one for Shenzhen', MANAGER, [APPROVED, '0B', '0'], BUSY],
  ['a basket has no market of its own', MANAGER, [APPROVED, '@', '@'], APPROVER],
  ['the firm chooses', MANAGER, [CHOSEN, '0B', '1'], undefined],
  ['the user places none of them', MANAGER, [ADVISED, '0B', '1'], undefined],
  ['an approver hands on what another placed', APPROVER, [APPROVED, '0B', '1', false, MANAGER], DEALER],
  ['on the way of who placed it', BUSY, [APPROVED, '0B', '0', false, MANAGER], AWAY],
  ['a trader hands on nothing', DEALER, [TRADED, '0B', '1', false, MANAGER], undefined],
  ['and places nothing', DEALER, [TRADED, '0B', '1'], undefined],
  ['an unknown product', MANAGER, [7, '0B', '1'], undefined],
] as const)('who comes next: %s', (_case, uid, of, next) => {
  // The tuples differ in length, hence the cast. They hold product, flag, market, `isFirst` and
  // who placed it, in the order getNextId takes them.
  const id = open(uid).getNextId(...(of as unknown as [unknown]));
  expect(id).toBe(next);
  const [projectid, bsflag, market, isFirst = true, firstUser = uid] = of as unknown as [
    number,
    string,
    string,
    boolean?,
    number?,
  ];
  // Without a next user there is no step to compare with the firm.
  if (!id) return;
  // The firm gets the same step with the id the store gave: from node 0 when it is placed, from
  // node 1 when it is handed on. The match also fixes the length of `users`, so nobody else may
  // get it.
  const step = firm.next({ projectid, bsflag, market, uid: firstUser }, isFirst ? 0 : 1, id);
  expect(step).toMatchObject({ users: [{ userid: next }] });
});

test('whom the user chose gets it, for as long as the firm has him there', () => {
  const store = open();
  const told: unknown[] = [];
  store.onSelectChange(({ next }) => told.push(next));
  // Neither flags nor markets are given, so the list is not narrowed and holds the product's only
  // way.
  const [workflow] = store.getWorkflowNodeList({ getAssets: () => [asset(TRADED)] });
  store.saveConfig({ ...workflow!, next: AWAY });
  expect([store.getNextId(TRADED, '0B', '1'), store.getNextId(APPROVED, '0B', '1'), told]).toEqual([
    AWAY,
    APPROVER,
    [AWAY],
  ]);
  // A new store knows the choice only from `saved`.
  expect(open().getNextId(TRADED, '0B', '1')).toBe(AWAY);

  // another page of the same user
  open().saveConfig({ ...workflow!, next: DEALER });
  // The other store's write fires `rechosen`; the first one follows it and tells its own
  // listeners.
  expect([store.getNextId(TRADED), told]).toEqual([DEALER, [AWAY, DEALER]]);
  // The approver is not among this product's traders, so the choice is passed over and the first
  // of them, DEALER, gets it.
  store.saveConfig({ ...workflow!, next: APPROVER });
  expect(store.getNextId(TRADED)).toBe(DEALER);
});

test('who takes back what he chose before today sees at once who gets it now, as does a question that is open', async () => {
  const order = { asset: asset(TRADED), bsflag: '0B', market: '1' };
  const [workflow] = open().getWorkflowNodeList({ getAssets: () => [asset(TRADED)] });
  open().saveConfig({ ...workflow!, next: AWAY });
  // Opened after the choice was saved, so it starts with one it did not make itself.
  const store = open();
  let shown = await store.getNextProcessor(order);
  expect(shown).toBe('程万里(100012)');
  const [seen, next] = [vi.fn(), vi.fn()];
  // Runs `seen` only when the id differs from the last one, which shows that the choice can be
  // observed by what draws it.
  const drawing = reaction(() => store.getNextId(TRADED), seen);
  store.onSelectChange((chosen) => next(chosen.next));
  store.onNextChange(() => void store.getNextProcessor(order).then((text) => (shown = text)));
  store.saveConfig({ key: workflow!.key, next: undefined });
  await vi.waitFor(() => expect(shown).toBe('秦书言(100009)'));
  // The two listeners hear different things: the reaction gets who is next now, onSelectChange
  // gets the choice itself, which is undefined, and just once.
  expect([seen.mock.lastCall?.[0], next.mock.calls]).toEqual([DEALER, [[undefined]]]);
  // an administrator puts another in his place
  change({ nodes: [[MANAGER], [BUSY]] });
  await vi.waitFor(() => expect(shown).toContain(`${BUSY}`));
  drawing();
});

test('who places and approves on one way chooses for each, and a choice of before holds for both', () => {
  // The manager stands in nodes 0 and 2, so he chooses from node 1 when he places and from node 3
  // when he hands on.
  const nodes = [[MANAGER], [APPROVER, BUSY], [MANAGER], [DEALER, AWAY]];
  change({ nodes }, APPROVED);
  const store = open();
  const next = () => [store.getNextId(APPROVED, '0B', '1'), store.getNextId(APPROVED, '0B', '1', false, MANAGER)];
  const choose = (isFirst: boolean, user: number) => {
    // Sorted by `sno`, the first entry is the product's default way, the one changed above.
    const [workflow] = store.getWorkflowNodeList({ getAssets: () => [asset(APPROVED)], isFirst, showAll: true });
    store.saveConfig({ ...workflow!, next: user });
  };
  choose(true, BUSY);
  choose(false, AWAY);
  expect(next()).toEqual([BUSY, AWAY]);
  const [{ key } = { key: '' }] = store.getWorkflowNodeList({ getAssets: () => [asset(APPROVED)] });
  // One entry under the plain key replaces both choices, and no event is fired. AWAY is not in
  // node 1, so placing falls back to APPROVER; he is in node 3, so handing on goes to him.
  saved = { [key]: AWAY };
  expect(next()).toEqual([APPROVER, AWAY]);
});

test('a changed workflow counts at once, and one that does not come is said to be old', async () => {
  const store = open();
  const order = { asset: asset(TRADED), bsflag: '0B', market: '1' };
  expect(await store.getNextProcessor(order)).toBe('秦书言(100009)');
  const nodes = [[MANAGER], [AWAY]];
  change({ nodes });
  expect(await store.getNextProcessor(order)).toBe('程万里(100012)');

  isDown = true;
  change({ nodes: [[MANAGER], [DEALER]] });
  // Items are evaluated from left to right, so `isStale` and the id are read after `settled` has
  // come. The id is still the one of the last load that worked.
  expect([await store.settled(), store.isStale, store.getNextId(TRADED)]).toEqual([false, true, AWAY]);
  isDown = false;
  // No new change is announced: asking `settled` again is what loads the rows that were missed.
  expect([await store.settled(), store.isStale, store.getNextId(TRADED)]).toEqual([true, false, DEALER]);
});

test('a look now and then finds a change of which nobody has heard, and holds back no order', async () => {
  const store = open();
  isDown = true;
  lineBack.fire();
  // The failed look followed no announced change, so the rows don't count as old and orders may go
  // on.
  expect([await store.settled(), store.isStale]).toEqual([true, false]);
  isDown = false;
  // Set without firing `changed`, so only the next look can find it.
  firm.set({ ...firm.of(TRADED)[0]!, nodes: [[MANAGER], [AWAY]] });
  lineBack.fire();
  await vi.waitFor(() => expect(store.getNextId(TRADED)).toBe(AWAY));
});

test('the firm is asked once for an order, and again when an answer failed or was overtaken by a change', async () => {
  const store = open();
  const ask = (more = {}) => store.getNextProcessor({ asset: asset(CHOSEN), bsflag: '0B', market: '1', ...more });
  // Equal questions share one promise under one key, hence a single call for two askers.
  const both = [ask(), ask()];
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  expect(asked[0]!.params).toMatchObject({ projectid: CHOSEN, bsflags: '0B', markets: '1', userid: MANAGER });
  // The store drops its known answers on a change. When the first answer comes, getNextProcessor
  // sees that they were replaced and asks again, so the old name is never returned.
  change({}, CHOSEN);
  asked[0]!.resolve('旧审批员');
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  asked[1]!.resolve('新审批员');
  expect(await Promise.all(both)).toEqual(['新审批员(7)', '新审批员(7)']);
  // The third asker is served from the known answer; the count stays at 2.
  expect([await ask(), asked.length]).toEqual(['新审批员(7)', 2]);

  const failed = ask({ bsflag: '0S' });
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  // A refusal gives an empty text and its key is forgotten, so the same question below makes a
  // fourth call.
  asked[2]!.resolve('');
  expect(await failed).toBe('');
  void ask({ bsflag: '0S' });
  await vi.waitFor(() => expect(asked).toHaveLength(4));
});

test.each<[string, WorkflowScope, number, [number, number, number[]][]]>([
  [
    'all of them',
    { showAll: true },
    MANAGER,
    [
      [TRADED, 0, [DEALER, AWAY]],
      [APPROVED, 0, [APPROVER, BUSY]],
      [APPROVED, 1, [BUSY]],
    ],
  ],
  [
    'for a market',
    { getBsflags: () => '0B', getMarkets: () => '0' },
    MANAGER,
    [
      [TRADED, 0, [DEALER, AWAY]],
      [APPROVED, 1, [BUSY]],
    ],
  ],
  [
    'for several',
    { getBsflags: () => '0B', getMarkets: () => '0,1' },
    MANAGER,
    [
      [TRADED, 0, [DEALER, AWAY]],
      [APPROVED, 0, [APPROVER, BUSY]],
      [APPROVED, 1, [BUSY]],
    ],
  ],
  [
    'for the rows of an order',
    {
      ...{ getBsflags: () => '0B', getMarkets: () => '0,1' },
      // The row takes the way made for market 0, so the default way of its product drops out.
      // TRADED has one way only and stays, though no row names it.
      getRowKey: () => [{ projectid: APPROVED, market: '0', bsflag: '0B' }],
    },
    MANAGER,
    [
      [TRADED, 0, [DEALER, AWAY]],
      [APPROVED, 1, [BUSY]],
    ],
  ],
  ['of those who hand on', { isFirst: false, showAll: true }, APPROVER, [[APPROVED, 0, [DEALER, AWAY]]]],
  ['of nobody', { isFirst: false, showAll: true }, MANAGER, []],
])('the workflows to choose for: %s', (_case, scope, uid, expected) => {
  // Given out of order, since the list has to come sorted by product and `sno`. CHOSEN and DIRECT
  // offer nobody to choose from and are left out.
  const getAssets = () => [APPROVED, CHOSEN, TRADED, DIRECT].map(asset);
  const list = open(uid).getWorkflowNodeList({ getAssets, ...scope });
  expect(list.map(({ projectid, sno, worklist }) => [projectid, sno, worklist.map(({ userid }) => userid)])).toEqual(
    expected,
  );
});

test('who looked at one product still finds the others in the form that is for them', () => {
  const view = new WorkflowView();
  const [one, two, three] = [TRADED, APPROVED, CHOSEN].map((projectid) => ({ projectid }));
  view.change({ selectedAsset: [TRADED] });
  // The second form holds no ticked product, so it is shown whole and not empty.
  expect([view.shownOf([one!, two!]), view.shownOf([two!, three!])]).toEqual([[one], [two, three]]);
  // and can take all ticks away, to look at another
  view.change({ selectedAsset: [] });
  expect(view.shownOf([one!, two!])).toEqual([]);
  // Only an empty selection is reset by leaving; one with products in it would stay.
  view.leave();
  expect(view.shownOf([one!, two!])).toEqual([one, two]);
});

test('what screens ask of a way', () => {
  const store = open();
  // No product gives false, and a single one that its placer trades himself spoils the answer for
  // all.
  expect([[], [TRADED], [TRADED, APPROVED], [TRADED, DIRECT]].map((ids) => store.vaildIsTraderNode(ids))).toEqual([
    false,
    true,
    true,
    false,
  ]);
  // With `includeApprover` false a way that passes an approver first no longer counts.
  expect(store.vaildIsTraderNode([APPROVED], '0B', '1', false)).toBe(false);
  expect([DIRECT, TRADED].map((id) => store.vaildIsSingleFlow(id))).toEqual([true, false]);
  // On a direct way any node counts as the last, so the manager is found. On the other he is not
  // among the traders.
  expect([DIRECT, TRADED].map((id) => store.vaildIsFirstIALastNode(id, '03', '1', -1, MANAGER))).toEqual([true, false]);
  expect(
    [TRADED, APPROVED].map((projectid) => store.checkWorkflowExempt({ projectid, bsflag: '0B', market: '1' })),
  ).toEqual([true, false]);
  const users = store
    .getWorkflow({ projectid: TRADED })!
    .worklist.filter(({ userid }) => userid > 100008 && userid < 100013);
  expect(users.map(({ status }) => status)).toEqual(['0', '1']);
  // Meets all conditions at once; each variant below breaks one: already signed, ordered by the
  // placer himself, or a flag that needs no agreement.
  const fund = { projectid: TRADED, bsflag: '03', market: 'W', investfund_sign_status: 0 };
  expect(
    [fund, { ...fund, investfund_sign_status: 1 }, { ...fund, projectid: DIRECT }, { ...fund, bsflag: '0B' }].map(
      (instr) => store.isFundOnApproveOrExec(instr),
    ),
  ).toEqual([true, false, false, false]);
});
