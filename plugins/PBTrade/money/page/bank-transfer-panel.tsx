/*
 * Draws the form for moving money between a bank account and a product account, with a bank
 * balance query below it. One transfer object, made once per mounted panel, holds what both forms
 * show and take: clicks and typing call its methods, and the observers redraw from its fields. The
 * panel loads it when shown and tells it to leave when hidden or unmounted. Both forms hand a
 * submit to that object and use what it returns to decide whether an input gets the focus.
 */
import { BankTransferDirection } from '@ob/trade';
import { Button, FormRow, Loader, NumberField, RadioGroup, Select } from '@ob/ui';
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { shownAmount } from '../common/amounts';
import { type BankTransfer, bankOption, directions } from '../common/bank-transfer';
import { KeptPassword } from './kept-password';
import { createBankTransfer, type PanelPlace } from './money-host';
import { Tip } from './tip';
import './money.css';

export interface BankTransferPanelProps {
  label: string;
  /**
   * Set when the panel stands in a dialog; the settings page gives none.
   */
  closePopup?: (() => void) | undefined;
  /**
   * Left out means shown. A page that stays mounted while another is in front passes false, which
   * stops loading and makes the transfer leave.
   */
  isShown?: boolean;
}

/**
 * A held Enter fires keydown again and again with repeat set, so only the first press runs the
 * action and one long press can't submit twice.
 */
export const onEnter = (run: () => void) => (event: KeyboardEvent) => {
  if (event.key === 'Enter' && !event.repeat) run();
};

/** Money from a bank and back, and what is there. */
export const BankTransferPanel = observer(function BankTransferPanel(props: BankTransferPanelProps) {
  const { label, closePopup, isShown = true } = props;
  // One mutable object for the life of the panel. The notices of the transfer read it later, so it
  // has to stay the same object; changing it draws nothing.
  const [place] = useState<PanelPlace>(() => ({ isOpen: false }));
  const [transfer] = useState(() => createBankTransfer(place));
  useEffect(() => {
    if (!isShown) return;
    place.isOpen = true;
    const load = () => void transfer.load();
    load();
    // Loads again when the accounts change while the panel is shown. The first load is called by
    // hand above, because a reaction doesn't run for its starting value.
    const stop = reaction(() => transfer.accountIds, load);
    // Runs on hiding as well as on unmounting. With isOpen false, a result that comes afterwards
    // is told as a notice that doesn't block the user.
    return () => {
      stop();
      place.isOpen = false;
      transfer.leave();
    };
  }, [transfer, place, isShown]);
  // Kept apart from the loading effect: a parent that passes a new function on each draw would
  // otherwise make the transfer leave and load again each time.
  useEffect(() => {
    place.close = closePopup;
  }, [place, closePopup]);
  // Has to come after the hooks, which React needs in the same order on each draw. The forms are
  // unmounted meanwhile; their values are in the transfer.
  if (transfer.isLoading) return <Loader tip="正在查询银行账户..." />;
  return (
    <section className="money-panel" aria-label={label}>
      {transfer.missing > 0 && (
        <p className="missing" role="alert">
          {transfer.missing}个账户的银行信息查询失败，未列出
          <Button kind="link" onClick={() => void transfer.load()}>
            重新查询
          </Button>
        </p>
      )}
      <TransferForm {...{ transfer }} />
      <h3>银行余额查询</h3>
      <BalanceForm {...{ transfer }} />
    </section>
  );
});

const TransferForm = observer(function TransferForm({ transfer }: { transfer: BankTransfer }) {
  const fields = { amount: useRef<HTMLInputElement>(null), password: useRef<HTMLInputElement>(null) };
  // Decides which account row comes first, whose password is asked for, and whether the button for
  // the full amount is there. Into securities, the bank row stands first, so the source is always
  // above the target.
  const isIn = transfer.direction === BankTransferDirection.toSecurities;
  // The answer names the input that needs the user, 'amount' or 'password', and is a key of
  // fields. Nothing named, nothing focused.
  const send = () => {
    const at = transfer.clickTransfer();
    if (at) fields[at].current?.focus();
  };
  // The key lets React move this row when the direction turns, instead of building it anew in the
  // other place.
  const bank = (
    <FormRow key="bank" label="银行账户">
      <Select
        placeholder="请选择银行账户"
        options={transfer.banks}
        value={transfer.entryId}
        onChange={(id) => transfer.chooseBank(id)}
      />
    </FormRow>
  );
  const product = (
    <FormRow key="product" label="产品账户">
      <Select
        placeholder="请选择产品账户"
        options={transfer.products}
        value={transfer.projectid}
        onChange={(projectid) => transfer.chooseProduct(projectid)}
      />
      <span className="beside">{transfer.selectedFund}</span>
    </FormRow>
  );
  return (
    <div className="setting-rows">
      <FormRow label="转账方向" group>
        <RadioGroup
          joined
          label="转账方向"
          options={directions}
          value={transfer.direction}
          onChange={(direction) => transfer.turn(direction)}
        />
      </FormRow>
      {isIn ? [bank, product] : [product, bank]}
      <FormRow label="转账金额">
        <NumberField
          ref={fields.amount}
          className="amount"
          decimals={2}
          value={transfer.amount}
          onFocus={(event) => event.target.select()}
          onChange={(amount) => transfer.changeAmount(amount)}
          unit="元"
        />
        {!isIn && (
          <>
            <Button size="s" disabled={transfer.fetchable === undefined} onClick={() => transfer.takeAll()}>
              全部
            </Button>
            <span className="beside">可转余额 {shownAmount(transfer.fetchable)}</span>
          </>
        )}
      </FormRow>
      <FormRow label={isIn ? '银行密码' : '资金密码'}>
        <KeptPassword
          field={fields.password}
          placeholder={isIn ? '6位数字' : '6至8位数字'}
          value={transfer.password}
          onType={(text) => transfer.typePassword(text)}
          onKeyDown={onEnter(send)}
        />
        <Button kind="main" busy={transfer.isRunning} onClick={send}>
          {transfer.isRunning ? '转账中' : '转账'}
        </Button>
      </FormRow>
      <Tip text={transfer.tip} />
    </div>
  );
});

const BalanceForm = observer(function BalanceForm({ transfer }: { transfer: BankTransfer }) {
  const password = useRef<HTMLInputElement>(null);
  // Here the answer is a plain yes or no, since the password is the only input that can be
  // focused.
  const ask = () => {
    if (transfer.queryBankAcount()) password.current?.focus();
  };
  return (
    <div className="setting-rows">
      <FormRow label="查询账户">
        <Select
          placeholder="请选择银行账户"
          options={transfer.entries.map(bankOption)}
          value={transfer.queried}
          onChange={(id) => transfer.chooseQueried(id)}
        />
        <output aria-label="银行余额">
          {transfer.currency} <b>{shownAmount(transfer.balance)}</b>
        </output>
      </FormRow>
      <FormRow label="查询密码">
        <KeptPassword
          field={password}
          placeholder="6位银行密码"
          value={transfer.queryPassword}
          onType={(text) => transfer.typeQueryPassword(text)}
          onKeyDown={onEnter(ask)}
        />
        <Button busy={transfer.isQuerying} onClick={ask}>
          {transfer.isQuerying ? '查询中' : '查询余额'}
        </Button>
      </FormRow>
      <Tip text={transfer.queryTip} isSuccess={transfer.isQuerySuccess} />
    </div>
  );
});
