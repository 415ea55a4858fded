import { afterAll, beforeAll, expect, test } from 'vitest';
import { ADMIN_PAGE_LBM } from '../../base/core/common/vocabulary/admin-function-ids';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { openFirm } from './test-trader';

type User = Awaited<ReturnType<Awaited<ReturnType<typeof openFirm>>['logIn']>>;

let firm: Awaited<ReturnType<typeof openFirm>>;
let operator: User;
let agent: User;

beforeAll(async () => {
  firm = await openFirm();
  [operator, agent] = [await firm.logIn('80012'), await firm.logIn('100016')];
});
afterAll(() => firm.stop());

const buy = (projectid: number) =>
  agent.order({ projectid, market: '1', stkcode: '600001', bsflag: '0B', instrqty: 100, price: 10 });

const keep = (action: string, fundacct: string, password: string) =>
  operator.ask(PB_LBM.CMBL_LOGINNOPASSWD, { action, fundacct, mm_trdpwd: firm.secret(password), orgid: '1001' });

test('an agent trades an account from the moment on at which the firm has its password', async () => {
  expect(await buy(1008)).toMatch('免密');
  expect(await keep('A', '8810080001', '111111')).toBe('柜台交易密码错误');
  expect(await buy(1008)).toMatch('免密');
  expect(await keep('A', '8810080001', '654321')).toEqual([]);
  expect(await buy(1008)).toBe('');
  await operator.ask(PB_LBM.CMBL_LOGINNOPASSWD, { action: 'D', fundacct: '8810080001' });
  expect(await buy(1008)).toMatch('免密');
});

test('a frozen account trades once it was freed, and nobody else may free it', async () => {
  expect(await buy(1007)).toBe('资产单元已冻结');
  expect(await agent.ask(ADMIN_PAGE_LBM.ACCOUNT_UNFREEZE, { accounts: '1007' })).toBe('您没有此功能的权限');
  expect(await operator.ask(ADMIN_PAGE_LBM.ACCOUNT_UNFREEZE, { accounts: '1007,1001' })).toMatchObject([
    { projectid: '1007', errorcode: '0' },
    { projectid: '1001', errmsg: '资产单元未冻结' },
  ]);
  expect(await buy(1007)).toBe('');
});
