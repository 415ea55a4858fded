import { PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, toast } from '@ob/ui';
import { RecordScreen, recordPage } from '../../page/record-list';
import { openRecord } from '../../page/record-popup';
import { rowButtons } from '../../page/row-buttons';
import { freeAccountEdit, freeAccountList, offeredAccounts } from '../common/free-accounts';
import { accountHost } from './account-host';

async function edit(row?: TradeRow): Promise<void> {
  const title = row ? '编辑免密账号' : '新增免密账号';
  const offered = row ? [] : await offeredAccounts(accountHost).catch(({ message }: Error) => message);
  if (typeof offered === 'string') {
    void confirm({ title, message: `可新增的账号查询失败：${offered}`, cancelText: '' });
    return;
  }
  openRecord({
    ...{ title, edit: freeAccountEdit(accountHost, offered, row), caption: 120, buttons: ['保存', '关闭'] },
    saved: () => accounts().reload(),
  });
}

async function remove(row: TradeRow): Promise<void> {
  const message = `确认删除免密账号？${textOf(row['PBAccout'])}`;
  if (!(await confirm({ title: '提示', message }))) return;
  const params = { action: 'D', fundacct: row['fundacct'] };
  const { errcode, errmsg } = await accountHost.ask(PB_LBM.CMBL_LOGINNOPASSWD, params, false);
  if (errcode) void confirm({ title: '提示', message: errmsg, cancelText: '' });
  else toast({ type: 'success', content: '删除成功' });
  accounts().reload();
}

const accounts = () =>
  recordPage('free-accout-gird', () =>
    freeAccountList(accountHost, (row) =>
      rowButtons([
        { label: '编辑', run: () => void edit(row) },
        { label: '删除', run: () => void remove(row), isDanger: true },
      ]),
    ),
  );

/** Accounts that agents trade without their passwords. */
export default function FreeAccounts() {
  const tools = (
    <Button size="s" kind="main" onClick={() => void edit()}>
      新增
    </Button>
  );
  return <RecordScreen page={accounts()} tools={tools} />;
}
