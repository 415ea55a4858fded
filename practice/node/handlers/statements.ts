/*
 * Lets a user list customers' accounts, apply for statement files, ask how these are getting on
 * and download them. Requests that name a customer go through `ofCustomer`, which checks the
 * method and that the customer belongs to one of the user's projects before the answer runs. The
 * download has no customer in its request, so it finds the file first and checks its owner
 * afterwards. Replies are built by `told`, where an empty message means success and the data
 * follows.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { signAgreement } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { clientOf, fundAccountOf } from '../../common/base-info/accounts';
import { projectIds } from '../../common/seed-projects';
import { hasSignedBefore } from '../../common/statements';
import { type Call, fromPlatform, type Handlers, type Reply } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { packed, statementPdf, statementSheet } from '../statement-bytes';

// The system that has the statements of accounts. It speaks for the customers of a user's own accounts only.

const told = (errorMsg: string, data: unknown = ''): Reply => fromPlatform(errorMsg, data, '280425801');

type Asked = Pick<Call, 'params'> & { session: Session };
/**
 * Gets the customer number already read from the body and checked.
 */
type Answer = (asked: TradeRow, firm: Firm, custid: string) => Reply;

/**
 * A customer is the user's own if at least one of his projects has an account of that customer.
 * The `!` expects an account in the exchange for each of the user's project ids.
 */
const isOwn = ({ session }: Asked, { exchange }: Firm, custid: string) =>
  projectIds(session.user.projects).some((id) => clientOf(exchange.accounts.get(id)!.project) === custid);

/** Asks with a body that names the customer. */
const ofCustomer =
  (answer: Answer) =>
  (call: Asked, firm: Firm): Reply => {
    if (call.params['method'] !== 'POST') return told('请求方式应为POST');
    // Object() makes an empty object of a missing body, so reading pty_id cannot throw.
    const asked = Object(call.params['body']) as TradeRow;
    const custid = textOf(asked['pty_id']);
    return isOwn(call, firm, custid) ? answer(asked, firm, custid) : told(`没有客户${custid}的权限`);
  };

const hasDay = ({ end_date }: TradeRow) => /^\d{4}-\d{2}-\d{2}$/.test(textOf(end_date));
/** Of every fifth customer the firm keeps an account that no terminal knows. */
const OTHERS = 5;

export const statementHandlers: Handlers = {
  [PB_LBM.STATEMENT_ACCOUNT_ASSET]: ofCustomer((asked, { statements }, pty_id) => {
    if (!hasDay(asked)) return told('end_date应为YYYY-MM-DD');
    const numbers = statements.accountsOf(pty_id).map(({ project }) => fundAccountOf(project));
    // Customer 10 gets 99100001 in addition, as 10 % 5 is 0. It is added before paging and
    // therefore counts as a row like the others.
    if (Number(pty_id) % OTHERS === 0) numbers.push(`99${pty_id}0001`);
    const [size, page] = [Number(asked['pageSize']), Number(asked['curPage'])];
    // Pages count from 1: page 2 of size 10 takes the rows 10 to 19. Without pageSize or curPage
    // the bounds are NaN, which slice reads as 0, and the list is empty.
    const rows = numbers.slice((page - 1) * size, page * size);
    return told('', {
      data_list: rows.map((ast_acct_agt_id) => ({ pty_id, pty_name: statements.nameOf(pty_id), ast_acct_agt_id })),
    });
  }),

  [PB_LBM.STATEMENT_ACCOUNT_CUSTOMER]: ofCustomer((asked, { statements }, pty_id) =>
    hasDay(asked) ? told('', { pty_id, pty_name: statements.nameOf(pty_id) }) : told('end_date应为YYYY-MM-DD'),
  ),

  [PB_LBM.STATEMENT_ACCOUNT_ASSET_CREATE_FILE]: ofCustomer((asked, { statements, agreements }, pty_id) => {
    const id = signAgreement.accountAssetStament;
    // A signature counts whether it was there from the start or is among the firm's agreements for
    // this customer. apply gets the result and decides what follows from it.
    const isSigned =
      hasSignedBefore(id, pty_id) || agreements.some(({ agree_id, signer }) => agree_id === id && signer === pty_id);
    const applied = statements.apply(asked, isSigned);
    // A text is the reason for refusing, anything else the data of the application.
    return typeof applied === 'string' ? told(applied) : told('', applied);
  }),

  [PB_LBM.STATEMENT_ACCOUNT_ASSET_QUERY_FILE_STATUS]({ params }, { statements }) {
    const { applyIds }: TradeRow = Object(params['body']);
    // An empty list passes; a missing body or a single id that is not in a list is refused.
    return Array.isArray(applyIds) ? told('', statements.statesOf(applyIds)) : told('applyIds不能为空');
  },

  /** Some customers want their files packed. */
  [PB_LBM.STATEMENT_ACCOUNT_ASSET_DOWNLOAD_FILE](call, firm) {
    const { applyId, zipFileName }: TradeRow = Object(call.params['url_params']);
    if (call.params['method'] !== 'GET') return told('请求方式应为GET');
    const file = firm.statements.find(applyId);
    if (typeof file === 'string') return told(file);
    // Possible only here, because the customer is known from the file and not from the request.
    if (!isOwn(call, firm, file.pty_id)) return told('没有该对账单的权限');
    const statement = firm.statements.contentOf(file);
    const isPdf = file.fileType === 'pdf';
    const bytes = isPdf ? statementPdf(statement) : statementSheet(statement);
    const isPacked = file.pty_id.endsWith('8');
    // The name given to packed needs the ending of the real content: zipFileName a becomes a.pdf
    // or a.xlsx. Unpacked bytes go out without a name.
    const content = isPacked ? packed(`${textOf(zipFileName)}.${isPdf ? 'pdf' : 'xlsx'}`, bytes) : bytes;
    // Mind the flag: '0' stands for packed, '1' for not packed.
    return told('', { fileBytes: content.toString('base64'), zipFlag: isPacked ? '0' : '1' });
  },
};
