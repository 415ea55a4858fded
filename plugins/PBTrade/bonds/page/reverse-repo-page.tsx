/*
 * Shows the strategies for lending after the close in one of two shapes: a settings form with a
 * button to start, or a summary of what runs with a button to stop. The store's start decides
 * between them, and until the strategies are known a loader or the error with a refresh button
 * stands there instead. The form keeps nothing itself but writes each change to the store, because
 * launch and stop are called without arguments. The algorithm selection is an object of its own,
 * whose time span is kept in step with the trigger time here.
 */
import { WorkflowButton } from '@ob/renderer';
import { Dict, PriceMode, TimerAmountType, textOf } from '@ob/trade';
import { AssetSelect, Button, Checkbox, FormRow, Loader, NumberField, Select, TimeField } from '@ob/ui';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useMemo } from 'react';
import { algoParamsTold } from '../../algorithms/page/algo-selections';
import { AlgorithmField } from '../../algorithms/page/algorithm-field';
import { accountNames } from '../../confirm-popups/common/row-values';
import { tradeCacheStore } from '../../data/page/trade-data';
import { amountTypeOf, amountTypes, BSFLAG, type ReverseRepoValues, triggerSummary } from '../common/reverse-repo';
import { lendingAccounts, repos, spanFrom, reverseRepoStore as store, strategyAlgorithm } from './reverse-repo-desk';
import './reverse-repo.css';

const texts: Readonly<Record<string, string>> = Dict.price_mode;
/**
 * The labels come from the same dictionary as the texts of the summary, so a mode has one name
 * before and after the start.
 */
const modes = [PriceMode.LIMIT_PRICE, PriceMode.FOLLOW_PRICE].map((value) => ({ value, label: textOf(texts[value]) }));
const types = Object.entries(Dict.bondPriceType).map(([value, label]) => ({ value, label }));

/** Idle money is lent each day after the close: how, and whether that is on. */
export const ReverseRepoPage = observer(function ReverseRepoPage() {
  const { isKnown, start, loading, errorMsg, errorField, values } = store;
  // Reads anew on each mount, also when the store still knows the strategies from an earlier
  // visit.
  useEffect(() => void store.load(), []);
  // the next user's are asked for, too
  const isMissing = !isKnown && !loading && !errorMsg;
  // An error keeps isMissing false, so a failed load isn't repeated without end; the refresh
  // button is the way on from there.
  useEffect(() => {
    if (isMissing) void store.load();
  }, [isMissing]);
  const { trigger_time } = values;
  useEffect(
    () =>
      runInAction(() => {
        // Each edit of the trigger time moves the start of the span, while its end stays at
        // BONDS_CLOSE. The action is needed because an effect runs outside of any.
        strategyAlgorithm.algorithms.span = spanFrom(trigger_time);
      }),
    [trigger_time],
  );
  if (!isKnown) {
    return errorMsg ? (
      <div className="reverse-repo">
        <p className="reverse-repo-fault" role="alert">
          {errorMsg}
        </p>
        <Button onClick={() => void store.load()}>刷新</Button>
      </div>
    ) : (
      <Loader tip="逆回购策略加载中" />
    );
  }
  // While strategies run, the workflow button is disabled. Before that it asks for markets 0 and 1
  // as long as no repo is chosen, and then just for the market of the chosen one.
  return (
    <div className="reverse-repo">
      {start ? <ReverseRepoSettingsForm /> : <ReverseRepoTriggerTable />}
      <footer>
        <span className="reverse-repo-fault" role="alert" data-field={errorField}>
          {errorMsg}
        </span>
        <WorkflowButton
          {...{ tradeType: 'reverserepo', isShowTips: true, isInPopup: true, disabled: !start, isUseAllAssets: false }}
          getAssets={() => values.fundArr.map((projectid) => ({ projectid }))}
          getBsflags={() => BSFLAG}
          getMarkets={() => values.stkcode?.market ?? '0,1'}
        />
        <Button
          kind={start ? 'main' : 'danger'}
          busy={loading}
          onClick={() => void (start ? store.launch() : store.stop())}
        >
          {start ? '启用' : '停用'}
        </Button>
      </footer>
    </div>
  );
});

/**
 * The price mode decides which fields appear: a limit price asks for the price itself, a following
 * price for its type and a lower bound that may stay empty. The whole fieldset is disabled while
 * the store is loading, so nothing is edited under a running request.
 */
