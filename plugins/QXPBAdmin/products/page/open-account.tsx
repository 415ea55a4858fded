import { protectSecrets } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Loader } from '@ob/ui';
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

  async function loadTemplates(broker: unknown): Promise<void> {
    if (!textOf(broker)) return runInAction(() => templates.set([]));
    const params = { brokerid: broker, type: '0', regorg: '', market: '', sno: '' };
    const { rows, fault } = await askRows(F.QUERY_ACCOUNT_TEMPLATE, params);
    if (textOf(box.current?.valueOf('brokerid')) !== textOf(broker)) return;
    runInAction(() => templates.set(rows));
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

  /** One question after the other. The first that fails says why, and the kind of account can be chosen by hand. */
  async function readCounter(): Promise<void> {
    const form = box.current!;
    const typed = form.getFormParams(true, false);
    setCounter(undefined);
    setNotice('');
    read.current = '';
    if (!textOf(typed['brokerid']) || !textOf(typed['trdpwd'])) return;
    setReading(true);
    const params = counterParams({ ...typed, trdpwd: await cipherOf(typed['trdpwd']) });
    const accounts = await askRows(F.QUERY_COUNTER_FUND_ACCOUNT, params);
    const clients = await askRows(F.QUERY_COUNTER_CLIENT, params);
    const seats = await askRows(F.QUERY_COUNTER_SEATS, params);
    setReading(false);
    // of another client by now
    if (clientKey(form.getFormParams(true, false)) !== clientKey(typed)) return;
    read.current = clientKey(typed);
    const fault = [accounts, clients, seats].find((answer) => answer.fault)?.fault;
    if (fault) {
      setNotice(fault);
      form.setStyles('fundaccttype', { enabled: true });
      form.updateFormData({ fundaccttype: '' });
      return;
    }
    const found: CounterData = {
      ...{ account: accounts.rows[0] ?? {}, info: clients.rows[0] ?? {} },
      seats: seats.rows.map((row) => ({ ...row, kid: crypto.randomUUID() })),
    };
    setCounter(found);
    form.setStyles('fundaccttype', { enabled: !textOf(found.account['asset_type']) });
    form.updateFormData(filledBy(found));
  }

  const fault = useSaving(dialog, !isReading, async () => {
    const form = box.current;
    if (!form?.formVerify()) return undefined;
    const typed = form.getFormParams();
    // a number that was changed since has another client's name and seats beside it
    if (read.current !== clientKey(typed)) {
      await readCounter();
      return '已按修改后的账号重新读取柜台信息，请核对后再次确认';
    }
    const trdpwd = await cipherOf(typed['trdpwd']);
    if (!trdpwd) return '密码加密失败，未开户，请重试';
    return saved(change(F.OPEN_ACCOUNT, openParams({ ...typed, trdpwd }, counter?.seats ?? [])), dialog.doAction);
  });

  return (
    <div className="open-account">
      <div
        onBlur={({ target }) => target instanceof HTMLInputElement && target.type === 'password' && void readCounter()}
      >
        <ConfigableFormBox
          ref={(form) => {
            const isFirst = !box.current && form;
            box.current = form;
            if (isFirst && textOf(brokerid)) void loadTemplates(brokerid);
          }}
          className="popup-box col-2"
          lbmin={fields}
          actiontype="3"
          initFormData={{ brokerid, opendate: getBusidate() }}
        />
      </div>
      {isReading && <Loader tip="正在读取柜台信息..." />}
      {(notice || fault) && <Fault>{fault || notice}</Fault>}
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
