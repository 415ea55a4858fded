import { shiftDay } from '../../base/core/common/calendar';
import { numberOf, type TradeRow, textOf } from '../../base/core/common/trade/row';
import {
  accountBusiFlag,
  asset_path_type,
  instr_status_const,
  MatchExcuteStatus,
  marketType,
} from '../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../base/core/common/vocabulary/trade-types';
import { openDay } from './agreements/interest';
import { clientOf, fundAccountOf } from './base-info/accounts';
import { noise } from './quotes/trading-day';
import type { Project } from './seed-projects';

// What clients lend to the firm itself, at the rates that it quotes. Accounts for shares on UF20 have done so twice a day, each
// day of the last month and today. The counter tells it by four functions, none of which says all.

export const quoteRepoDictionaries = {
  203003: { QCA: '报价回购购买', QNE: '报价回购提前终止', QNP: '报价回购展期' },
  203018: { 2: '已报', 6: '已撤', 8: '已成', 9: '废单' },
};

interface QuoteRepo {
  readonly no: number;
  readonly project: Project;
  readonly day: number;
  readonly balance: number;
  readonly isDone: boolean;
}

const DAYS = 30;

/** The newest first. */
function reposOf(project: Project, today: number): QuoteRepo[] {
  if (project.busiflag !== accountBusiFlag.stock || project.pathtype !== asset_path_type.uf20) return [];
  return Array.from({ length: DAYS }, (_, back) => Number(shiftDay(String(today), -back)))
    .filter((day) => openDay(day) === day)
    .flatMap((day) =>
      // numbers begin anew each day
      [2, 1].map((no) => {
        const luck = noise(`${project.projectid}${day}${no}`);
        return { no, project, day, balance: 1000 * Math.ceil(luck * 500), isDone: luck > 0.2 };
      }),
    );
}

const common = ({ no, project, day, balance }: QuoteRepo): TradeRow => ({
  ...{ init_date: day, entrust_no: no, fund_account: fundAccountOf(project), client_id: clientOf(project) },
  ...{ exchange_type: '2', stock_code: `20500${no + 6}`, stock_name: `报价回购${7 * no}天`, entrust_balance: balance },
  entrust_prop: 'QCA',
});
const rates = ({ no }: QuoteRepo) => ({ expire_year_rate: 0.018 + no / 1000, preend_year_rate: 0.0035 });
const stateOf = ({ isDone }: QuoteRepo) => ({ entrust_status: isDone ? '8' : '6', report_time: 93015000 });
const endOf = ({ no, day }: QuoteRepo) => ({ end_date: no === 1 ? 0 : Number(shiftDay(String(day), 90)) });
const postponed = ({ no }: QuoteRepo) => ({ postpone_flag: no === 1 ? '0' : '1' });

type Answer = (project: Project, today: number, asked: TradeRow) => TradeRow[];

function answer(
  asked: TradeRow,
  repos: readonly QuoteRepo[],
  isMeant: (repo: QuoteRepo) => boolean,
  ...parts: readonly ((repo: QuoteRepo) => TradeRow)[]
): TradeRow[] {
  const [begin, end] = [numberOf(asked['begin_date']) || 0, numberOf(asked['end_date']) || 1e9];
  return repos
    .filter((repo) => repo.day >= begin && repo.day <= end && isMeant(repo))
    .map((repo): TradeRow => Object.assign({}, common(repo), ...parts.map((part) => part(repo))))
    .filter(({ stock_code }) => !asked['stock_code'] || asked['stock_code'] === stock_code)
    .map((row, place) => ({ ...row, position_str: String(place + 1) }));
}

/** The history is a day late: orders of the day before are still with today's. */
const lastDay = (today: number) => openDay(Number(shiftDay(String(today), -1)), -1);
const matched = ({ isDone }: QuoteRepo) => isDone;
const traded = () => ({ curr_time: 93016 });
/** Two of the functions call the first day otherwise; one of them knows both names. */
const started = ({ start_date, ...asked }: TradeRow): TradeRow => ({ begin_date: start_date, ...asked });

export const quoteRepoQuestions: Readonly<Record<number, Answer>> = {
  /** Orders: of today, or with `query_type` 3 those that the history lacks. */
  332620(project, today, asked) {
    const day = textOf(asked['query_type']) === '0' ? today : lastDay(today);
    const { begin_date: _unknown, ...known } = asked;
    const isMeant = (repo: QuoteRepo) => repo.day === day;
    return answer(started(known), reposOf(project, today), isMeant, rates, stateOf, postponed, endOf);
  },
  /** Earlier ones. */
  339601: (project, today, asked) =>
    answer(asked, reposOf(project, today), (repo) => repo.day < lastDay(today), rates, stateOf, postponed),
  /** Today's matches. */
  332705: (project, today, asked) =>
    answer(asked, reposOf(project, today), (repo) => repo.day === today && matched(repo), rates, traded),
  /** Those of days before. */
  339603: (project, today, asked) =>
    answer(
      started(asked),
      reposOf(project, today),
      (repo) => repo.day < today && matched(repo),
      ...[traded, postponed, endOf],
    ),
};

/** Each was an instruction. */
export const quoteRepoInstructions = (project: Project, today: number): TradeRow[] =>
  reposOf(project, today).map((repo) => {
    const { stock_code, stock_name } = common(repo);
    const { no, day, balance, isDone } = repo;
    return {
      ...{ projectid: project.projectid, fundid: project.fundid, market: marketType.sz, stkcode: stock_code },
      ...{ stkname: stock_name, instrsno: no, instrsnomodi: 0, directdate: day, directtime: 93014 },
      ...{ bsflag: bsFlagConst.BJHGGM, instramt: balance, instrqty: balance / 100, orderamt: balance },
      ...{ orderqty: balance / 100, matchamt: isDone ? balance : 0, matchqty: isDone ? balance / 100 : 0 },
      ...{
        instrstkstatus: isDone ? instr_status_const.valid : instr_status_const.canceled,
        flowtype: project.flowtype,
      },
      matchexcutestatus: isDone ? MatchExcuteStatus.complete : MatchExcuteStatus.notComplete,
      ...{ ...rates(repo), ...postponed(repo), ...endOf(repo), remark: '' },
    };
  });
