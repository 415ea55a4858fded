import { isDay } from '../../../base/core/common/calendar';
import { marketsOfCounters } from '../../../base/core/common/trade/markets';
import { numberOf, textOf } from '../../../base/core/common/trade/row';
import { accountBusiFlag } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { fundAccountOf } from '../../common/base-info/accounts';
import { loanFlows } from '../../common/lending/loan-flows';
import { projectIds } from '../../common/seed-projects';
import { type Handlers, texts } from '../calls';

const MOST_ROWS = 1000;

/** Another service of the firm tells these: in a text, with a code of its own. */
const answer = (code: number, response: object) => ({
  sets: [[{ code: String(code), response: JSON.stringify(response) }]],
});
const refuse = (errorInfo: string) => answer(500, { errorInfo });

export const loanFlowHandlers: Handlers = {
  [PB_LBM.DATAQUERY_CONTRACT_SPECIALFLOW]({ params, session }, { exchange, projects }) {
    const asked = texts(params, 'fundacct', 'begin_date', 'end_date', 'markets', 'stkcode', 'position_str');
    const { fundacct, begin_date, end_date, markets, stkcode, position_str } = asked;
    const own = new Set(projectIds(session.user.projects));
    const project = projects.find((one) => own.has(one.projectid) && fundAccountOf(one) === fundacct);
    if (project?.busiflag !== accountBusiFlag.credit) return refuse(`两融账户不存在：${fundacct}`);
    if (!(isDay(begin_date) && isDay(end_date) && begin_date <= end_date)) return refuse('日期区间有误');
    if (!/^\d+$/.test(position_str)) return refuse(`position_str不正确：${position_str}`);
    const size = numberOf(params['request_num']);
    if (!(size > 0 && size <= MOST_ROWS)) return refuse(`request_num应为1到${MOST_ROWS}`);
    const data = loanFlows(exchange.credit, project, exchange.moment().date)
      .filter(({ init_date }) => init_date >= Number(begin_date) && init_date <= Number(end_date))
      .filter((row) => !stkcode || row['stock_code'] === stkcode)
      .filter(
        (row) => !markets || markets.split(',').includes(marketsOfCounters.get(textOf(row['exchange_type'])) ?? ''),
      )
      .filter((row) => Number(row['position_str']) > Number(position_str));
    return answer(200, { data: data.slice(0, size) });
  },
};
