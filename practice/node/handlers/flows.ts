import { mul, sub } from '../../../base/core/common/decimal';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { clientOf, fundAccountOf } from '../../common/base-info/accounts';
import { FEE_RATE, type FundDelivery, fundDeliveries, numberOfDay } from '../../common/fund-deliveries';
import { projectIds } from '../../common/seed-projects';
import { type Handlers, refuse } from '../calls';

// What moved on accounts over the years. The last table of an answer says where the next page begins.

const MOST_ROWS = 1000;

export const flowHandlers: Handlers = {
  [PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJJJG]({ params, session }, { exchange, securities, clock }) {
    const ids = textOf(params['accounts']).split(',').map(Number);
    const own = new Set(projectIds(session.user.projects));
    if (!ids.every((id) => own.has(id))) return refuse(-1, '没有查询该账户的权限');
    const size = numberOf(params['request_num']);
    if (!(size > 0 && size <= MOST_ROWS)) return refuse(-1, `request_num应为1到${MOST_ROWS}`);
    const today = new Date(clock.now());
    const [begin, end] = ['begin_date', 'end_date'].map((name) => numberOf(params[name]) || numberOfDay(today));
    const range = { securities, today, begin: begin!, end: end! };
    const all = ids.flatMap((id) => fundDeliveries(exchange.accounts.get(id)!, range));
    const from = numberOf(params['position_str']) || 0;
    const rows = all.slice(from, from + size).map((delivery, index) => flowRow(delivery, from + index + 1));
    return { sets: [rows, [{ position_str: String(from + rows.length) }]] };
  },
};

function flowRow({ account: { project }, fund, day, amount, left, price, fee }: FundDelivery, place: number): TradeRow {
  const isBought = amount > 0;
  const worth = mul(Math.abs(amount), price);
  return {
    ...{ position_str: String(place), init_date: day, entrust_date: day, exchange_time: 150000 },
    ...{ business_flag: isBought ? '122' : '124', business_name: isBought ? '申购' : '赎回' },
    ...{ projectid: project.projectid, client_id: clientOf(project), fund_account: fundAccountOf(project) },
    ...{ secum_account: `98${project.projectid}`, trans_account: `T${project.projectid}` },
    ...{ prod_code: fund.code, prod_name: fund.name, business_price: price, nav: price, charge_type: '0' },
    ...{ occur_amount: amount, occur_balance: isBought ? -worth : sub(worth, fee), post_amount: left },
    ...{ redeemdue_date: isBought ? 0 : day, fare_sx: fee, ratio_sx: mul(FEE_RATE, 100), return_msg: '成功' },
    ...{ serial_no: place, entrust_no: `${day}${fund.code}`, allot_no: `A${day}${place}`, original_appno: '' },
  };
}
