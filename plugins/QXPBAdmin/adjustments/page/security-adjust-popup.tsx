/*
 * Lets an operator adjust or freeze a security, with its quantities shown beside the form, and
 * sends what was filled in. On opening it loads the security's name and the shareholder codes, and
 * only then draws the two form boxes. A change of fundid, projectid or stkid empties what depends
 * on it, loads the codes again and then the quantities; a change of secuid loads the quantities
 * alone. Answers may arrive late, so each of the two loads counts its turns and drops an answer
 * that is outdated.
 */
import { CacheStore } from '@ob/renderer';
import { ADMIN_PAGE_LBM, buildStkid, type TradeRow, textOf } from '@ob/trade';
import { Loader, ShowMessageBox } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import type { SelectOption } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { questionFault, refusalOf } from '../../forms/common/universal-query';
import { askUntilTaken, type SendingContent } from '../../forms/page/action-popup';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { callAction, formDefinitionApi } from '../../page/admin-host';
import {
  cardOptions,
  emptiedBy,
  noQuantities,
  quantitiesFor,
  quantitiesOf,
  quantityFields,
  type SecurityAdjustType,
  securityFields,
  unknownQuantities,
} from '../common/fields';

const titles: Readonly<Record<SecurityAdjustType, string>> = { adjust: '证券调整', freeze: '证券冻结' };

interface SecurityAdjustProps {
  type: SecurityAdjustType;
  /** The holding that it begins with. */
  data: TradeRow;
  ref?: Ref<SendingContent>;
}

/** More or fewer of a security of an account, or some that nobody sells. */
export function SecurityAdjustPopup({ type, data, ref }: SecurityAdjustProps) {
  // Both are null while the loader stands in for the form, so they are checked before use.
  const [form, side] = [useRef<FormBox>(null), useRef<FormBox>(null)];
  const [cards] = useState(() => observable.box<readonly SelectOption[]>([], { deep: false }));
  const [name, setName] = useState<string>();
  const [isAsking, setAsking] = useState(false);
  const [fault, setFault] = useState('');
  // Turns of the two loads, of codes and of quantities. If a load took turn 2 and a later one took
  // turn 3, the answer to the first finds 3 and is dropped. They are refs because functions of an
  // earlier render must still see the newest number.
  const [asked, counted] = [useRef(0), useRef(0)];

  async function loadCards(market: unknown, projectid: unknown): Promise<void> {
    const turn = ++asked.current;
    runInAction(() => cards.set([]));
    // Switched off before the check below: the load that this one replaces returns without
    // touching the flag, so the loader would stay if there is now nothing to ask for.
    setAsking(false);
    if (!textOf(market) || !textOf(projectid)) return;
    setAsking(true);
    const options = { alertErr: false, isQuery: true };
    const answer = await formDefinitionApi.callLBMAsync(ADMIN_PAGE_LBM.ADJUST_SEC, { market, projectid }, options);
    // another security was chosen meanwhile
    if (turn !== asked.current) return;
    setAsking(false);
    if (answer.errcode) void ShowMessageBox('提示', answer.errmsg);
    else runInAction(() => cards.set(cardOptions(answer.data.flat())));
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, with what it was opened with
  useEffect(() => {
    void (async () => {
      const stock = await CacheStore.getStockAsync(textOf(data['market']), textOf(data['stkcode']));
      await loadCards(data['market'], data['projectid']);
      // Set last, because a name is what ends the loader: by then the codes have been asked for.
      setName(stock?.name ?? textOf(data['stkname']));
    })();
  }, []);

  const chosen = () => form.current?.valueOf('stkid') as TradeRow | undefined | '';

  async function changed(field: 'fundid' | 'projectid' | 'stkid'): Promise<void> {
    const box = form.current;
    if (!box) return;
    // Read before the form is updated, so that the market of the new security is still at hand for
    // the codes.
    const before = chosen();
    // Outdates a quantity answer still under way. Waiting for showQuantities to do it would be too
    // late: it runs after the codes have come, and old figures could land in the emptied box until
    // then.
    counted.current++;
    box.updateFormData(emptiedBy(type, field));
    const stock = field === 'stkid' ? before : undefined;
    side.current?.updateFormData(noQuantities);
    // Without a security the market is '', and loadCards then only clears the codes and cancels
    // the load under way, with no request.
    await loadCards(stock ? stock['market'] : '', box.valueOf('projectid'));
    await showQuantities();
  }

  /** Of what is chosen now. */
  async function showQuantities(): Promise<void> {
    const turn = ++counted.current;
    const stock = chosen();
    const [projectid, secuid] = ['projectid', 'secuid'].map((name) => textOf(form.current?.valueOf(name)));
    if (!stock || !projectid) return;
    setFault('');
    // If the query fails, these stay beside the fault instead of the figures of an earlier choice.
    side.current?.updateFormData(unknownQuantities);
    const options = { alertErr: false, isQuery: true };
    const answer = await formDefinitionApi.callLBMAsync(ADMIN_PAGE_LBM.ADJUST_HOLDING_QUERY, { projectid }, options);
    if (turn !== counted.current) return;
    if (answer.errcode) return setFault(`证券数量查询失败：${questionFault(answer)}`);
    side.current?.updateFormData(quantitiesFor(answer.data.flat(), stock, secuid!));
  }

  useImperativeHandle(ref, () => ({
    // Resolves to false when the form is incomplete or the firm refuses; an empty refusal means
    // that it was taken.
    async send(add) {
      setFault('');
      const stock = chosen();
      if (!form.current?.formVerify() || !stock) return false;
      const { market, stkcode } = stock;
      const stkid = buildStkid(textOf(market), textOf(stkcode));
      // The form's own stkid is a whole record, so the text built above must come after the form's
      // values to replace it.
      const params = { type, ...form.current.getFormParams(), market, stkcode, stkid };
      const refusal = refusalOf(await callAction(ADMIN_PAGE_LBM.ADJUST_SEC_CONFIRM, params, add));
      setFault(refusal);
      return !refusal;
    },
  }));

  // Built once, so the callbacks stay those of the first render. That works because they go
  // through refs, setters and the box of cards; a state value such as fault, read in them, would
  // stay at its first value.
  const [fields] = useState(() =>
    securityFields(
      type,
      () => cards.get(),
      (field) => void (field === 'secuid' ? showQuantities() : changed(field)),
    ),
  );
  // Stays below the hooks: a return above one of them would change their number between renders.
  if (name === undefined) return <Loader tip="数据加载中..." />;
  const { stkid, stkcode, market, fundid, projectid, secuid } = data;
  return (
    <div className="security-adjust">
      <div>
        {type === 'adjust' && <h3 className="form-title">证券调整信息</h3>}
        <ConfigableFormBox
          ref={form}
          className="popup-box col-2"
          {...{ keyId: 'securityAdjust', lbmin: fields, actiontype: '3' }}
          initFormData={{ fundid, projectid, secuid, stkid: { stkid, stkcode, market, name } }}
        />
        {isAsking && <Loader tip="股东代码加载中..." />}
      </div>
      <div>
        <h3 className="form-title">证券数量信息</h3>
        <ConfigableFormBox
          ref={side}
          className="popup-box"
          {...{ keyId: 'securityQuantities', lbmin: quantityFields, initFormData: quantitiesOf(data) }}
        />
      </div>
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </div>
  );
}

/** Answers whether the firm has taken it. */
export const askForSecurity = (type: SecurityAdjustType, data: TradeRow): Promise<boolean> =>
  askUntilTaken(titles[type], <SecurityAdjustPopup {...{ type, data }} />);
