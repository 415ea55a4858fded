import { bsFlagConst, CLOSE_POSITION_AMOUNTTYPE, PBDicts as F, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { CreditAccount, creditCache } from './credit.testing';
import { closingOf, closingRow } from './make-up';
import { testRules } from './rules.testing';

const { expireTotalAmount, contractExpiredAmount, specialGapsAmount } = CLOSE_POSITION_AMOUNTTYPE;

test('a short position is closed once: what is being bought for it is not ordered again', () => {
  const of = { projectid: 1, market: '1', stkcode: '600000' };
  const position = {
    ...of,
    [F.FN_EX_SHORT_HOLD_QTY]: 1500,
    [F.FN_EX_CONTRACT_EXPIRE_QTY]: 300,
    [F.FN_SHORT_AMOUNT]: 600,
  };
  const quantities = (instrs: TradeRow[]) => {
    const { cache } = testRules({
      ...{ securities: [securityOf({})], accounts: [new CreditAccount({ projectid: 1 })] },
      cache: creditCache({ instrs }),
    });
    const row = closingRow(cache, position);
    return [expireTotalAmount, contractExpiredAmount, specialGapsAmount].map((type) => closingOf(row, type)['qty']);
  };
  const special = { ...of, bsflag: bsFlagConst.ZXMQHQ, instrqty: 600, matchqty: 0, instrstkstatus: '1' };
  expect([quantities([]), quantities([special])]).toEqual([
    [900, 300, 600],
    [300, 300, 0],
  ]);
});
