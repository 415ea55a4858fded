import { agCacheStore, type MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type GridColumn, type TradeRow, textOf } from '@ob/trade';
import { Button, ShowMessageBox } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import type { LbminField } from '../../forms/common/definitions';
import { fieldOf, orNothing } from '../../forms/common/written-field';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { PagedGrid, type PagedGridHandle } from '../../forms/page/paged-grid';
import { dictionaries } from '../../page/admin-host';
import { changeRecord } from '../../page/change-record';
import { askRows } from '../../page/requests';
import { useRows } from '../../page/use-rows';
import { gradesOf } from '../../users/common/user-fields';

const states = '0|正常;1|停用';
const required = { allownull: '0' } as const;

const searched = [
  fieldOf('orgid', '机构', { dictitem: '@org', ctrltype: '5' }),
  fieldOf('orgname', '机构名称'),
  fieldOf('status', '状态', { dictitem: states, ...orNothing('全部') }),
];
const elements = [
  ...[fieldOf('contact', '联系人', { datalen: 20 }), fieldOf('phone', '联系电话', { datalen: 20 })],
  ...[fieldOf('email', '电子邮箱'), fieldOf('licenceno', '许可证号', { datalen: 30 })],
  fieldOf('address', '办公地址', { ctrltype: 'm', datalen: 120 }),
];
const columns: readonly GridColumn[] = [
  { title: 'orgid', label: '机构编号', width: 90 },
  { title: 'orgname', label: '机构名称', width: 170 },
  { title: 'orglongname', label: '机构全称', width: 240 },
  { title: 'parentorgid', label: '上级机构', width: 170 },
  { title: 'roleid', label: '机构角色', width: 130 },
  { title: 'contact', label: '联系人', width: 90 },
  { title: 'phone', label: '联系电话', width: 120 },
  { title: 'status', label: '状态', width: 70 },
];

/** The firm's organisations. */
export default function OrgManager({ isShown }: MenuPageProps) {
  const { rows, isLoading, fault, ask } = useRows(ADMIN_PAGE_LBM.SYS_ORG_INFO);
  const [roles, setRoles] = useState('');
  const [asked, setAsked] = useState<TradeRow>({});
  const grid = useRef<PagedGridHandle>(null);
  useEffect(() => {
    if (isShown) void loadRoles().then((loaded) => loaded !== undefined && setRoles(loaded));
  }, [isShown]);
  useEffect(() => void ask(), [ask]);

  const records: readonly LbminField[] = [
    fieldOf('orgname', '机构名称', required),
    fieldOf('orglongname', '机构全称', { datalen: 120 }),
    fieldOf('parentorgid', '上级机构', { dictitem: '@org', ...orNothing('无上级机构') }),
    // who doesn't know the roles leaves them as they are
    ...(roles ? [fieldOf('roleid', '机构角色', { dictitem: roles, ...orNothing('无') })] : []),
    fieldOf('status', '状态', { ...required, dictitem: states, defaultvalue: '0' }),
  ];
  const viewOf = (row: TradeRow): TradeRow => ({
    ...row,
    parentorgid: named('@org', row['parentorgid']),
    roleid: dictionaries.getDictSubItemName(roles, row['roleid']) || textOf(row['roleid']),
    status: dictionaries.getDictSubItemName(states, row['status']),
  });

  async function change(title: string, action: 'A' | 'U' | 'D', fields: readonly LbminField[] = []): Promise<void> {
    const row = action === 'A' ? undefined : grid.current?.getFocusRow(true)?.row;
    if (action !== 'A' && !row) return;
    const isDone = await changeRecord({
      ...{ title, action, fields, row, funcid: ADMIN_PAGE_LBM.SYS_ORG_MODIFY },
      ...(row && {
        params: { orgid: row['orgid'], version: row['version'] },
        subject: `(${textOf(row['orgid'])}) ${textOf(row['orgname'])}`,
      }),
    });
    // others may have changed it meanwhile, also when this was refused
    await Promise.all([ask(asked), isDone && agCacheStore.getCacheConfigData(['@org'], true)]);
  }

  return (
    <div className="universal-query">
      <div className="universal-page">
        <ConfigableFormBox
          className="search-box col-4"
          lbmin={searched}
          actiontype="1"
          isShowBtn
          isLoading={isLoading}
          onBtnClick={(params) => {
            setAsked(params);
            return ask(params);
          }}
        />
        <PagedGrid
          ref={grid}
          keyId="OrgManager"
          headers={columns}
          data={rows.map((row) => ({ ...row, kid: textOf(row['orgid']) }))}
          isLoading={isLoading}
          stale={fault && `刷新失败，列表可能已过时：${fault}`}
          gridConfig={{ dataForRow: viewOf }}
          gridProps={{ onDblClick: () => void change('修改机构', 'U', records) }}
        />
        <footer className="page-actions">
          <Button disabled={isLoading} onClick={() => void ask(asked)}>
            刷新
          </Button>
          <Button className="bg-blue" disabled={isLoading} onClick={() => void change('机构要素维护', 'U', elements)}>
            机构要素维护
          </Button>
          <Button
            className="bg-green"
            disabled={isLoading}
            onClick={() =>
              void change('增加机构', 'A', [fieldOf('orgid', '机构编号', { ...required, datalen: 6 }), ...records])
            }
          >
            增加
          </Button>
          <Button className="bg-blue" disabled={isLoading} onClick={() => void change('修改机构', 'U', records)}>
            修改
          </Button>
          <Button className="bg-red" disabled={isLoading} onClick={() => void change('删除机构', 'D')}>
            删除
          </Button>
        </footer>
      </div>
    </div>
  );
}

const named = (table: string, code: unknown): string => {
  const name = dictionaries.getDictSubItemName(table, code);
  return name ? `(${textOf(code)}) ${name}` : textOf(code);
};

/** Roles that organisations can have, as a list to choose from. Nothing when they aren't known. */
async function loadRoles(): Promise<string | undefined> {
  const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_ROLES, { roleid: 0, role_categorys: 1 });
  if (fault) return void ShowMessageBox('提示', `机构角色加载失败：${fault}`);
  return gradesOf(rows)
    .map(({ value, label }) => `${value}|${label}`)
    .join(';');
}
