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

function projectOf({ khh, zjzh }: TradeRow, session: Session, { projects }: Firm) {
  const own = new Set(projectIds(session.user.projects));
  return projects.find((project) => {
    const { custid, exfundacct } = assetRow(project);
    return own.has(project.projectid) && custid === textOf(khh) && exfundacct === textOf(zjzh);
  });
}

export const extensionHandlers: Handlers = {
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
    return told(firm.exchange.extendContract(project.projectid, textOf(asked.hybh), numberOf(asked.zqqx)));
  },
};
