/*
 * Gives administrators access to files, ready-made queries, featured product lists and content
 * entries. The handlers are thin: they take the request's body or parameters, call the content
 * desk or the featured desk, and wrap the outcome. Two reply shapes must not be mixed up: told
 * goes through fromPlatform, while platform packs its answer as JSON text. The ready-made queries
 * also ask for the user's password, both for the list and for a table.
 */
import { isRecord, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM } from '../../../base/core/common/vocabulary/admin-function-ids';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { answerOf, type CommonQuery } from '../../common/back-office/common-queries';
import { doneOr, fromPlatform, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { forAdmins } from './back-office';

// Files on the content server, and what terminals show of them.

const bodyOf = (params: TradeRow): TradeRow => (isRecord(params['body']) ? params['body'] : {});
/**
 * An empty errorMsg stands for success. The desk's methods for uploading and removing return such
 * a text, so it can be passed straight on.
 */
const told = (errorMsg: string, data: unknown = null): Reply => fromPlatform(errorMsg, data);

/** What operations staff can ask for. */
const queriesOf = ({ projects, staff, accountDesk }: Firm): readonly CommonQuery[] => [
  {
    ...{ sno: 1, remark: '资产单元清单', columns: ['PROJECTID', 'PROJECTNAME', 'FUNDNAME'] },
    // The rows are a function, so listing the queries reads no data; they are built only when one
    // is answered, from the firm's state at that time.
    rows: () =>
      projects.map(({ projectid, projectname, fundname }) => ({
        ...{ PROJECTID: projectid, PROJECTNAME: projectname, FUNDNAME: fundname },
      })),
  },
  {
    ...{ sno: 2, remark: '用户清单', columns: ['USERID', 'USERNAME', 'ORGID'] },
    rows: () => staff.users.map(({ uid, name, orgid }) => ({ USERID: uid, USERNAME: name, ORGID: orgid })),
  },
  {
    ...{ sno: 3, remark: '经纪商清单', columns: ['BROKERID', 'BROKERNAME'] },
    rows: () => accountDesk.brokers.map(({ brokerid, brokername }) => ({ BROKERID: brokerid, BROKERNAME: brokername })),
  },
];

/**
 * Compares the password in the request with the login of the session's own user, so being logged
 * in is not enough. With a wrong one the list of queries comes back empty, whereas asking for a
 * table is refused.
 */
const knows = ({ logins }: Firm, { session, params }: { session: Session; params: TradeRow }) =>
  logins.find(String(session.user.uid), textOf(params['password'])) !== undefined;

export const contentHandlers: Handlers = {
  [PB_LBM.STATIC_RESOURCES_QUERY]: forAdmins(({ params }, { contentDesk }) =>
    told('', contentDesk.find(bodyOf(params))),
  ),
  [PB_LBM.STATIC_RESOURCES_UPLOAD_INTERFACE]: forAdmins(({ params, session }, { contentDesk }) =>
    told(contentDesk.upload(bodyOf(params), session.user.name)),
  ),
  [PB_LBM.STATIC_RESOURCES_DOWNLOAD_INTERFACE]: forAdmins(({ params }, { contentDesk }) => {
    const file = contentDesk.download(bodyOf(params)['id']);
    // A file that is not found still gets a platform reply with a message, not a refusal.
    return told(file ? '' : '文件不存在，可能已被删除', file);
  }),
  [PB_LBM.STATIC_RESOURCES_DELETE]: forAdmins(({ params }, { contentDesk }) =>
    told(contentDesk.remove(bodyOf(params)['ids'])),
  ),
  [ADMIN_PAGE_LBM.OPERATION_COMMON_SELECT]: forAdmins((call, firm) => ({
    sets: [knows(firm, call) ? queriesOf(firm).map(({ sno, remark }) => ({ sno, remark })) : []],
  })),
  [ADMIN_PAGE_LBM.OPERATION_COMMON_TABLE]: forAdmins((call, firm) => {
    if (!knows(firm, call)) return refuse(-1, '密码错误');
    // The template number is converted first, since it is compared strictly: '2' finds query 2. A
    // missing one becomes NaN and matches none.
    const query = queriesOf(firm).find(({ sno }) => sno === Number(call.params['templatesno']));
    // qryhead is compared as text, so only the string '1' sets the flag for answerOf.
    return query ? { sets: [answerOf(query, call.params['qryhead'] === '1')] } : refuse(-1, '没有此查询模板');
  }),
  [PB_LBM.UPLOAD_FEATURED_PRODUCT]: forAdmins(({ params, session }, { featured }) => {
    const errorMsg = featured.upload(bodyOf(params), session.user.name);
    // The answer holds either errorMsg or data, not both, so a receiver can tell failure by the
    // presence of errorMsg.
    return platform(errorMsg ? { errorMsg } : { data: '上传成功' });
  }),
  [PB_LBM.QUERY_UPLOAD_RECORDS]: forAdmins(({ params }, { featured }) =>
    platform({ data: featured.history(bodyOf(params)) }),
  ),
  [PB_LBM.QUERY_UPLOAD_RECORDS_DOWNLOAD]: forAdmins(({ params }, { featured }) => {
    // An upload without rows would still be answered with data if it gives an empty list, because
    // an empty array is truthy; only a missing result leads to the message.
    const data = featured.rowsOf(bodyOf(params)['UPLOAD_ID']);
    return platform(data ? { data } : { errorMsg: '没有此上传记录' });
  }),
  ...featuredList(PB_LBM.QUERY_FEATURED_PRODUCT_PRIVATE_FUND, 'PRIVATE_FIXED_INCOME_SELECTION'),
  ...featuredList(PB_LBM.QUERY_FEATURED_PRODUCT_PRIVATE_SERIES, 'PRIVATE_FIXED_INCOME_SERIES'),
  ...featuredList(PB_LBM.QUERY_FEATURED_PRODUCT_PRINCIPAL_GUARANTEED, 'PRINCINPAL_GUARANTEED_VOUCHER'),
  [ADMIN_PAGE_LBM.CONTENT_QUERY]: forAdmins((_call, { contentDesk }) => ({ sets: [contentDesk.shown] })),
  [ADMIN_PAGE_LBM.CONTENT_MANAGE]: forAdmins(({ params }, { contentDesk }) => doneOr(contentDesk.manage(params))),
};

/** The service platform's answer is a text in the answer. */
function platform(answer: TradeRow): Reply {
  // data is a string inside body, so the receiver has to parse it a second time.
  return { body: { data: JSON.stringify(answer) } };
}
/**
 * Builds a one-entry handler table to be spread into contentHandlers. The list's type is fixed
 * here by the function id, and the request's parameters are ignored.
 */
function featuredList(funcid: number, type: string): Handlers {
  return { [funcid]: forAdmins((_call, { featured }) => platform({ data: featured.list(type) })) };
}
