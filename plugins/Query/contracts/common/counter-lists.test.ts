/*
 * Checks two lists that ask counters, the pledge library and the special flows, from form values
 * to rows and note. hostWith supplies a host with two accounts, where ask refuses and askTables
 * gives nothing unless a test replaces them. answerTo opens a list's source with a minimal target,
 * sends it the values for both accounts and collects what the target is told.
 */
import type { KeptAccount, SourceTarget, Told, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { pledgeLibrary } from './pledge-library';
import type { SpecialFlowHost } from './special-flows';
import { specialFlows } from './special-flows';

const account = (projectid: number): KeptAccount => ({
  ...{ projectid, fundid: 1, fundname: '稳健', projectname: String(projectid), busiflag: '3', pathtype: 'm' },
  ...{ fundacct: `88${projectid}`, exfundacct: `88${projectid}`, isCreditAsset: () => true },
});

function hostWith(more: Partial<SpecialFlowHost>): SpecialFlowHost {
  const assets = [account(1), account(2)];
  return {
    ...{ clock: { now: () => 0 }, assets: () => assets, accounts: () => assets, mostAccounts: () => 100 },
    ...{ isTradeDay: () => true, businessDate: () => '20260106', dict: (_: unknown, code: unknown) => String(code) },
    account: (projectid) => assets.find((one) => one.projectid === projectid),
    ask: async () => ({ errcode: -1, errmsg: '', data: [], more: [] }),
    askTables: async () => [],
    ...more,
  };
}

/** What a list shows and says once its form was sent for all accounts. */
async function answerTo(list: ReturnType<typeof pledgeLibrary>, values: object = {}) {
  // The target's callbacks write into this one object, so after the wait it holds the last rows
  // and the last note.
  const told = { rows: [] as readonly TradeRow[], note: '' };
  const rows = { replaceAll: (found: readonly TradeRow[]) => Object.assign(told, { rows: found }) };
  const target = { rows, accepts: () => true, tell: (note: string) => Object.assign(told, { note }) };
  const funds = { accountMode: 0, projectids: [1, 2], custids: [] };
  const asked = { condition: { text: '', params: [] }, sort: [], values: { funds, ...values } };
  list.source.open(target as unknown as SourceTarget).ask!(asked);
  // ask is not awaited, so the promises behind it get 5 milliseconds to settle.
  await new Promise((resolve) => setTimeout(resolve, 5));
  return told;
}

test('what standard bonds are good for is asked once an exchange, and stands with the group alone', async () => {
  const questions: string[] = [];
  const bond = (exchange_type: string, stock_code: string): TradeRow => ({
    ...{ exchange_type, stock_code, store_amount: 1000, pre_in_amount: 200, pre_out_amount: '300' },
    pre_impawn_amount: 450,
  });
  const ask = async (_funcid: number, params: object = {}): Promise<Told> => {
    const { businessid, projectid, gw_param_list } = params as { gw_param_list: TradeRow[] } & TradeRow;
    // The question for the pledged bonds names no exchange, which gives '' here; trim then takes
    // off the blank left at the end.
    const exchange = String(gw_param_list.find(({ paramname }) => paramname === 'exchange_type')?.['paramvalue'] ?? '');
    questions.push(`${businessid} ${projectid} ${exchange}`.trim());
    const answers: Readonly<Record<string, TradeRow[]>> = {
      333115: projectid === 1 ? [bond('1', '019508'), bond('2', '101508'), bond('1', '019515')] : [],
      333000: [{ enable_amount: exchange === '1' ? '12' : '0' }],
      333641: [{ sh_use_ratio: '0.25', sz_use_ratio: '0' }],
    };
    return { errcode: 0, errmsg: '', data: answers[String(businessid)]!, more: [] };
  };
  const list = pledgeLibrary(hostWith({ ask }));
  const { rows, note } = await answerTo(list);
  expect([rows.length, note]).toEqual([3, '']);
  // Six questions: the bonds once for each account, then two figures for each of the two exchanges
  // of account 1. Its two bonds at exchange '1' cause no second question, and account 2 has no
  // bonds and so needs no figures. Sorting leaves the order of concurrent calls out of the
  // comparison.
  expect(questions.sort()).toEqual(['333000 1 1', '333000 1 2', '333115 1', '333115 2', '333641 1 1', '333641 1 2']);
  const group = (exchange: string, sums: object) =>
    list.groupValues!(
      rows.filter((row) => row['exchange_type'] === exchange),
      sums as Record<string, number>,
    );
  // Each bond has 1000 + 200 - 300 = 900 in the library, so two make 1800. 12 standard bonds at
  // 100 yuan are 1200, and 900 / 1800 gives 50.00%.
  expect(group('1', { library: 1800, standard: 900 })).toMatchObject({
    ...{ impawn_amount: 1800, enable_amount: 12, FN_BOND_AMT_PLEDGE_OUT: 1200, FN_BOND_USEAGE_RATE: '25.00%' },
    ...{ pre_impawn_rate: '50.00%', stkcode: '-' },
  });
  // nothing to borrow on is another answer than none
  expect(group('2', { library: 900, standard: 450 })).toMatchObject({ enable_amount: 0, FN_BOND_USEAGE_RATE: '0.00%' });
  // The row of a single bond shows '-' here, even though it carries the figure for its group.
  expect(list.values['enable_amount']!(rows[0]!)).toBe('-');
});

test('a service that refuses in its own words is heard, and its account is named', async () => {
  const askTables = async (_: number, { fundacct, position_str }: TradeRow) => {
    const data = position_str === '0' ? [{ position_str: '1', init_date: 20260105, occur_amount: 100 }] : [];
    // The reason sits in JSON text within the response and has to be parsed out before the note
    // can quote it.
    const refused = { code: '500', response: '{"errorInfo":"账户未开通"}' };
    return [[fundacct === '881' ? refused : { code: '200', response: JSON.stringify({ data }) }]];
  };
  const list = specialFlows(hostWith({ askTables }));
  const values = { dates: { begin: '20260101', end: '20260105' } };
  const { rows, note } = await answerTo(list, values);
  // The refusal for account 1 does not take away the row of account 2.
  expect(rows).toMatchObject([{ projectid: 2, occur_amount: 100 }]);
  expect(note).toBe('稳健/1 881 查询失败：账户未开通，以下记录和合计不含该账户');
});
