/*
 * Runs approveInstructions, executeInstr and executionDoubt against a host of plain functions and
 * checks two things: which rows reach approveOrder, and what the user is told of the rest. The
 * records map plays the part of the firm's pushes. Tests change it, or a row in it, from within
 * ask or a check, so that the change falls between what was shown and what is sent. The map and
 * the host's underWay and found live on from test to test, while the mock's calls are cleared
 * before each.
 */
import { ApproveResult, PBDicts as F, PriceMode, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import { type ApproveHost, approveInstructions, executeInstr, executionDoubt } from './approve';

const records = new Map<unknown, TradeRow>();
/**
 * Echoes the rows in their order as done. An empty list gives no outcomes, which matters because
 * approveInstructions calls this even when no row is left to send.
 */
const approveOrder = vi.fn<ApproveHost['rules']['approveOrder']>(async ({ datas = [] }) =>
  datas.map((row) => ({ row, state: 'done', reason: '' })),
);
/**
 * 500 are wanted and none ordered yet. `waits` belongs to these tests alone: calcApproveData below
 * goes by it and by nothing else.
 */
const open = (kid: string): TradeRow => ({
  ...{ kid, waits: true, instrqty: 500, orderqty: 0, instrprice: 10, [F.FN_PRICEMODE]: PriceMode.LIMIT_PRICE },
  ...{ FN_EX_INSTRSTATUS: '03', FN_EX_CURRENT_INSTROPERTYPE: '1', [F.FN_TRANSFER_LOCATION]: 1 },
});
const host: ApproveHost = {
  rules: {
    approveOrder,
    // The copies are needed: approveInstructions keeps them as what was shown. If the records
    // themselves came back, a change made in place would alter both sides of the comparison and go
    // unnoticed.
    calcApproveData: ({ datas = [] }) =>
      ({ filterData: datas.filter((row) => row['waits']).map((row) => ({ ...row })) }) as never,
  },
  underWay: new Map(),
  found: new Set(),
  record: (kid) => records.get(kid),
  isUnsettled: () => false,
  checkNextPersons: async () => true,
  ask: async () => ({ opType: ApproveResult.PASS, remark: '' }),
  checks: [],
  filterLockedInstrs: (rows) => rows,
  sending: () => {},
};
// mockClear returns the mock, which is a function, and vitest would run a function returned by
// this hook as a cleanup after the test; `void` prevents that.
beforeEach(() => void approveOrder.mockClear());

test('what others carry out while the user reads or signs is not ordered again', async () => {
  const take = (kid: unknown) => records.set(kid, { ...records.get(kid), waits: false });
  const signing: ApproveHost = {
    ...host,
    checks: [
      {
        needed: (rows) => rows,
        async run(rows) {
          take('taken');
          return new Map(rows.map(({ kid }) => [kid, { order_id: `for ${String(kid)}` }]));
        },
      },
    ],
  };
  const anew = () => ['taken', 'free'].map((kid) => records.set(kid, open(kid)).get(kid)!);
  const ordered = () =>
    approveOrder.mock.lastCall?.[0].datas?.map(({ kid, instrqty, order_id }) => [kid, instrqty, order_id]);

  const all = await approveInstructions(signing, anew(), ApproveResult.PASS);
  // Sent rows come before kept ones, so free is first although taken was asked about first.
  expect(all?.outcomes.map(({ row, state }) => [row['kid'], state])).toEqual([
    ['free', 'done'],
    ['taken', 'kept'],
  ]);
  expect(ordered()).toEqual([['free', 500, 'for free']]);

  const [taken, free] = anew();
  approveOrder.mockClear();
  const part = { opType: ApproveResult.PART_EXEC, instrprice: 9.5, instrqty: 100 } as const;
  // Both calls find a record that no longer waits; `again` alone decides which reason is given.
  expect(await executeInstr(signing, taken!, part)).toMatchObject([{ state: 'kept', reason: '已由他人处理' }]);
  const sentBefore = await executeInstr(signing, taken!, { ...part, again: true });
  expect(sentBefore).toMatchObject([{ state: 'kept', reason: '该指令已处理，未重复委托' }]);
  expect(approveOrder).not.toHaveBeenCalled();
  const noMore = () => '执行数量超过指令未执行数量50';
  expect(await executeInstr(signing, free!, part, noMore)).toMatchObject([{ state: 'kept', reason: noMore() }]);
  expect(approveOrder).not.toHaveBeenCalled();
  // The terms are laid over the record last: quantity 500 becomes 100 and price 10 becomes 9.5,
  // while order_id comes from the check.
  expect(await executeInstr(signing, free!, part)).toMatchObject([{ state: 'done' }]);
  expect(approveOrder.mock.lastCall?.[0].datas).toMatchObject([{ instrprice: 9.5 }]);
  expect(ordered()).toEqual([['free', 100, 'for free']]);
});

test('while the firm is slow the next answer is about the others, and nobody is asked about those under way', async () => {
  const answered: (() => void)[] = [];
  // Holds just the first order open until the test resolves it; later ones get the default answer
  // at once.
  approveOrder.mockImplementationOnce(async ({ datas = [] }) => {
    await new Promise<void>((resolve) => answered.push(resolve));
    return datas.map((row) => ({ row, state: 'done', reason: '' }));
  });
  const sent = () => approveOrder.mock.lastCall?.[0].datas?.map(({ kid }) => kid);
  const [a, b] = [open('a'), open('b')];
  const first = approveInstructions(host, [a], ApproveResult.PASS);
  await vi.waitFor(() => expect(sent()).toEqual(['a']));
  // The same answer as the one under way: the row is left out silently, without an outcome.
  expect(await approveInstructions(host, [a], ApproveResult.PASS)).toMatchObject({ outcomes: [] });
  // who wants the opposite must not believe that it was done
  expect(await approveInstructions(host, [a], ApproveResult.REJECT)).toMatchObject({ outcomes: [{ state: 'kept' }] });
  await approveInstructions(host, [a, b], ApproveResult.PASS);
  expect(sent()).toEqual(['b']);
  answered[0]!();
  expect((await first)?.outcomes).toHaveLength(1);
});

test('what the firm has cancelled meanwhile is not told as taken by a colleague', async () => {
  const row = open('a');
  records.set('a', row);
  const ask: ApproveHost['ask'] = async () => {
    // The row and its record are one object here. Its status gives whyGone a reason of its own, so
    // the fallback 已由他人处理 isn't used.
    Object.assign(row, { waits: false, [F.FN_INSTRSTKSTATUS]: '3' });
    return { opType: ApproveResult.PASS, remark: '' };
  };
  const answered = await approveInstructions({ ...host, ask }, [row], ApproveResult.PASS);
  expect(answered?.outcomes).toMatchObject([{ state: 'kept', reason: '指令已撤销' }]);
});

test('who passes several once more, as nobody has answered, isn’t told that a colleague has taken what went through meanwhile', async () => {
  const rows = ['sent', 'new'].map(open);
  for (const row of rows) records.set(row['kid'], row);
  const ask: ApproveHost['ask'] = async () => {
    for (const row of rows) row['waits'] = false;
    return { opType: ApproveResult.PASS, remark: '' };
  };
  // Asked before the question, it marks sent as doubtful. Both rows stop waiting afterwards, and
  // that mark is the sole difference between their reasons.
  const isUnsettled = ({ kid }: TradeRow) => kid === 'sent';
  const answered = await approveInstructions({ ...host, ask, isUnsettled }, rows, ApproveResult.PASS);
  expect(answered?.outcomes.map(({ reason }) => reason)).toEqual(['该指令已处理，未重复委托', '已由他人处理']);
});

test.each([
  ['is wanted back', { FN_EX_CURRENT_INSTROPERTYPE: '3' }],
  ['has another price', { instrprice: 11 }],
  ['has another quantity', { instrqty: 600 }],
  ['waits for him at another step of its way', { [F.FN_TRANSFER_LOCATION]: 2 }],
  ['takes any price', { [F.FN_PRICEMODE]: PriceMode.MARKET_PRICE }],
  ['has more left, as a part was taken back', { orderqty: 100 }],
])('an answer is to what was shown: nothing is sent for an instruction that %s by then', async (_, change) => {
  // 400 of 500 are ordered, so in the last case a fall to 100 raises what is left from 100 to 400.
  const asked = () => ({ ...open('a'), orderqty: 400 });
  const row: TradeRow = asked();
  records.set('a', row);
  const changes = () => Object.assign(row, change);
  const kept = [{ state: 'kept', reason: '指令已变更，请核对后再处理' }];
  for (const opType of [ApproveResult.PASS, ApproveResult.REJECT] as const) {
    // Restored in place, because the record has to stay the same object for the next change to
    // reach it.
    Object.assign(row, asked());
    const ask: ApproveHost['ask'] = async () => {
      changes();
      return { opType, remark: '' };
    };
    expect((await approveInstructions({ ...host, ask }, [row], opType))?.outcomes).toMatchObject(kept);
  }
  Object.assign(row, asked());
  const reading = {
    needed: (rows: readonly TradeRow[]) => rows,
    async run() {
      changes();
      return new Map([['a', {}]]);
    },
  };
  expect(await executeInstr({ ...host, checks: [reading] }, row, { opType: ApproveResult.PASS })).toMatchObject(kept);
  // approveInstructions still calls approveOrder with an empty list, so the rows are counted here
  // and not the calls.
  expect(approveOrder.mock.calls.flatMap(([{ datas = [] }]) => datas)).toEqual([]);
});

test('a part that comes while its dealer reads that it might isn’t ordered once more; one that was thrown out is', async () => {
  const shown = open('a');
  const again = () => executeInstr(host, shown, { opType: ApproveResult.PART_EXEC, instrqty: 100, again: true });
  // The ordered quantity has risen from the 0 that was shown to 100, so the part has arrived:
  // executeInstr puts the key in found, which executionDoubt then reads.
  records.set('a', { ...shown, orderqty: 100, order_counts: 1 });
  expect(await again()).toMatchObject([{ state: 'kept', reason: '该指令已处理，未重复委托' }]);
  expect(approveOrder).not.toHaveBeenCalled();
  // who wants another part all the same is asked about it
  expect(executionDoubt(host, shown)).toContain('上一次执行已生效');
  // order_counts has risen but the ordered quantity is still 0, so the part goes out, and the key
  // is taken out of found just before.
  records.set('a', { ...shown, order_counts: 1 });
  expect(await again()).toMatchObject([{ state: 'done' }]);
  expect(executionDoubt(host, shown)).toBe('');
});

test('an algorithm is told nothing that its approver has not seen', async () => {
  const row: TradeRow = { ...open('a'), FN_EX_CURRENT_INSTROPERTYPE: '7', [F.FN_ORI_PARAM_VALUE_INSTR_STK]: 'by noon' };
  records.set('a', row);
  const ask: ApproveHost['ask'] = async () => {
    Object.assign(row, { [F.FN_ORI_PARAM_VALUE_INSTR_STK]: 'at once' });
    return { opType: ApproveResult.PASS, remark: '' };
  };
  const answered = await approveInstructions({ ...host, ask }, [row], ApproveResult.PASS);
  expect([answered?.outcomes, approveOrder.mock.lastCall?.[0].datas]).toMatchObject([[{ state: 'kept' }], []]);
});

test('a hedge of which one leg has changed is left as a whole', async () => {
  const legs = ['futures', 'shares'].map(
    (kid): TradeRow => ({
      ...open(kid),
      ...{ [F.FN_ISHEDGESTATEGY]: '1', [F.FN_HEDGEUUID]: 'h' },
    }),
  );
  const rows = [...legs, open('a')];
  for (const row of rows) records.set(row['kid'], row);
  const ask: ApproveHost['ask'] = async () => {
    // 500 becomes 900 for shares. Its hedge key is then marked broken, which keeps futures back as
    // well, while a is no hedge and goes out.
    Object.assign(legs[1]!, { instrqty: 900 });
    return { opType: ApproveResult.PASS, remark: '' };
  };
  const answered = await approveInstructions({ ...host, ask }, rows, ApproveResult.PASS);
  expect(answered?.outcomes.map(({ row, state }) => [row['kid'], state])).toEqual([
    ['a', 'done'],
    ['futures', 'kept'],
    ['shares', 'kept'],
  ]);
});

test('only what the user was told of goes out again, not what a service has sent while he was reading', async () => {
  const rows = ['lost', 'sent'].map((kid) => records.set(kid, open(kid)).get(kid)!);
  // Both rows are ordered, but `again` holds just the key that was unsettled before the question.
  await approveInstructions({ ...host, isUnsettled: ({ kid }) => kid === 'lost' }, rows, ApproveResult.PASS);
  expect([...approveOrder.mock.lastCall![0].again!]).toEqual(['lost']);
});
