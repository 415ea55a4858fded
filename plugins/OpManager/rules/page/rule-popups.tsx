/*
 * Asks for what is needed before a rule is added or copied, and edits the pairs of rules that are
 * switched together. Adding first makes sure that the open rule may be left and that the agreement
 * is signed, then shows the form and hands the answers to the store. Copying takes the same path
 * without the agreement. Both share one flag, so neither starts while the other is running. In the
 * rule forms, take gives back a message if something is wrong, or '' when it is done.
 */
import { api, askToSign, eSignClient, host, User } from '@ob/renderer';
import { FOR_ALL, riskStatus, sign_main_type, signAgreement, splitList, textOf, writeSignContractLog } from '@ob/trade';
import { Button, Checkbox, FormRow, MultipleCombobox, RadioGroup, SingleCombobox, TextField } from '@ob/ui';
import { useState } from 'react';
import { withUnknown } from '../common/factors';
import { checkRelated, type NewRule, type RelatedPair } from '../common/rule-edits';
import { offeredProducts, type RiskRow } from '../common/rule-list';
import { NEW_RULE, reminders } from './reminders';
import { ownOrgan, productsText, riskRuleStore, ruleTables, tell } from './rule-host';
import { showPopup } from './show-popup';

// What is asked before a rule is made, and which rules are switched together.

/** Who makes rules has signed what that means. Unless he wants to be asked no more, he is asked each time. */
async function mayAdd(): Promise<boolean> {
  // A stored wish not to be reminded skips the query, the signing and the log entry together.
  if (reminders.getVal(NEW_RULE)?.noLongerRemind) return true;
  // Used twice, to look up the agreement and as the request to sign it, so both concern the same
  // user and text.
  const signer = {
    ...{ agree_id: signAgreement.newAddRisk, sign_main_type: sign_main_type.userid },
    sign_main_id: textOf(host.loginInfo.getTradeLoginId()),
  };
  const [status] = await eSignClient.queryStatus(signer);
  const agreement = status?.results[0]?.[0];
  // A failed query and an empty answer are treated alike: without an agreement to show, no rule is
  // added. The server's message is appended if there is one.
  if (!agreement) {
    tell('新增风控', `协议查询失败，未新增风控${status?.errmsg ? `：${status.errmsg}` : ''}`);
    return false;
  }
  // Set by the checkbox and read after the dialog has closed. Nothing is drawn from it, so a plain
  // variable will do.
  let isSilent = false;
  const title = textOf(agreement['agree_title']);
  const mayTurnOff = Boolean(host.prefs.getPref('pbtradesettingctrl')['can_setting_pbtrade_popup']);
  const isSigned = await askToSign({
    ...{ title, className: 'AutoAdditionalOrderPopup', loading: '协议加载中' },
    ...{ notFound: '协议加载失败：', notSigned: '协议签署失败：', request: signer, consent: '我已阅读并同意' },
    fill: (text) => text,
    reserve: () => '',
    footer: mayTurnOff && (
      <NeverAgain
        onChange={(isOn) => {
          isSilent = isOn;
        }}
      />
    ),
  });
  // Leaves before the reminder is saved, so ticking the box and then cancelling has no effect.
  if (!isSigned) return false;
  if (isSilent) reminders.save(NEW_RULE, 'noLongerRemind', true);
  const contract = { id: signAgreement.newAddRisk, title, ver: textOf(agreement['agree_version']) };
  writeSignContractLog(contract, {
    // Not waited for: the rule form doesn't depend on the log entry.
    send: (funcid, params) => void api.callLBMAsync(funcid, params),
    ...{ sessionId: textOf(User.PB_GPARAMS.g_sessionid), userId: User.PB_USERINFO.uid },
  });
  return true;
}

/** Kept only with the signature. */
function NeverAgain({ onChange }: { onChange(isOn: boolean): void }) {
  // Needs its own state to draw the tick, because the variable that onChange sets in mayAdd causes
  // no new render.
  const [isOn, setOn] = useState(false);
  return (
    <Checkbox
      checked={isOn}
      onChange={(now) => {
        setOn(now);
        onChange(now);
      }}
    >
      不再提醒
    </Checkbox>
  );
}

const all = { value: FOR_ALL, label: '全部产品', isOwn: true };

/** Which products a rule counts for: all of them, or some. */
export function ProductScope({ value, onChange, disabled }: ProductScopeProps) {
  const chosen = splitList(value);
  // Products that the rule already has stay among the options even if they aren't offered. A
  // selection is written back from the picked options alone, so a product missing here would drop
  // out of the rule at the next change.
  const options = withUnknown(offeredProducts(ruleTables.products, chosen), chosen);
  return (
    <MultipleCombobox
      {...{ options, all }}
      value={value === FOR_ALL ? [all] : options.filter((one) => chosen.includes(one.value))}
      summary={productsText(value) || undefined}
      {...{ disabled, placeholder: '请选择产品' }}
      onSelect={(picked, isAll) => onChange(isAll ? FOR_ALL : picked.map((one) => one.value).join(','))}
    />
  );
}

interface ProductScopeProps {
  /**
   * Gets FOR_ALL or the picked ids joined by commas, such as 'P1,P2'. With nothing picked it is
   * '', which askForRule refuses.
   */
  value: string;
  onChange(ctrl_fund_pro: string): void;
  disabled?: boolean;
}

