import { protectSecrets, type sendChange } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, Loader } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { useRef, useState } from 'react';
import { formatLbminCtrlStyles } from '../../forms/common/ctrl-styles';
import type { FormBox } from '../../forms/common/form-box';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { Facts } from '../../forms/page/facts';
import { PagedGrid } from '../../forms/page/paged-grid';
import { type AdminDialogProps, Fault, openAdminDialog, saved, useSaving } from '../../page/admin-dialog';
import { getBusidate } from '../../page/admin-host';
import { askRows, change } from '../../page/requests';
import {
  type CounterData,
  clientFacts,
  clientKey,
  counterParams,
  filledBy,
  openFields,
  openParams,
  seatColumns,
  withoutClient,
} from '../common/open-account';
import './products.css';

const F = ADMIN_PAGE_LBM;
/** It leaves the page enciphered only. */
export const cipherOf = async (password: unknown): Promise<string> =>
  (await protectSecrets(['password'], textOf(password)))[0] ?? '';
const headers = Object.entries(seatColumns).map(([title, label]) => ({ title, label }));

/** Reads a client's account from its counter, and makes it one of the firm's. */
export function openAccount(brokerid: unknown, doAction: () => Promise<void>): void {
  openAdminDialog({ title: '账户开立', Dialog: OpenAccount, props: { brokerid }, doAction, width: 860 });
}

