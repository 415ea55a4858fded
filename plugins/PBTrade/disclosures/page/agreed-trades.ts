import { askToSign, firmToday, requestSign, User, WorkflowStore } from '@ob/renderer';
import { oper_type, sign_main_type, type TradeRow, textOf } from '@ob/trade';
import { Popup } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { mainCardOf } from '../../rules/common/seats';
import {
  agreementOf,
  declaredShares,
  holderHint,
  type Places,
  saysWhichShares,
  signedContent,
  withPlaces,
} from '../common/agreed-trades';

// Who gives a trade with an agreed partner to the exchange signs for it. What he signed goes with the order.

export interface AgreedTrade {
  readonly projectid: unknown;
  readonly market: string;
  readonly stkcode: string;
  readonly bsflag: string;
  readonly price?: unknown;
  readonly num: unknown;
  /** A code of `reductionTypes`. */
  readonly reductionType?: unknown;
  readonly targetSeat?: unknown;
  readonly contractNo?: unknown;
  /** Of the screen that asks. */
  readonly menuid: number;
  /** Who placed it, where that isn't the user. */
  readonly placedBy?: unknown;
}

const securityOf = ({ market, stkcode }: AgreedTrade) => tradeCacheStore.stock(market, stkcode) as TradeRow | undefined;

/** The user gives it to the exchange himself, or passes on what another one placed. */
const givesOrder = ({ projectid, bsflag, market, placedBy }: AgreedTrade) =>
  placedBy !== undefined || WorkflowStore.vaildIsFirstIALastNode(projectid, bsflag, market, 0, User.PB_USERINFO['uid']);

/** Which agreement he has to sign, or nothing. */
export function agreementFor(trade: AgreedTrade): string | undefined {
  const agreement = agreementOf(trade.bsflag, securityOf(trade) ?? {}, trade.reductionType);
  return agreement && givesOrder(trade) ? agreement : undefined;
}

/** What the order has to carry besides, as text: '' for nothing. Undefined: it may not go out. */
export async function declareTrade(trade: AgreedTrade): Promise<string | undefined> {
  const { bsflag, reductionType } = trade;
  const hint = holderHint(reductionType, bsflag);
  if (hint) {
    await new Promise<void>((popupWillClose) =>
      Popup.show({
        ...{
          title: '交易提示',
          className: 'BlockTrade-pop',
          modal: true,
          force: true,
          comesByItself: true,
          buttons: ['关闭'],
          content: hint,
        },
        ...{ onBtnClick: () => true, popupWillClose },
      }),
    );
    return undefined;
  }
  const agree_id = agreementFor(trade);
  if (agree_id) return signBlockTradeShareAgreement(trade, agree_id);
  const isShare = saysWhichShares(bsflag, textOf(securityOf(trade)?.['stktype']));
  return isShare ? JSON.stringify(declaredShares(reductionType)) : '';
}

/** Gives what was signed, as it goes with the order; nothing when it wasn't. */
async function signBlockTradeShareAgreement(trade: AgreedTrade, agree_id: string): Promise<string | undefined> {
  const account = (tradeCacheStore.asset(trade.projectid) ?? {}) as TradeRow;
  const places: Places = {
    CLIENT_NAME: textOf(account['fundacctfullname'] ?? account['fundname']),
    SEAT_ACCT: textOf(mainCardOf(tradeCacheStore, trade.projectid, trade.market)?.['secuid']),
    STK_NAME: textOf(securityOf(trade)?.['name']),
    STK_CODE: trade.stkcode,
    ORDER_QTY: textOf(trade.num),
    OP_SEAT: textOf(trade.targetSeat),
    CONTR_NO: textOf(trade.contractNo),
    CURR_DATE: firmToday(),
    MENU_ID: String(trade.menuid),
  };
  const signer = { sign_main_type: sign_main_type.custid, sign_main_id: textOf(account['custid']), agree_id };
  const reserve = JSON.stringify({
    sign_content: { opcontent: signedContent(places), sub_agreeid: agree_id },
    sign_busi: 'block_trade',
  });
  let declared = reserve;
  const isSigned = await askToSign({
    ...{ title: '股份说明协议', className: 'sign-pop', loading: '协议获取中......' },
    ...{ notFound: '获取协议失败，指令未下达：', request: signer },
    notSigned: '股份说明协议签署失败，大宗交易指令无法下达，失败原因：',
    fill: (text) => withPlaces(text, places),
    async sign({ agree_version }) {
      const [answer] = await requestSign({ ...signer, agree_version, oper_type: oper_type.sign, reserve });
      declared = textOf(answer?.results[0]?.[0]?.['reserve']) || reserve;
      return answer?.errcode === 0 ? '' : `${answer?.errmsg || '没有应答'} 请重新下单。`;
    },
  });
  return isSigned ? declared : undefined;
}