/**
 * The same limit as the name field in the rule panel; a change to one needs the other.
 */
const MOST_NAME = 50;

/**
 * The form shared by adding and copying. The two differ in the values they start with and in the
 * take that they pass in.
 */
function askForRule(title: string, value: NewRule, take: (given: NewRule) => string | Promise<string>): Promise<void> {
  return showPopup({
    title,
    value,
    draw: ({ summary, ctrl_fund_pro, status }, change) => (
      <>
        <FormRow label="风控名称">
          <TextField
            autoFocus
            value={summary}
            onChange={(event) => change({ summary: event.target.value.slice(0, MOST_NAME) })}
          />
        </FormRow>
        <FormRow label="产品范围">
          <ProductScope value={ctrl_fund_pro} onChange={(next) => change({ ctrl_fund_pro: next })} />
        </FormRow>
        <FormRow label="风控开关" group>
          <RadioGroup
            label="风控开关"
            value={status}
            options={[
              { value: riskStatus.on, label: '启用' },
              { value: riskStatus.off, label: '停用' },
            ]}
            onChange={(next) => change({ status: next })}
          />
        </FormRow>
      </>
    ),
    // Checks the fields first, so the caller's take can count on a name that isn't blank and on at
    // least one product.
    take(given) {
      if (!given.summary.trim()) return '请输入风控名称';
      return given.ctrl_fund_pro ? take(given) : '请选择风控产品';
    },
  });
}

/**
 * Belongs to the module, not to a component, so it holds for the buttons of all rows and for the
 * one above the list.
 */
let isAdding = false;

/** One at a time: a second click means the same. */
async function once(run: () => Promise<void>): Promise<void> {
  if (isAdding) return;
  isAdding = true;
  try {
    await run();
  } finally {
    // Also reached after a cancelled form or an error; without it no rule could be added or copied
    // until the page is loaded again.
    isAdding = false;
  }
}

export const addRule = (): Promise<void> =>
  once(async () => {
    // Comes first, so that nobody gives up edits or signs something only to learn that there is no
    // product to choose.
    if (!offeredProducts(ruleTables.products).length) return tell('校验不通过', '没有任何产品的新增风控权限');
    // The second question is asked only if the first was answered with yes.
    if (!(await riskRuleStore.mayLeave()) || !(await mayAdd())) return;
    await askForRule('新增风控', { summary: '', ctrl_fund_pro: '', status: riskStatus.on }, (given) => {
      riskRuleStore.add(given, ownOrgan());
      return '';
    });
  });

export const copyRule = ({ risk_id, summary }: RiskRow): Promise<void> =>
  once(async () => {
    // A copy is made from the rule's id, which an unsaved rule doesn't have yet.
    if (!risk_id) return tell('复制风控', '请先保存风控后再复制风控');
    if (!(await riskRuleStore.mayLeave())) return;
    // The name is carried over, but the products start out empty and have to be chosen for the
    // copy. If loading fails, the message goes back to the form.
    await askForRule('复制风控', { summary, ctrl_fund_pro: '', status: riskStatus.on }, async (given) =>
      (await riskRuleStore.copy(risk_id, given)) ? '' : '风控加载失败，未复制',
    );
  });

export function showRelated(): Promise<void> {
  // One object can serve for every new pair, because a change replaces the pair and doesn't write
  // into it.
  const blank: RelatedPair = { risk_id_1: '', risk_id_2: '' };
  const { relatedRisks: before } = riskRuleStore;
  // Only rules that the user may edit are offered for a new pair.
  const own = riskRuleStore.rows
    .filter(({ is_edit }) => is_edit)
    .map(({ risk_id, summary }) => ({ value: String(risk_id), label: `${risk_id} - ${summary}` }));
  // pairs of rules that are a colleague's aren't empty
  const options = withUnknown(
    own,
    before.flatMap(({ risk_id_1, risk_id_2 }) => [risk_id_1, risk_id_2]),
  );
  return showPopup({
    title: '关联风控设置',
    value: { pairs: before },
    // with and toSpliced give new arrays, so before keeps the pairs as they were when the popup
    // opened.
    draw: ({ pairs }, change) => (
      <div>
        {!pairs.length && <p>没有关联的风控。关联后，两条风控同时启停。</p>}
        {pairs.map((pair, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a pair has no name but its place
          <div key={at} className="related-pair">
            {(['risk_id_1', 'risk_id_2'] as const).map((name, side) => (
              <SingleCombobox
                key={name}
                options={options}
                value={pair[name]}
                placeholder={`关联风控${side + 1}`}
                aria-label={`关联风控${side + 1}`}
                onSelect={(id) => change({ pairs: pairs.with(at, { ...pair, [name]: id }) })}
              />
            ))}
            <Button kind="link" className="cut" onClick={() => change({ pairs: pairs.toSpliced(at, 1) })}>
              解除
            </Button>
          </div>
        ))}
        <Button size="s" onClick={() => change({ pairs: [...pairs, blank] })}>
          新增关联
        </Button>
      </div>
    ),
    // The first complaint is shown and nothing is stored. Results of '' and '' leave find with
    // undefined, and only then does relate get the new pairs together with the old ones.
    take: ({ pairs }) => pairs.map(checkRelated).find(Boolean) ?? riskRuleStore.relate(pairs, before),
  });
}
