/*
 * Lets the user have the shares of a hedge chased, and tells the hedge form with which settings.
 * ChaseBox turns the wish on or off in the form, asking for a signed agreement first where one is
 * needed. The settings live in the store that chase() gives: the popup edits it, while chaseOf and
 * chaseFault read its value and its error.
 */
import { askToSign, CacheStore, eSignClient, host, User } from '@ob/renderer';
import { LangUtil, SYS_PARAMS, sign_main_type, signAgreement, type TradeRow, textOf } from '@ob/trade';
import { Button, Checkbox, Popup, toast } from '@ob/ui';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import type { AutoAddOrderParamStore } from '../../algorithms/common/chase-store';
import { mayChase } from '../../algorithms/common/custom-settings';
import { chaseParams } from '../../algorithms/page/algo-selections';
import { ChaseField } from '../../algorithms/page/chase-field';
import { Config } from '../../confirm-popups/page/config';
import { NeverAgain } from '../../confirm-popups/page/never-again';
import { perUser } from '../../data/page/user';
import type { HedgeOrder } from '../common/hedge-order';

// The shares of a hedge can be chased automatically: what is left of them is ordered anew. Who wants that agrees first.

const { popupKey, settingHandler } = Config.pageConf.stockMinstrAutoAddition;
const { Lang } = LangUtil;

const chase = perUser(() => chaseParams('hedge'));

const isOffered = () => mayChase((menuid) => User.hasMenu(menuid));
/**
 * The form may still say yes while the user isn't offered chasing, so the wish counts only
 * together with the offer.
 */
const isWanted = ({ values }: HedgeOrder) => values.autoAddOrder && isOffered();

/** How the shares are chased, or nothing. */
export function chaseOf(hedge: HedgeOrder): TradeRow | undefined {
  // Hands out the value without looking at the error; whoever sends the hedge has to ask
  // chaseFault too.
  return isWanted(hedge) ? chase().value : undefined;
}

/** Why they can't be chased like this, or "". */
export function chaseFault(hedge: HedgeOrder): string {
  // Bad settings don't matter to a hedge that isn't to be chased, hence "" then.
  return isWanted(hedge) ? chase().error : '';
}

export const ChaseBox = observer(function ChaseBox({ hedge }: { hedge: HedgeOrder }) {
  const { autoAddOrder } = hedge.values;
  const [isAsking, setAsking] = useState(false);
  const turn = async (isOn: boolean) => {
    // The box is disabled while the question is open, so a second click can't start another one.
    setAsking(true);
    // Tried from left to right: turning off needs no consent, then a stored "don't remind" is
    // enough, and only then is the user asked.
    const isAgreed = !isOn || Boolean(settingHandler.getVal(popupKey)?.noLongerRemind) || (await agree());
    setAsking(false);
    // After an await the code runs outside any MobX action, so the change needs one of its own. A
    // refusal writes false, and the box stays unticked.
    runInAction(() => hedge.order.form.set({ autoAddOrder: isOn && isAgreed }));
  };
  if (!isOffered()) return null;
  return (
    <span className="chase">
      <Checkbox checked={autoAddOrder} disabled={isAsking} onChange={(isOn) => void turn(isOn)}>
        自动追单
      </Checkbox>
      {autoAddOrder && (
        <Button kind="link" tabIndex={-1} onClick={showAutoAddOrderSettings}>
          设置
        </Button>
      )}
    </span>
  );
});

/** Who has no agreement to sign changes nothing. */
async function agree(): Promise<boolean> {
  const signer = {
    ...{ agree_id: signAgreement.autoOrder, sign_main_type: sign_main_type.userid },
    sign_main_id: textOf(host.loginInfo.getTradeLoginId()),
  };
  // One signer is asked about, so the first status is the one that counts, and of it the first
  // agreement.
  const [status] = await eSignClient.queryStatus(signer);
  if (status?.errcode) toast({ type: 'error', content: `自动追单协议查询失败：${status.errmsg}` });
  const agreement = status?.results[0]?.[0];
  // Also reached when the query has failed: no agreement means no consent, and chasing stays off.
  if (!agreement) return false;
  return askToSign({
    ...{ title: textOf(agreement['agree_title']), className: 'AutoAdditionalOrderPopup' },
    ...{ loading: '协议加载中', notFound: '协议加载失败：', notSigned: '协议签署失败：', request: signer },
    fill: (text) => text,
    reserve: () => '{sign_busi:hedgefutures}',
    ...{ consent: '我已阅读并同意', footer: <NeverAgain {...{ popupKey, settingHandler }} /> },
  });
}

/** What was typed counts when the user says so. */
function showAutoAddOrderSettings(): void {
  const params = chase();
  const { num, interval, value } = params;
  // The popup edits the store itself, not a copy. These are the settings as they were on opening,
  // with num as text, for Abort to put back.
  const before = { ...value, num: String(num), interval };
  const barred = CacheStore.sysParamValue(SYS_PARAMS.AUTO_ORDER_NO_PERMIT);
  Popup.show({
    ...{ title: Lang('AutoAddOrderSettingsTitle'), className: 'AutoAddOrderSettings', modal: true },
    ...{ style: { width: 440 }, buttons: [Lang('Save'), Lang('Abort')] },
    content: <ChaseSettings params={params} barred={barred} />,
    onBtnClick(press) {
      // Buttons count from 0: 0 is Save, 1 is Abort. Abort restores and answers true whatever the
      // error; Save answers true only when the settings have none.
      if (press === 1) params.setVal(before);
      return press === 1 || !params.error;
    },
  });
}

/**
 * An observer, so that the error below the fields follows the typing.
 */
const ChaseSettings = observer(({ params, barred }: { params: AutoAddOrderParamStore; barred: string }) => (
  <div className="chase-settings">
    <ChaseField store={params} />
    {barred && <p>{barred}</p>}
    <p className="fault">{params.error}</p>
  </div>
));
