import { formatDate } from '../../../base/core/common/date';
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { accountBusiFlag } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { underlyings } from '../../common/securities';
import { projectIds } from '../../common/seed-projects';
import { type Handlers, refuse, texts } from '../calls';

// What the firm has to say: news of companies, notices to who trades options, and its board.

const table = (rows: readonly TradeRow[]) => {
  const keys = Object.keys(rows[0] ?? { projectid: 0 });
  const values = rows.map((row) => keys.map((key) => row[key]));
  return { keys, rows: values, colnum: keys.length, rownum: rows.length };
};

export const newsHandlers: Handlers = {
  [PB_LBM.QUERY_Smart_Info]: ({ session }, { news }) => ({ sets: news.sets(session.user.uid).map(table) }),
  [PB_LBM.SEND_SMART_Evaluate]({ params, session }, { news }) {
    const { infoid, evaluate } = texts(params, 'infoid', 'evaluate');
    const refusal = news.rate(session.user.uid, infoid, evaluate);
    return refusal ? refuse(1, refusal) : { sets: [[{ infoid, evaluate }]] };
  },

  /** Settlement, exercise, covers, debts, quotas: every third account for options lacks covers. */
  [PB_LBM.STOCKOPTION_NOTICE]({ session }, { exchange, clock }) {
    const accounts = projectIds(session.user.projects).flatMap((id) => exchange.accounts.get(id) ?? []);
    const options = accounts.filter(({ project }) => project.busiflag === accountBusiFlag.derivative);
    const curr_time = Number(formatDate('hhmmss', new Date(clock.now())));
    const [market = '', stock_code = ''] = Object.entries(underlyings)[0] ?? [];
    const settled = options.map(({ project: { projectid } }, index) => ({
      ...{
        projectid,
        money_type: '0',
        clear_amount: 12_500 + index * 100,
        settle_amount: 12_500 + index * 100,
        curr_time,
      },
    }));
    const covers = options
      .filter((_, index) => index % 3 === 0)
      .map(({ project: { projectid } }) => ({
        ...{ projectid, stock_code, exchange_type: market, covered_preshort_amount: 10_000, short_amount: 10_000 },
        ...{ covered_lock_amount: 20_000, covered_short_amount: 10_000 },
      }));
    return { sets: [settled, [], covers, [], []].map(table) };
  },

  [PB_LBM.BULLETIN_BOARD]({ params }, { clock }) {
    if (textOf(params.querytype) !== '1') return refuse(1, `查询类别不正确 querytype=${textOf(params.querytype)}`);
    const begindate = String(clock.today);
    const board = [
      ['期权合约到期提醒', '本月合约将于第四个星期三到期，请及时平仓或准备行权资金与标的。'],
      ['备兑锁定时间调整', '备兑锁定与解锁申报的受理时间调整为每个交易日九时十五分至十五时。'],
    ];
    return {
      sets: [
        board.map(([msgtitle, msginfo], index) => ({ sno: index + 1, msgtitle, msginfo, begindate, opertime: 83000 })),
      ],
    };
  },
};
