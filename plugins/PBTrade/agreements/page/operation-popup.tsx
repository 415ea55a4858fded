import { CacheStore, vaildNextFlow } from '@ob/renderer';
import { isReitsStkType, PB_LBM, systemClock, type TradeRow, textOf } from '@ob/trade';
import {
  BondStockField,
  Button,
  type ControlProps,
  confirm,
  FormView,
  Icon,
  type OpenPopup,
  Popup,
  toast,
} from '@ob/ui';
import { autorun, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useState } from 'react';
import { trying } from '../../confirm-popups/common/risk-trial';
import { TransferButton } from '../../confirm-popups/page/confirm-content';
import { VerdictLine } from '../../confirm-popups/page/declared-question';
import { canTryRisk } from '../../confirm-popups/page/risk-setting';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { PartnerInput } from '../../platforms/page/address-book';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { AgreementBusiness } from '../common/businesses';
import type { ContractOperation, Fact } from '../common/operation';
import { OperationForm, type OperationHost } from '../common/operation-form';
import { formatRepoOpValue } from '../common/units';
import { PledgeField, pledgeable } from './pledge-field';
import { repoCalc, today } from './repo-calc';
import './operation-popup.css';

const hostOf = (business: AgreementBusiness): OperationHost => ({
  ...{ clock: systemClock, rules: business.rules(orderRulesRegistry.bond) },
  bond: (market, stkcode) => tradeCacheStore.bond(market, stkcode) as TradeRow | undefined,
  ask: (title, message) => confirm({ title, message: <span className="rate-warning">{message}</span> }),
  vaildNextFlow: (projectid, bsflag, market) => vaildNextFlow([{ projectid }], bsflag, market),
});

/** Asks what an operation needs, sends it, and stays until it is known what became of it. Answers whether it is out. */
export function operate(
  business: AgreementBusiness,
  operation: ContractOperation,
  contract: TradeRow,
): Promise<boolean> {
  const stock = tradeCacheStore.stock(textOf(contract['market']), textOf(contract['stkcode']));
  const unit = isReitsStkType(stock?.stktype ?? '') ? '份' : '张';
  const { tradeCalendar: calendar } = CacheStore.data;
  const desk = { contract, calendar, unit, calc: repoCalc, today: today() };
  const model = new OperationForm(business, operation, desk, hostOf(business));
  if (model.form.has('impawn_list')) void loadPledge(model, contract);
  return new Promise((resolve) => {
    const isDone = () => model.outcome?.state === 'done';
    const popup: OpenPopup = Popup.show({
      ...{ title: operation.caption, modal: true, className: 'repurchase-btnhandler-popup', style: { width: 860 } },
      ...{ buttons: [...business.buttons], content: <Operation model={model} />, footer: <Footer model={model} /> },
      async onBtnClick(press) {
        if (press === 1) return true;
        await model.form.submit();
        return isDone();
      },
      // who wants to leave while it is on its way would take it for given up
      popupClosing: () => model.form.isSubmitting && !isDone(),
      popupWillClose() {
        stop();
        resolve(isDone());
      },
    });
    const stop = autorun(() => {
      popup.setOkBtnDisabled(!model.canSend);
      // Enter in a field, or an answer that came late
      if (isDone() && !popup.isClosed) popup.close();
    });
    if (popup.isClosed) resolve(false);
  }).then((isDone) => {
    if (isDone) toast({ type: 'success', content: `${operation.caption}申报已提交，等待对手方处理` });
    return isDone as boolean;
  });
}

async function loadPledge(model: OperationForm, { trddate, hs_contract_id, projectid }: TradeRow): Promise<void> {
  const question = { clear_date: trddate, sno: hs_contract_id, projectid };
  const { errcode, errmsg, data } = await ask(PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO, question);
  if (errcode) toast({ type: 'error', content: `合约质押券读取失败：${errmsg}` });
  else runInAction(() => (model.pledged = data));
}

interface OperationProps {
  model: OperationForm;
}

const Operation = observer(function Operation({ model }: OperationProps) {
  const { operation, form, terms, warning, verdict, business } = model;
  const market = textOf(model.desk.contract['market']);
  const [controls] = useState(() => controlsOf(model, market));
  const rows = form.fields.map(({ name, kind }) => (kind === 'pledge' ? { fields: [name], span: 2 } : name));
  return (
    <div className="contract-operation">
      <Facts {...{ terms, market, facts: operation.facts }} />
      <FormView
        form={form}
        name={`${business.type}.${operation.name}`}
        {...{ rows, controls }}
        columns={2}
        oneMessage
      />
      {operation.results && <Facts {...{ terms, market, facts: operation.results }} />}
      <div className="say" role="status">
        {form.isSubmitting ? (
          '正在提交，等待应答…'
        ) : warning && !form.errorMsg ? (
          <span className="warning">
            <Icon name="warning" size={14} /> {warning}
          </span>
        ) : verdict ? (
          <VerdictLine verdict={verdict} />
        ) : (
          operation.notice
        )}
      </div>
    </div>
  );
});

function Facts({ facts, terms, market }: { facts: readonly Fact[]; terms: TradeRow; market: string }) {
  return (
    <dl>
      {facts.map(([field, label, unit]) => {
        const text = formatRepoOpValue(field, terms[field], market);
        return (
          <div key={field}>
            <dt>{label}</dt>
            <dd title={text}>
              {text}
              {unit && text !== '-' && <small>{unit}</small>}
            </dd>
          </div>
        );
      })}
    </dl>
  );
}

function controlsOf(model: OperationForm, market: string) {
  const search = pledgeable(market);
  const side = {
    ...{ known: model.business.partner, market },
    valueOf: (name: string) => model.input[name],
    take: (values: Readonly<Record<string, string>>) => model.choose(values),
  };
  return {
    bond: (field: Omit<ComponentProps<typeof BondStockField>, 'search'>) => (
      <BondStockField {...field} search={search} />
    ),
    pledge: observer((field: Omit<ComponentProps<typeof PledgeField>, 'pledged'>) => (
      <PledgeField {...field} pledged={model.pledged} />
    )),
    partner: (field: ControlProps<string>) => <PartnerInput {...field} side={side} />,
  };
}

const Footer = observer(function Footer({ model }: OperationProps) {
  const { projectid, market, bsFlag: bsflag } = model.input;
  const isTried = model.operation.isTried && canTryRisk([projectid]);
  return (
    <>
      <TransferButton rows={[{ projectid, market, bsflag }]} />
      {isTried && (
        <Button kind="link" disabled={!model.canTry || model.verdict === trying} onClick={() => void model.tryRisk()}>
          风控试算
        </Button>
      )}
    </>
  );
});
