/*
 * Runs divergentRows against a small fake host in which the workflow's next person is fixed as Wu,
 * while the instruction's record says Chen got it last. Each case changes the row, the user or the
 * workflow, and looks either at the rows found or at what the host was asked.
 */
import { PBDicts, type TradeRow, type Workflow } from '@ob/trade';
import { expect, test } from 'vitest';
import { type DivergenceHost, divergentRows } from './divergence';

const [CHEN, WU] = [31, 32];
const names: Readonly<Record<number, string>> = { [CHEN]: '陈默', [WU]: '吴桐' };
const instr: TradeRow = {
  ...{ projectid: 1001, market: '1', bsflag: '0B', directoperid: 12, flowtype: '2', stkid: '600000SS' },
  ...{
    transfer_location: 0,
    translocation_list: [{ location: 10_001, stkid: '600000SS', userid: CHEN, username: '陈默' }],
  },
};

/** The next one is Wu now. */
function find(over: TradeRow = {}, { uid = 12, kind = 'additional', ...workflow }: TradeRow = {}) {
  // Collects the fourth argument of getNextId, which says whether the user counts as the one who
  // places the instruction.
  const asked: unknown[] = [];
  const way = { mode: '0', isExempt: false, firstuser: '5,12', ...workflow } as unknown as Workflow;
  const host: DivergenceHost = {
    workflows: {
      getWorkflow: () => way,
      getNextId(...args) {
        asked.push(args[3]);
        return WU;
      },
      // The recorded location 10_001 has to count as this node, or the default row would find no
      // earlier person.
      getNextTransOrder: () => -1,
      getUserInfo: (id) => ({ userid: id, username: names[Number(id)] }),
    },
    uid: () => uid,
    account: () => ({ fundname: '云舟一号' }),
  };
  return { asked, rows: divergentRows(host, [{ ...instr, ...over }], kind as 'cancel') };
}

test('both persons are told when somebody else would get it now', () => {
  expect(find().rows).toMatchObject([
    {
      FN_LAST_SELECTED_PROCESSOR: '陈默(31)',
      FN_CURRENT_SELECTED_PROCESSOR: '吴桐(32)',
      [PBDicts.FN_FUNDNAME_PROJECTNAME]: '云舟一号/-',
    },
  ]);
});

// Each case alters one condition of the default, which does diverge. In the first the id is the
// text '32' against the number 32, so ids have to be compared as text.
test.each<[string, TradeRow, TradeRow?]>([
  ['its person is the same', { translocation_list: [{ location: -1, stkid: '600000SS', userid: String(WU) }] }],
  ['only another security of it was handed on', { stkid: '600001SS' }],
  ['it goes to nobody', { flowtype: '0' }],
  ['the firm chooses', {}, { mode: '1' }],
  ['a cancel needs no consent', {}, { isExempt: true, kind: 'cancel' }],
  ['it is at the end, with somebody who did not place it', { transfer_location: 10_001 }, { uid: 9 }],
])('nothing is asked when %s', (_what, over, more) => {
  expect(find(over, more).rows).toEqual([]);
});

// The list is split before the search: a plain text search would find 12 inside '5,112'. An
// approval gives false even for a listed user.
test('user 12 did not place what 112 has placed', () => {
  expect(find({}, { firstuser: '5,112' }).asked).toEqual([false]);
  expect(find().asked).toEqual([true]);
  expect(find({}, { kind: 'approval' }).asked).toEqual([false]);
});
