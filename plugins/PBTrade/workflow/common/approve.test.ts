import { ApproveResult, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { type ApproveHost, approveInstructions, executeInstr } from './approve';

test('what others carry out while the user reads or signs is not ordered again', async () => {
  const records = new Map<unknown, TradeRow>();
  const open = (kid: string): TradeRow => ({ kid, waits: true, instrqty: 500, FN_EX_INSTRSTATUS: '03' });
  const take = (kid: unknown) => records.set(kid, { ...records.get(kid), waits: false });
  const approveOrder = vi.fn<ApproveHost['rules']['approveOrder']>(async ({ datas = [] }) =>
    datas.map((row) => ({ row, state: 'done', reason: '' })),
  );
  const host: ApproveHost = {
    rules: {
      approveOrder,
      calcApproveData: ({ datas = [] }) => ({ filterData: datas.filter((row) => row['waits']) }) as never,
    },
    record: (kid) => records.get(kid),
    isUnsettled: () => false,
    checkNextPersons: async () => true,
    ask: async () => ({ opType: ApproveResult.PASS, remark: '' }),
    checks: [
      {
        needed: (rows) => rows,
        async run(rows) {
          take('taken');
          return new Map(rows.map(({ kid }) => [kid, { order_id: `for ${String(kid)}` }]));
        },
      },
    ],
    filterLockedInstrs: (rows) => rows,
    sending: () => {},
  };
  const anew = () => ['taken', 'free'].map((kid) => records.set(kid, open(kid)).get(kid)!);
  const ordered = () =>
    approveOrder.mock.lastCall?.[0].datas?.map(({ kid, instrqty, order_id }) => [kid, instrqty, order_id]);

  const all = await approveInstructions(host, anew(), ApproveResult.PASS);
  expect(all?.outcomes.map(({ row, state }) => [row['kid'], state])).toEqual([
    ['free', 'done'],
    ['taken', 'kept'],
  ]);
  expect(ordered()).toEqual([['free', 500, 'for free']]);

  const [taken, free] = anew();
  approveOrder.mockClear();
  const part = { opType: ApproveResult.PART_EXEC, instrprice: 9.5, instrqty: 100 } as const;
  expect(await executeInstr(host, taken!, part)).toMatchObject([{ state: 'kept' }]);
  expect(approveOrder).not.toHaveBeenCalled();
  const noMore = () => '执行数量超过指令未执行数量50';
  expect(await executeInstr(host, free!, part, noMore)).toMatchObject([{ state: 'kept', reason: noMore() }]);
  expect(approveOrder).not.toHaveBeenCalled();
  expect(await executeInstr(host, free!, part)).toMatchObject([{ state: 'done' }]);
  expect(approveOrder.mock.lastCall?.[0].datas).toMatchObject([{ instrprice: 9.5 }]);
  expect(ordered()).toEqual([['free', 100, 'for free']]);
});