function OpenAccount({ brokerid, ...dialog }: { brokerid: unknown } & AdminDialogProps) {
  const box = useRef<FormBox>(null);
  const [templates] = useState(() => observable.box<readonly TradeRow[]>([], { deep: false }));
  const [counter, setCounter] = useState<CounterData>();
  const [isReading, setReading] = useState(false);
  const [notice, setNotice] = useState('');
  /** The client that the counter was asked about last. */
  const read = useRef('');
  const asked = useRef(0);
  /** With what the counter was asked when the password was left last. */
  const tried = useRef<string>(undefined);
  /** What a counter has put into the form, and of whom. */
  const told = useRef<{ client: string; filled: TradeRow }>(undefined);

  async function loadTemplates(broker: unknown): Promise<void> {
    if (!textOf(broker)) return runInAction(() => templates.set([]));
    const params = { brokerid: broker, type: '0', regorg: '', market: '', sno: '' };
    const { rows, fault } = await askRows(F.QUERY_ACCOUNT_TEMPLATE, params);
    if (textOf(box.current?.valueOf('brokerid')) !== textOf(broker)) return;
    runInAction(() => templates.set(rows));
    // another broker has others
    if (!rows.some(({ sno }) => textOf(sno) === textOf(box.current?.valueOf('sno')))) {
      box.current?.updateFormData({ sno: '' });
    }
    setNotice(fault && `账号模板加载失败：${fault}`);
  }

  const [fields] = useState(() =>
    openFields.map((field) => {
      const own = {
        ...field,
        ...(field.paramname === 'brokerid' && { onChange: (value: unknown) => void loadTemplates(value) }),
        ...(field.paramname === 'sno' && {
          getSelectOptions: () =>
            templates.get().map(({ sno, name }) => ({ value: textOf(sno), label: `${textOf(sno)} - ${textOf(name)}` })),
        }),
      };
      formatLbminCtrlStyles(own);
      return own;
    }),
  );

  /** One for all drawings: another one would load the templates again, and take away what has just been said. */
  const [hold] = useState(() => (form: FormBox | null) => {
    box.current = form;
    if (form && textOf(brokerid)) void loadTemplates(brokerid);
  });

  /**
   * One question after the other. The first that fails says why, and the kind of account can be chosen by hand. Answers why nothing
   * was read, or ''.
   */
  async function readCounter(): Promise<string> {
    const form = box.current!;
    const now = () => form.getFormParams(true, false);
    const turn = ++asked.current;
    const client = clientKey(now());
    setCounter(undefined);
    setNotice('');
    read.current = '';
    if (told.current && told.current.client !== client) {
      form.updateFormData(withoutClient(now(), told.current.filled, { opendate: getBusidate() }));
      told.current = undefined;
    }
    const typed = now();
    if (!textOf(typed['brokerid']) || !textOf(typed['trdpwd'])) {
      setReading(false);
      return '请输入经纪商和交易密码';
    }
    setReading(true);
    const params = counterParams({ ...typed, trdpwd: await cipherOf(typed['trdpwd']) });
    const accounts = await askRows(F.QUERY_COUNTER_FUND_ACCOUNT, params);
    // a wrong password is tried once: counters lock accounts
    const clients = accounts.fault ? accounts : await askRows(F.QUERY_COUNTER_CLIENT, params);
    const seats = clients.fault ? clients : await askRows(F.QUERY_COUNTER_SEATS, params);
    const changed = '账号信息在读取时已修改，请核对后再次确认';
    // asked again since, which is still on its way
    if (turn !== asked.current) return changed;
    setReading(false);
    // of another client by now
    if (clientKey(now()) !== client) return changed;
    read.current = client;
    const fault = [accounts, clients, seats].find((answer) => answer.fault)?.fault;
    if (fault) {
      setNotice(fault);
      form.setStyles('fundaccttype', { enabled: true });
      form.updateFormData({ fundaccttype: '' });
      return fault;
    }
    const found: CounterData = {
      ...{ account: accounts.rows[0] ?? {}, info: clients.rows[0] ?? {} },
      seats: seats.rows.map((row) => ({ ...row, kid: crypto.randomUUID() })),
    };
    setCounter(found);
    form.setStyles('fundaccttype', { enabled: !textOf(found.account['asset_type']) });
    const filled = filledBy(found);
    form.updateFormData(filled);
    told.current = { client, filled };
    return '';
  }

  /** Leaving the password untouched asks nothing: a wrong one would be tried again, and counters lock accounts. */
  function readOnce(): void {
    const typed = box.current?.getFormParams(true, false);
    const question = typed && JSON.stringify([clientKey(typed), typed['trdpwd']]);
    if (question === tried.current) return;
    tried.current = question;
    void readCounter();
  }

  async function open(add: typeof sendChange): Promise<string | undefined> {
    const form = box.current;
    if (!form) return undefined;
    const typed = form.getFormParams();
    // a number that was changed since has another client's name and seats beside it, and what the counter knows needn't be typed
    const isOther = read.current !== clientKey(typed);
    if (isOther && ['brokerid', 'sno', 'exfundacct', 'trdpwd'].every((name) => textOf(typed[name]))) {
      return (await readCounter()) || '已按修改后的账号重新读取柜台信息，请核对后再次确认';
    }
    if (!form.formVerify() || isOther) return undefined;
    const message = '没有读到柜台信息，开立的账号将没有股东席位，确定开户？';
    if (!counter && !(await confirm({ title: '账户开立', message }))) return undefined;
    const trdpwd = await cipherOf(typed['trdpwd']);
    if (!trdpwd) return '密码加密失败，未开户，请重试';
    return saved(change(F.OPEN_ACCOUNT, openParams({ ...typed, trdpwd }, counter?.seats ?? []), add), dialog.doAction);
  }
  // one place for all that is said: what was wrong with the client before is no news of this one
  useSaving(dialog, !isReading, async (add) => {
    const refusal = await open(add);
    if (refusal !== undefined) setNotice(refusal);
    return refusal;
  });

  return (
    <div className="open-account">
      <div onBlur={({ target }) => target instanceof HTMLInputElement && target.type === 'password' && readOnce()}>
        <ConfigableFormBox
          ref={hold}
          className="popup-box col-2"
          lbmin={fields}
          actiontype="3"
          initFormData={{ brokerid, opendate: getBusidate() }}
        />
      </div>
      {isReading && <Loader tip="正在读取柜台信息..." />}
      {notice && (
        <Fault>
          {notice}
          {!counter && !isReading && tried.current && (
            <Button size="s" onClick={() => void readCounter()}>
              重新读取
            </Button>
          )}
        </Fault>
      )}
      {counter && counter.seats.length > 0 && (
        <>
          <h3>股东席位信息</h3>
          <PagedGrid keyId="openAccountSeats" headers={headers} data={counter.seats} autoHidePagination />
          <Facts title="柜台客户信息" facts={clientFacts(counter)} />
        </>
      )}
    </div>
  );
}
