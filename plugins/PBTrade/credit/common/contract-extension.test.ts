/*
 * Runs `ContractExtension` against a host whose connector is a function of the test, while the
 * record of sent applications is the real `SentAnswers`. The tests follow an extension from asking
 * for the allowance, through one application for each contract, to the summary and the doubt that
 * an unanswered application leaves. What was sent is checked through `asked`, in the order of the
 * calls.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { SentAnswers } from '../../rules/common/sent-answers';
import { ContractExtension, doubtOfExtensions, extensionFault, summaryOf } from './contract-extension';

/**
 * `more` comes last and so overrides the defaults, which alone describe unsettled contracts of one
 * account.
 */
const contract = (contract_sno: string, more: TradeRow = {}) => ({
  ...{ kid: contract_sno, contract_sno, projectid: 1, contract_status: '0', ...more },
});

/** An extension of three contracts, and what was asked for. */
function extending(
  answerTo: (params: TradeRow) => unknown,
  account: TradeRow | undefined = { custid: '20', exfundacct: '88' },
) {
  // Undefined as `account` would bring the default back, so the test without an account builds its
  // own extension.
  const asked: TradeRow[] = [];
  const host = {
    async callConnector({ params }: { params: TradeRow }) {
      asked.push(params);
      return answerTo(params);
    },
    sent: new SentAnswers(),
  };
  return {
    ...{ asked, host },
    extension: new ContractExtension(
      host,
      account,
      ['1', '2', '3'].map((sno) => contract(sno)),
    ),
  };
}

// The first row has its numbers as text, which must count like numbers. The second shows that a
// refusal outweighs the 6 months it carries.
test.each([
  ['a longest term', { data: [{ error_no: '0', zqqx: '6' }] }, [6, 6, true], /^$/],
  ['a refusal', { data: [{ error_no: 1, zqqx: 6 }] }, [0, 0, false], /暂时不满足/],
  ['no answer', { errcode: -109999, errmsg: '超时' }, [0, 0, false], /暂时不满足/],
])('%s decides whether contracts can be extended', async (_name, answer, shown, message) => {
  const { asked, extension } = extending(() => answer);
  await extension.load();
  const { terms, extendMonth, canApply } = extension;
  expect([terms.length, extendMonth, canApply]).toEqual(shown);
  expect(extension.message).toMatch(message);
  expect(asked).toEqual([{ khh: '20', zjzh: '88' }]);
});

test('an account that isn’t there is asked about by nobody', async () => {
  const { asked, host } = extending(() => undefined);
  const extension = new ContractExtension({ ...host, callConnector: async () => asked.push({}) }, undefined, []);
  await extension.load();
  expect([extension.message, extension.canApply, asked]).toEqual(['请选择账户', false, []]);
});

test('each contract is applied for once, and what nobody answered is no failure', async () => {
  const answers: Readonly<Record<string, unknown>> = {
    1: { data: [{ error_no: 0 }] },
    2: { data: [{ error_no: 7, error_info: '合约已展期' }] },
    3: { errcode: -109999, errmsg: '超时' },
  };
  // The question that `load` asks has no `hybh`, so it gets the default answer with 6 months.
  // `choose(3)` then replaces these, and `slice(1)` leaves that question out.
  const { asked, extension } = extending(({ hybh }) => answers[String(hybh)] ?? { data: [{ error_no: 0, zqqx: 6 }] });
  await extension.load();
  extension.choose(3);
  const outcomes = await extension.apply();
  expect(asked.slice(1).map(({ hybh, zqqx }) => [hybh, zqqx])).toEqual(['1', '2', '3'].map((sno) => [sno, 3]));
  expect(outcomes.map(({ type }) => type)).toEqual(['success', 'fail', 'unknown']);
  const texts = [outcomes, outcomes.slice(0, 1), outcomes.slice(1, 2), outcomes.slice(0, 2)].map(summaryOf);
  expect(texts.map(({ text }) => text.replace('两融合约展期申请已提交 ', ''))).toEqual([
    '1 条成功，1 条失败，1 条结果未知。',
    '1 条成功',
    '1 条失败',
    '1 条成功，1 条失败。',
  ]);
});

test('a contract whose application nobody has answered is extended again only when its user says so, and not when it turns out to be taken', async () => {
  let answer = (_: unknown) => {};
  const { asked, host, extension } = extending(({ hybh }) =>
    hybh === '1' ? new Promise((resolve) => (answer = resolve)) : { data: [{ error_no: 0 }] },
  );
  // Not awaited, since contract 1 stays open until `answer` is called. `load` was never run, so
  // `asked` holds applications alone.
  const applying = extension.apply();
  const doubt = () => doubtOfExtensions(host.sent, extension.contracts);
  await vi.waitFor(() => expect(doubt().text).toMatch(/^1条合约/));
  // Taken while contract 1 is still in doubt, so that it can tell afterwards what has come in
  // since.
  const { cameSince } = doubt();
  answer({ data: [{ error_no: 0 }] });
  await applying;
  // A new extension on the same host shares its `sent`. Contract 1 has been taken by now, so it
  // fails without a fourth call.
  const again = new ContractExtension(host, {}, extension.contracts.slice(0, 1));
  expect([await again.apply(cameSince), asked.length]).toMatchObject([[{ type: 'fail' }], 3]);
  expect(doubt().text).toMatch(/^1条合约此前的展期申请已受理，/);
});

// The cases follow the order of the checks: nothing chosen, mixed accounts, a settled contract,
// and a fitting one.
test.each([
  [[], '请勾选需要展期的合约'],
  [[contract('1'), contract('2', { projectid: 2 })], '请勾选同一账户的合约'],
  [[contract('1', { contract_status: '4' })], '已了结的合约不能展期'],
  [[contract('1')], ''],
])('contracts that don’t fit together aren’t extended: %#', (contracts, fault) => {
  expect(extensionFault(contracts)).toBe(fault);
});
