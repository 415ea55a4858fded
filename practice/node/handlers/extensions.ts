/*
 * Tells which credit contracts were extended, which extension an account may ask for, and passes
 * on the order that extends one. Each handler resolves customer and fund account to one of the
 * session's own projects and refuses if there is none. The order goes to the exchange; the query
 * reads the contracts and extensions that the exchange keeps, joined by kid.
 */
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { assetRow } from '../../common/base-info/accounts';
import { extensionOf } from '../../common/exchange/credit';
import { projectIds } from '../../common/seed-projects';
import type { Call, Handlers, Reply } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// The system by which holders of credit accounts extend their contracts. It knows them by customer and fund account.

type UserCall = Call & { session: Session };

const told = (error_info: string, more: TradeRow = {}): Reply => ({
  body: { data: [{ error_no: error_info ? 1 : 0, error_info, ...more }] },
});

/**
 * Searches the session's own projects alone, so a foreign account and an unknown one both give
 * undefined and get the same answer.
 */
function projectOf({ khh, zjzh }: TradeRow, session: Session, { projects }: Firm) {
  const own = new Set(projectIds(session.user.projects));
  return projects.find((project) => {
    const { custid, exfundacct } = assetRow(project);
    return own.has(project.projectid) && custid === textOf(khh) && exfundacct === textOf(zjzh);
  });
}

const MOST_ROWS = 1000;
const DONE = '1';

export const extensionHandlers: Handlers = {
  /** What became of that, a part of it at a time. */
  [PB_LBM.QUERY_BONDS_SECINFODEV_CONTRACT_QRY]({ params, session }: UserCall, firm) {
    const { clientId: khh, fundaccount: zjzh, start, limit }: TradeRow = Object(params.url_params);
    const refused = (msg: string): Reply => ({ body: { code: 1, msg, data: null } });
    if (params.method !== 'GET') return refused('请求方式应为GET');
    const project = projectOf({ khh, zjzh }, session, firm);
    if (!project) return refused('客户号或资金账号不存在');
    const [from, size] = [numberOf(start), numberOf(limit)];
    // The condition is negated as a whole so that NaN is refused too, since it fails each
    // comparison. A limit of 1000 passes, 1001 does not.
    if (!(from >= 0 && size > 0 && size <= MOST_ROWS)) return refused('start或limit有误');
    const { contracts, extended } = firm.exchange.credit;
    const rows = [...contracts.values()].flatMap((contract): TradeRow[] => {
      // Gives false for another project's contract and undefined for one without an extension;
      // both drop out as an empty list.
      const extension = contract.projectid === project.projectid && extended.get(contract.kid);
      if (!extension) return [];
      const { contract_sno, market, stkcode, stkname, end_date } = contract;
      return [
        {
          ...{
            client_id: khh,
            fund_account: zjzh,
            init_date: extension.asked,
            req_status: DONE,
            compact_id: contract_sno,
          },
          ...{
            market,
            stock_code: stkcode,
            stock_name: stkname,
            postpone_date: end_date,
            ret_end_date: extension.before,
          },
        },
      ];
    });
    // The total counts all matching rows, not the page: with 25 rows, start 20 and limit 10 it is
    // 25 beside 5 rows.
    return { body: { code: 0, msg: '', data: { total: rows.length, data: rows.slice(from, from + size) } } };
  },

  [PB_LBM.QUERY_BONDS_JIN_DEV_RIGHT]({ params, session }: UserCall, firm) {
    const project = projectOf(Object(params.url_params), session, firm);
    if (!project) return told('客户号或资金账号不存在');
    const zqqx = extensionOf(project);
    return zqqx ? told('', { zqqx }) : told('不满足展期准入条件');
  },

  [PB_LBM.QUERY_BONDS_JIN_DEV_DOORDER]({ params, session }: UserCall, firm) {
    const asked: TradeRow = Object(params.body);
    const project = projectOf(asked, session, firm);
    if (params.method !== 'POST') return told('请求方式不正确');
    if (!project) return told('客户号或资金账号不存在');
    // extendContract hands back a text, and an empty one is told as error_no 0.
    return told(firm.exchange.extendContract(project.projectid, textOf(asked.hybh), numberOf(asked.zqqx)));
  },
};
