/*
 * Checks with what quantity and fields unfinished instructions and short positions are ordered
 * anew. Rows from makeUpRow are read directly or sent on through tabRequests, which shows what
 * really goes out; there ordersOf is a stub, so a case decides which matches the orders tell of.
 * Short positions go through closingRow and then closingOf, with the instructions under way placed
 * in the credit cache. Each case builds its own data, so they can run in any order.
 */
import { bsFlagConst, CLOSE_POSITION_AMOUNTTYPE, PBDicts as F, OriParamValue, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { CreditAccount, creditCache } from './credit.testing';
import { returnKey, returnsOrdered } from './credit-calc';
import { closingOf, closingRow, makeUpRow, mayStillMatch, onItsSide } from './make-up';
import { tabRequests } from './order-request';
import { testRules } from './rules.testing';

const { expireTotalAmount, contractExpiredAmount, specialGapsAmount } = CLOSE_POSITION_AMOUNTTYPE;

test('a short position is closed once: what is being bought for it is not ordered again', () => {
  const of = { projectid: 1, market: '1', stkcode: '600000' };
  // The position gives no total of what is due: closingRow derives it from its two parts, 300 +
  // 600 = 900.
  const position = {
    ...of,
    [F.FN_EX_SHORT_HOLD_QTY]: 1500,
    [F.FN_EX_CONTRACT_EXPIRE_QTY]: 300,
    [F.FN_SHORT_AMOUNT]: 600,
  };
  // Each list of instructions needs a cache of its own, because closingRow takes off what those
  // instructions are buying already. closingOf then picks one kind of debt from the same row.
  const quantities = (instrs: TradeRow[]) => {
    const { cache } = testRules({
      ...{ securities: [securityOf({})], accounts: [new CreditAccount({ projectid: 1 })] },
      cache: creditCache({ instrs }),
    });
    const row = closingRow(cache, position);
    return [expireTotalAmount, contractExpiredAmount, specialGapsAmount].map((type) => closingOf(row, type)['qty']);
  };
  const special = { ...of, bsflag: bsFlagConst.ZXMQHQ, instrqty: 600, matchqty: 0, instrstkstatus: '1' };
  // A purchase by ZXMQHQ counts against FN_SHORT_AMOUNT alone. Its 600 brings the gap from 600 to
  // 0, the contracts stay at 300, and the total falls from 900 to 300.
  expect([quantities([]), quantities([special])]).toEqual([
    [900, 300, 600],
    [300, 300, 0],
  ]);
});

test('what others buy to give it back while somebody reads is seen, whatever has become of it', () => {
  const of = { projectid: 1, market: '1', stkcode: '600000', instrqty: 300 };
  // Only placedInstrs is stubbed, hence the cast. The result is a map by account, market and code,
  // so a security that nobody is buying back has no entry rather than 0.
  const ordered = (...instrs: TradeRow[]) =>
    returnsOrdered({ placedInstrs: () => instrs } as never).get(returnKey(1, '1', '600000'));
  const open = { ...of, bsflag: bsFlagConst.MQHQ, matchqty: 100 };
  const cancelled = { ...open, FN_EX_INSTRSTATUS: '3' };
  const sale = { ...open, bsflag: bsFlagConst.ZQMC };
  // An open instruction counts with all of its 300, matched or not. The cancelled one counts only
  // with the 100 that were matched, so together they make 400.
  expect([ordered(open), ordered(cancelled, open), ordered(sale)]).toEqual([300, 400, undefined]);
});

test('nothing is made up while the exchange may still match what is being taken back', () => {
  const orders = (...all: string[]) => mayStillMatch(all.map((orderstatus) => ({ orderstatus })));
  // One open order is enough: '4' makes the first list true although '5' beside it is finished.
  // Without orders nothing can be matched any more, so the empty list is false.
  expect([orders('5', '4'), orders('3'), orders('6', '5', '9', '8'), orders()]).toEqual([true, true, false, false]);
  // the cancellation itself is no order
  expect(mayStillMatch([{ orderstatus: '6' }, { orderstatus: '2', cacelflag: 'T' }])).toBe(false);
});

test('what only the orders tell of as matched is not ordered once more', () => {
  const { cache } = testRules({ securities: [securityOf({})] });
  const orders = [{ matchqty: 200 }, { matchqty: 100 }, { matchqty: 300, cacelflag: 'T' }];
  // The flagged row is left out, so the orders tell of 200 + 100 = 300. The larger of that and the
  // instruction's own record is taken off, never their sum: 1000 - 300 = 700 and 1000 - 500 = 500.
  // Adding the two would count matches twice.
  const lacking = (matchqty: number) =>
    makeUpRow({ ...cache, ordersOf: () => orders }, { market: '1', stkcode: '600000', instrqty: 1000, matchqty })[
      'qty'
    ];
  expect([lacking(0), lacking(500)]).toEqual([700, 500]);
});

test('what is made up of a return gives back the contracts that were named, unless its user orders something else', () => {
  const accounts = [new CreditAccount({ projectid: 1 })];
  const { cache } = testRules({ securities: [securityOf({})], accounts, cache: creditCache({}) });
  const instr = { projectid: 1, market: '1', stkcode: '600000', bsflag: bsFlagConst.ZXMQHQ, instrqty: 300 };
  const returned = { ...instr, compact_id_str: '7,8' };
  const row = makeUpRow({ ...cache, ordersOf: () => [] }, returned);
  // onItsSide has to run before tabRequests, since it decides whether the contracts and the kind
  // of cash still apply to the side that was chosen.
  const sent = (one: TradeRow) => tabRequests([onItsSide(one)])[0]!.datas![0]!;
  expect(sent(row)).toMatchObject({ compact_id_str: '7,8', cashgroup_prop: '2' });
  // The row's own side stands first in bsflagOptions. ZQMR differs from it, so the contract ids
  // are emptied and the cash goes back to the normal kind.
  const other = sent({ ...row, bsflag: bsFlagConst.ZQMR });
  expect([other['compact_id_str'], other['cashgroup_prop']]).toEqual([undefined, '1']);
});

test('what is made up keeps the signature for a watched security, and all that the compliance service has said of it', () => {
  const { cache } = testRules({ securities: [securityOf({})] });
  const { getVal, Module, setVal } = OriParamValue;
  const panel = { zdzqSignId: 'signed', pellmar: { status: '1', serialNum: 'S1' } };
  const instr = { market: '1', stkcode: '600000', bsflag: bsFlagConst.ZQMR, instrqty: 300 };
  // The panel is stored as the instruction keeps it, inside its parameter string. makeUpRow has to
  // unpack it there and carry the signature and the earlier answer over to the new row.
  const told = { ...instr, [F.FN_ORI_PARAM_VALUE_INSTR_STK]: setVal('{}', Module.TradePanel, panel) };
  const row = makeUpRow({ ...cache, ordersOf: () => [] }, told);
  const sent = (checked: TradeRow) =>
    getVal(
      tabRequests([{ ...row, ...checked }], { hasCompliance: true })[0]!.datas![0]!['ori_paramvalue'],
      Module.TradePanel,
    );
  const both = { ...panel, pellmar: { status: '1,2', serialNum: 'S1,S2' } };
  // A new answer is appended to the earlier one, status and serial number alike, so that '1' and
  // '2' become '1,2'. An empty answer adds nothing, not even a comma.
  expect(sent({ serialNum: 'S2', pellmarStatus: '2' })).toMatchObject(both);
  expect(sent({ serialNum: '', pellmarStatus: '' })).toMatchObject(panel);
});
