/*
 * Checks the list of contract extensions against a practice firm, from the query down to the
 * connector's call and back. A contract is extended on the exchange, then `contractExtensions`
 * reads it through a logged-in trader and a hand-made host. The firm is opened once before the
 * test and stopped after it.
 */
import type { KeptAccount, LbmAnswer } from '@ob/trade';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { assetRow } from '../../../../practice/common/base-info/accounts';
import { openFirm } from '../../../../practice/node/test-trader';
import { type CallConnector, callQueryConnector } from '../../common/query-connector';
import { contractExtensions, type ExtensionHost } from '../common/contract-extensions';

let firm: Awaited<ReturnType<typeof openFirm>>;
beforeAll(async () => {
  firm = await openFirm();
});
afterAll(() => firm.stop());

test('a contract that ends later is told with its new day, in the way in which its system wants to be asked', async () => {
  const { exchange } = firm.practice;
  // not every counter extends them
  const contract = [...exchange.credit.contracts.values()].find(
    (one) => !exchange.extendContract(one.projectid, String(one['contract_sno']), 2),
  )!;
  const { projectid, contract_sno } = contract;
  const trader = await firm.logIn('100001');
  // Turns the promise of the trader's line into the callback that the connector expects.
  const callConnector: CallConnector = (funcid, params, answered) =>
    void trader.line.call(funcid, params).then((answer) => answered({}, answer as LbmAnswer));
  const account = { ...assetRow(exchange.accounts.get(projectid)!.project), projectid } as unknown as KeptAccount;
  // The casts switch off type checks, so a member that the query newly needs is missed only at run
  // time.
  const host = {
    ...{ clock: firm.clock, assets: () => [account], account: () => account, mostAccounts: () => 100 },
    ...{ isTradeDay: () => true, businessDate: () => '20240105', dict: () => '', stockName: () => '' },
    askSystem: (request: Parameters<typeof callQueryConnector>[1]) => callQueryConnector(callConnector, request),
  } as unknown as ExtensionHost;
  const funds = { accountMode: 0, projectids: [projectid], custids: [] };
  const pages = contractExtensions(host).everyRow!({ funds, intraday: true });
  const rows = [];
  for await (const page of pages) rows.push(...page);
  // Exactly one row is expected, though it may have more fields.
  expect(rows).toMatchObject([{ compact_id: contract_sno, postpone_date: contract['end_date'], req_status: '1' }]);
});
