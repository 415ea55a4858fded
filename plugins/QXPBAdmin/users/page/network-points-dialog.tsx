/*
 * Shows the login points of a user with the allowed ones ticked, and saves the ticked ones as his
 * new list. The rows that are read fill one GridSelected, the grid changes it, and saving reads
 * its keys.
 */
import { ADMIN_PAGE_LBM, GridSelected, type TradeRow, textOf } from '@ob/trade';
import { useEffect, useState } from 'react';
import { PagedGrid } from '../../forms/page/paged-grid';
import { type AdminDialogProps, Explained, Fault, saved, useReading, useSaving } from '../../page/admin-dialog';
import { askRows, change } from '../../page/requests';

const centres: Readonly<Record<string, string>> = { northCentre: '北方中心', southCentre: '南方中心' };
const headers = [
  { title: 'netaddr', label: '网点', width: 260 },
  { title: 'centre', label: '交易中心', width: 200 },
];

/** Where a user may log in. */
export function NetworkPointsDialog(props: { userInfo: TradeRow } & AdminDialogProps) {
  const { userInfo, doAction } = props;
  const { userid, username } = userInfo;
  // Made once by the initialiser, because the effect, the grid and the saving must share the same
  // object over all renders.
  const [selected] = useState(() => new GridSelected());
  const { rows, waiting, stands } = useReading(async () => {
    const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_USER_NETADDR, { userid });
    // kid is the netaddr itself, so the ticked keys can be sent as they are. A centre that isn't
    // in the table above keeps its raw code.
    const points = rows.map((row) => ({
      ...{ ...row, kid: textOf(row['netaddr']), centre: centres[textOf(row['centre'])] ?? row['centre'] },
    }));
    return { rows: points, fault };
  });
  // Sets every row, not just the allowed ones, so ticks follow the rows again whenever new ones
  // are read.
  useEffect(() => {
    for (const { kid, isallowed } of rows ?? []) selected.set(textOf(kid), isallowed === '1');
  }, [rows, selected]);
  const fault = useSaving(props, Boolean(rows?.length), async () => {
    if (!selected.keys.length) return '请至少选择一个登录网点';
    // Only the columns that this dialog rests on are checked before writing; a text from stands
    // ends the saving and is shown instead.
    const refusal = await stands(['netaddr', 'isallowed']);
    if (refusal) return refusal;
    const params = { userid, netaddrs: selected.keys.join() };
    return saved(change(ADMIN_PAGE_LBM.SET_USER_NETADDR, params), doAction);
  });
  return (
    <>
      <Explained>
        用户【{textOf(userid)} - {textOf(username)}】只能在选中的网点登录
      </Explained>
      <div className="admin-dialog-grid" style={{ height: 240 }}>
        {waiting ?? (
          <PagedGrid
            keyId="networkPoints"
            headers={headers}
            data={rows}
            currentPageSize={1000}
            autoHidePagination
            gridProps={{ checkable: true, map: { selected } }}
          />
        )}
      </div>
      <Fault>{fault}</Fault>
    </>
  );
}
