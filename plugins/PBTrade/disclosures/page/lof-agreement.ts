import { askToSign, host, requestSign, serverClock } from '@ob/renderer';
import {
  bsFlagConst,
  PBDicts as F,
  formatDate,
  oper_type,
  sign_main_type,
  signAgreement,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';

// Who buys a LOF from its issuer, or gives it back, signs for each account that he knows the risk.

const { lofPurchase, lofRedemption } = signAgreement;
/** The texts by their ids. They are fetched once. */
const agreeText = new Map<string, TradeRow>();

async function readTexts(signer: TradeRow): Promise<void> {
  const ids = [lofPurchase, lofRedemption].filter((id) => !agreeText.has(id));
  const answers = await requestSign(ids.map((agree_id) => ({ ...signer, agree_id, oper_type: oper_type.queryText })));
  for (const { errcode, results } of answers) {
    const agreement = results[0]?.[0];
    if (errcode === 0 && agreement) agreeText.set(textOf(agreement['agree_id']), agreement);
  }
}

export interface LofDeclaration {
  /** What was signed, for the first of the rows. */
  readonly tradeDeclare: string;
  /** The same for each of them: it names their account. */
  readonly all: readonly string[];
}

/** Rows are {menuid, bsflag, projectid, stkcode, calcQty}. Nothing comes back unless all of them were signed for. */
export async function requestLofSign(rows: readonly TradeRow[]): Promise<LofDeclaration | null> {
  const userid = textOf(host.loginInfo.getTradeLoginId());
  const signer = { sign_main_type: sign_main_type.userid, sign_main_id: userid };
  const agree_id = rows[0]?.['bsflag'] === bsFlagConst.JJSH ? lofRedemption : lofPurchase;
  if (!agreeText.has(agree_id)) await readTexts(signer);
  let all: string[] = [];
  const isSigned = await askToSign({
    ...{ title: 'LOF申赎风险揭示', className: 'FundsignTextPop', loading: '风险揭示获取中......' },
    ...{ notFound: '获取LOF申赎风险揭示协议失败: ', notSigned: 'LOF申赎风险揭示协议签署失败: ' },
    request: { ...signer, agree_id },
    known: agreeText.get(agree_id),
    consent: '我已阅读并知悉风险',
    fill: (text) => text,
    async sign(agreement) {
      const answers = await requestSign(rows.map((row) => signatureOf(row, agreement, userid)));
      all = answers.map(({ results }) => textOf(results[0]?.[0]?.['reserve']));
      const failed = answers.find(({ errcode }) => errcode !== 0);
      return failed ? failed.errmsg || '没有应答' : '';
    },
  });
  return isSigned ? { tradeDeclare: all[0] ?? '', all } : null;
}

function signatureOf(row: TradeRow, agreement: TradeRow, userid: string): TradeRow {
  const account: TradeRow = tradeCacheStore.asset(row['projectid']) ?? {};
  const { agree_id, agree_version } = agreement;
  const { projectid, stkcode, bsflag, calcQty, menuid } = row;
  return {
    ...{ agree_id, agree_version },
    ...{ oper_type: oper_type.sign, sign_main_type: sign_main_type.custid, sign_main_id: textOf(account['custid']) },
    fundacct: textOf(account['fundacct']),
    reserve: JSON.stringify({
      ext_content: {
        ...{ [F.FN_PROJECTID]: projectid, [F.FN_STKCODE]: stkcode, [F.FN_BSFLAG]: bsflag, agree_version, calcQty },
        ...{ signTime: formatDate('yyyyMMdd hh:mm:ss', serverClock.now()), userid, menuid },
      },
    }),
  };
}
