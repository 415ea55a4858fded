import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import {
  AccountPassword,
  AtpTransDirection,
  BankTransferDirection,
  FundTransferType,
} from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { fundAccountOf } from '../../common/base-info/accounts';
import type { Account } from '../../common/exchange/account';
import { BANK_PASSWORD, type Bank, isAccountPassword } from '../../common/exchange/money-desk';
import { projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// Money between banks, counters and accounts. Passwords come as cipher texts, and only those that are asked for.

type UserCall = Call & { session: Session };
const codesOf = (table: object) => new Set<string>(Object.values(table));
const bankDirections = codesOf(BankTransferDirection);
const transferTypes = codesOf(FundTransferType);
const atpDirections = codesOf(AtpTransDirection);
const CENTS = /^(0|[1-9]\d*)(\.\d{1,2})?$/;

export const moneyHandlers: Handlers = {
  [PB_LBM.ACCOUNT_BANK_QUERY]: ofOwn(({ project }, _params, { money }) => {
    const bankRow = ({ no, name }: Bank) => ({
      ...{ bank_no: no, bank_name: name, fund_account: fundAccountOf(project), money_type: '0' },
    });
    return { sets: [money.banksOf(project).map(bankRow)] };
  }),
  [PB_LBM.ACCOUNT_QUICK_QUERY]: ofOwn((account, _params, { money }) => ({
    sets: [[{ fetch_balance: money.fetchable(account) }]],
  })),
  [PB_LBM.ACCOUNT_AMOUNT_QUERY]: ofOwn((account, params, { money, logins }) => {
    const bank = bankOf(money.banksOf(account.project), params);
    if (!bank) return refuse(-1, '银行账户不存在：bank_no');
    if (logins.decrypt(textOf(params['bank_password'])) !== BANK_PASSWORD) return refuse(60311002, '银行密码错误');
    const row = { money_type: '0', bank_balance: money.atBank(account.project, bank) };
    return { sets: [[row]], late: bank.late ?? 0 };
  }),

  [PB_LBM.FUND_TRANSFER_ACCOUNTS]: ofOwn((account, params, { money, logins }) => {
    const { transfer_direction, occur_balance, ...typed } = texts(
      params,
      ...(['transfer_direction', 'occur_balance', 'bank_password', 'fund_password'] as const),
    );
    const bank = bankOf(money.banksOf(account.project), params);
    if (!bank) return refuse(-1, '银行账户不存在：bank_no');
    if (!bankDirections.has(transfer_direction)) return refuse(-1, '转账方向不存在：transfer_direction');
    if (!isAmount(occur_balance)) return refuse(-1, '转账金额有误：occur_balance');
    const isIn = transfer_direction === BankTransferDirection.toSecurities;
    if (isIn ? typed.fund_password : typed.bank_password) return refuse(-1, '只需要一个密码');
    const password = logins.decrypt(isIn ? typed.bank_password : typed.fund_password);
    const isRight = isIn
      ? password === BANK_PASSWORD
      : money.isPassword(account.project, AccountPassword.fund, password);
    if (!isRight) return refuse(60314002, isIn ? '银行密码错误' : '资金密码错误');
    const refusal = money.transfer(account, bank, transfer_direction, Number(occur_balance));
    return { ...(refusal ?? { sets: [[{ serial_no: money.moves.length }]] }), late: bank.late ?? 0 };
  }),

  [PB_LBM.AVAIL_FUND_QUERY]: ofOwn((account, params, { money }) =>
    atpDirections.has(textOf(params['atp_trans_direction']))
      ? { sets: [[money.balances(account)]] }
      : refuse(-1, '划拨方向不存在：atp_trans_direction'),
  ),
  [PB_LBM.FUND_TRANSFER]: ofOwn((account, params, { money, logins }) => {
    const { trans_direction, atp_trans_direction, occur_balance, trade_password } = texts(
      params,
      ...(['trans_direction', 'atp_trans_direction', 'occur_balance', 'trade_password'] as const),
    );
    if (!transferTypes.has(trans_direction)) return refuse(-1, '划拨方向不存在：trans_direction');
    if (!atpDirections.has(atp_trans_direction)) return refuse(-1, '划拨方向不存在：atp_trans_direction');
    if (!isAmount(occur_balance)) return refuse(-1, '划拨金额有误：occur_balance');
    if (!money.isPassword(account.project, AccountPassword.trade, logins.decrypt(trade_password))) {
      return refuse(60316002, '交易密码错误');
    }
    const refusal = money.allocate(account, trans_direction, atp_trans_direction, Number(occur_balance));
    return refusal ?? { sets: [[{ serial_no: money.moves.length }]] };
  }),

  [PB_LBM.ACCOUNT_CHANGE_PASSWORD]: ofOwn(({ project }, params, { money, logins }) => {
    const { password_type, old_password, new_password } = texts(
      params,
      'password_type',
      'old_password',
      'new_password',
    );
    if (!isAccountPassword(password_type)) return refuse(-1, '密码类型不存在：password_type');
    if (!money.isPassword(project, password_type, logins.decrypt(old_password))) return refuse(60309002, '原密码错误');
    const password = logins.decrypt(new_password);
    if (!password || !/^\d{6,8}$/.test(password)) return refuse(60309003, '新密码应为6至8位数字');
    money.changePassword(project, password_type, password);
    return { sets: [[{ projectid: project.projectid }]] };
  }),
};

const isAmount = (text: string) => CENTS.test(text) && Number(text) > 0;
const bankOf = (banks: readonly Bank[], { bank_no }: TradeRow) => banks.find(({ no }) => no === textOf(bank_no));

/** Of one of the user's accounts, by the number that its counter knows it by. */
function ofOwn(answer: (account: Account, params: TradeRow, firm: Firm) => Reply) {
  return ({ params, session }: UserCall, firm: Firm): Reply => {
    const own = projectIds(session.user.projects).map((id) => firm.exchange.accounts.get(id));
    const account = own.find((one) => one && fundAccountOf(one.project) === textOf(params['fundacct']));
    return account ? answer(account, params, firm) : refuse(-1, '资金账户不存在或没有权限：fundacct');
  };
}