const ReverseRepoSettingsForm = observer(function ReverseRepoSettingsForm() {
  const { values, errorField, loading } = store;
  const set = (change: Partial<ReverseRepoValues>) => store.set(change);
  // Read once per mount, so repos that reach the cache later are offered when the form is mounted
  // again. The value must be built just as the one given to the select below, or the chosen repo
  // wouldn't show; onChange finds the repo by it.
  const offered = useMemo(
    () =>
      repos().map((repo) => ({ value: `${repo.market}:${repo.stkcode}`, label: `${repo.stkcode} ${repo.name}`, repo })),
    [],
  );
  // Held as text, because fundArr holds text and the filter compares text. The hint counts against
  // its size: two chosen of five that may lend reads 2 / 5.
  const accounts = useMemo(() => new Set(lendingAccounts().map(({ projectid }) => textOf(projectid))), []);
  const { stkcode, amttype, amt, popup_confirm } = values;
  // The select writes pricetype but shows the store's priceMode, and the price fields follow the
  // latter. They do so also when isQXAlgo hides the select.
  const mode = store.priceMode;
  // Sets label and unit of the amount field. A text is kept for each amount type, so switching to
  // another type and back brings back what was typed. The field is keyed by the type and thus
  // mounted anew on a switch; it takes 2 decimals for a ratio and none otherwise.
  const amount = amountTypeOf(amttype);
  // The store names one wrong field at a time, so at most one is marked.
  const isWrong = (field: keyof ReverseRepoValues) => errorField === field;
  return (
    <fieldset className="setting-rows" disabled={loading}>
      <FormRow label="触发时间" group hint="每个交易日到时触发，逆回购交易至15:30">
        <TimeField
          aria-label="触发时间"
          value={values.trigger_time}
          invalid={isWrong('trigger_time')}
          onChange={(time) => set({ trigger_time: time })}
        />
      </FormRow>
      <FormRow label="产品/账户" group hint={`已选 ${values.fundArr.length} / ${accounts.size}`}>
        <AssetSelect
          isMulti
          aria-label="产品/账户"
          invalid={isWrong('fundArr')}
          onFilter={({ projectid }) => accounts.has(textOf(projectid))}
          value={values.fundArr.map((id) => ({ value: Number(id), label: id }))}
          onSelect={(chosen) => set({ fundArr: chosen.map(({ value }) => textOf(value)) })}
        />
      </FormRow>
      <FormRow label="逆回购代码">
        <Select
          aria-label="逆回购代码"
          placeholder="请选择逆回购代码"
          options={offered}
          value={stkcode ? `${stkcode.market}:${stkcode.stkcode}` : ''}
          invalid={isWrong('stkcode')}
          onChange={(chosen) => set({ stkcode: offered.find(({ value }) => value === chosen)?.repo })}
        />
      </FormRow>
      {!strategyAlgorithm.isQXAlgo && (
        <FormRow label="价格模式">
          <Select aria-label="价格模式" options={modes} value={mode} onChange={(pricetype) => set({ pricetype })} />
        </FormRow>
      )}
      {mode === PriceMode.LIMIT_PRICE && (
        <FormRow label="逆回购价格">
          <NumberField
            aria-label="逆回购价格"
            decimals={3}
            unit="%"
            value={values.price}
            invalid={isWrong('price')}
            onChange={(price) => set({ price })}
          />
        </FormRow>
      )}
      {mode === PriceMode.FOLLOW_PRICE && (
        <>
          <FormRow label="价格类型">
            <Select
              aria-label="价格类型"
              options={types}
              value={values.subpricetype}
              onChange={(subpricetype) => set({ subpricetype })}
            />
          </FormRow>
          <FormRow label="价格保护" hint="委托价格不低于此价，可不填">
            <NumberField
              aria-label="价格保护"
              refusedAs="0"
              decimals={3}
              unit="%"
              value={values.price_protect}
              invalid={isWrong('price_protect')}
              onChange={(price_protect) => set({ price_protect })}
            />
          </FormRow>
        </>
      )}
      <FormRow label="金额类型">
        <Select
          aria-label="金额类型"
          options={amountTypes}
          value={amttype}
          onChange={(next) => set({ amttype: next })}
        />
      </FormRow>
      <FormRow label={amount.field} hint="每个账户">
        <NumberField
          key={amttype}
          aria-label={amount.field}
          decimals={amttype === TimerAmountType.ratio ? 2 : 0}
          unit={amount.unit}
          value={amt[amttype] ?? ''}
          invalid={isWrong('amt')}
          onChange={(text) => set({ amt: { ...amt, [amttype]: text } })}
        />
      </FormRow>
      <FormRow label="确认弹窗" group hint={popup_confirm ? '触发后由您确认下单' : '触发后直接下单，不再询问'}>
        <Checkbox checked={popup_confirm} onChange={(isOn) => set({ popup_confirm: isOn })}>
          触发时弹窗确认
        </Checkbox>
      </FormRow>
      <AlgorithmField selection={strategyAlgorithm} />
    </fieldset>
  );
});

/** What runs. */
const ReverseRepoTriggerTable = observer(function ReverseRepoTriggerTable() {
  const { stopList } = store;
  // The algorithm part is read from the first strategy alone, while the summary gets the whole
  // list. With an empty list the row is an empty object, and isAlgorithmic comes out false.
  const [row = {}] = stopList;
  // Without either name the text is empty, so no lone slash is shown. With fundname A and an empty
  // projectname it is A/.
  const accountName = (projectid: unknown) => {
    const { fundname, projectname } = accountNames(tradeCacheStore, projectid);
    return fundname || projectname ? `${fundname}/${projectname}` : '';
  };
  const lines = triggerSummary(stopList, { accountName, modes: texts, types: Dict.bondPriceType });
  // Takes both an id above 0 and parameters: a row with id 12 but an empty parameter text is shown
  // without the algorithm part.
  const isAlgorithmic = Number(row['algo_strategy_id']) > 0 && textOf(row['algo_param_value']) !== '';
  // The row names these fields differently from what algoParamsTold takes, so they are renamed on
  // the way.
  const params = isAlgorithmic
    ? algoParamsTold({
        strategy_id: row['algo_strategy_id'],
        paramvaluestk: row['algo_param_value'],
        pricemode: row['pricetype'],
      })
    : [];
  return (
    <div className="trigger-summary">
      <dl>
        {lines.map(({ label, value }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {isAlgorithmic && (
        <dl>
          <div>
            <dt>已选</dt>
            <dd className="qxalgo">Quorvex算法</dd>
          </div>
          {params.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  );
});
