/*
 * Two dialogs set which organisations a role or a user may or may not see. The wrappers supply the
 * wording, the key of whose access it is and a pair of request numbers; one shared component reads
 * the stored row, lays unsaved edits over it and writes the result. What is sent is a mode, '0' to
 * allow the ticked organisations or '1' to forbid them, with their ids joined by commas.
 */
import { ADMIN_PAGE_LBM, splitList, type TradeRow, textOf } from '@ob/trade';
import { RadioGroup } from '@ob/ui';
import { type ReactNode, useEffect, useState } from 'react';
import { type Checked, nodesOf, tick } from '../../forms/common/check-tree';
import { AdminTree } from '../../forms/page/admin-tree';
import { type AdminDialogProps, Explained, Fault, saved, useReading, useSaving } from '../../page/admin-dialog';
import { dictionaries, PBACacheStore } from '../../page/admin-host';
import { type Asked, askRows, change } from '../../page/requests';

interface AccessProps extends AdminDialogProps {
  explained: ReactNode;
  caption: string;
  /** Whose access it is: `{ roleid }` or `{ userid }`. */
  whose: TradeRow;
  /**
   * Request numbers: query reads the stored row for `whose`, set writes it back. They have to be a
   * matching pair.
   */
  query: number;
  set: number;
}

/** Organisations that a role or a user may see, or may not. What is saved is the whole list, so it has to be known first. */
function OrganisationAccess(props: AccessProps) {
  const { explained, caption, whose, query, set, doAction } = props;
  const { rows, waiting, stands } = useReading(async (): Promise<Asked> => {
    // one that a colleague has just added would be left out of the list
    const loaded = await PBACacheStore.getCacheConfigData(['@org'], true);
    if (!loaded['@org']) return { rows: [], fault: '机构加载失败' };
    const asked = await askRows(query, whose);
    // An empty answer becomes a row with mode '0' and no ids, so that `row` exists below and
    // access can be set for someone who has no record yet. A fault passes through unchanged.
    return asked.fault || asked.rows.length ? asked : { rows: [{ orgid_direct: '0', orgid_many: '' }], fault: '' };
  });
  // Holds only what was edited; a missing field means the stored value still counts.
  const [changed, setChanged] = useState<{ direct?: string; many?: Checked }>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: ticks are changes of what was read
  useEffect(() => setChanged({}), [rows]);
  const [row] = rows ?? [];
  const stored = splitList(row?.['orgid_many']);
  const organisations = dictionaries
    .getDict('@org')
    .map(({ subitem, subitemname }) => ({ key: subitem, title: subitemname }));
  // whoever doesn't know an organisation, or finds it gone, decides about it himself: left out it would be forbidden, or allowed
  const others = stored.filter((id) => !organisations.some(({ key }) => key === id));
  // With '1,7' stored and a dictionary of 1 and 2, the tree shows 1, 2 and a marked 7.
  const tree = [...organisations, ...others.map((key) => ({ key, title: `${key}（未知机构）` }))];
  const direct = changed.direct ?? (textOf(row?.['orgid_direct']) || '0');
  const many = changed.many ?? new Set(stored);
  const fault = useSaving(props, Boolean(row), async () => {
    // Names the two fields that the save overwrites. A non-empty refusal ends the save here and
    // becomes its result; nothing is sent.
    const refusal = await stands(['orgid_direct', 'orgid_many']);
    // Mode and list go together even if only one was edited. With 1 and 7 ticked, orgid_many is
    // '1,7'; with nothing ticked it is an empty text.
    return refusal || saved(change(set, { ...whose, orgid_direct: direct, orgid_many: [...many].join() }), doAction);
  });
  return (
    <>
      <Explained>{explained}</Explained>
      {waiting ?? (
        <>
          <div className="admin-asked">
            <span>{caption}</span>
            <RadioGroup
              label={caption}
              value={direct}
              onChange={(next) => setChanged({ ...changed, direct: next })}
              options={[
                { value: '0', label: '允许访问' },
                { value: '1', label: '禁止访问' },
              ]}
            />
          </div>
          <AdminTree
            label="机构"
            treeData={tree}
            height={320}
            checkedKeys={many}
            onCheck={({ key }) => setChanged({ ...changed, many: tick(nodesOf(tree), many, key, false) })}
          />
        </>
      )}
      <Fault>{fault}</Fault>
    </>
  );
}

export const RoleOrgRightDialog = ({ roleInfo, ...props }: { roleInfo: TradeRow } & AdminDialogProps) => (
  <OrganisationAccess
    {...props}
    explained={`说明：允许或禁止角色【${textOf(roleInfo['roleid'])} - ${textOf(roleInfo['rolename'])}】访问那些机构的数据信息，禁止访问某一机构， 则该机构的数据信息此角色将无法看到，设置后将立即生效`}
    caption="当前角色对下列选中的机构"
    whose={{ roleid: roleInfo['roleid'] }}
    query={ADMIN_PAGE_LBM.QUERY_ROLEORGID_RIGHT}
    set={ADMIN_PAGE_LBM.SET_ROLEORGID_RIGHT}
  />
);

/**
 * Differs from the role's dialog in its key, userid, and in both request numbers; the answers must
 * have the same two fields, orgid_direct and orgid_many.
 */
export const UserOrgRightDialog = ({ userInfo, ...props }: { userInfo: TradeRow } & AdminDialogProps) => (
  <OrganisationAccess
    {...props}
    explained={`说明：允许或禁止用户【${textOf(userInfo['userid'])} - ${textOf(userInfo['username'])}】访问那些机构的数据信息，设置后将立即生效`}
    caption="当前用户对下列选中的机构"
    whose={{ userid: userInfo['userid'] }}
    query={ADMIN_PAGE_LBM.QUERY_ORGID_PRODUCT_RIGHT}
    set={ADMIN_PAGE_LBM.SET_ORGID_RIGHT}
  />
);
