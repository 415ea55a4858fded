/*
 * Lists asset units and lets the user activate those that aren't active yet. A store asks for the
 * rows, a list page draws them from it, and a successful popup reports back to the store. Both are
 * made together once per mounted table and disposed of together. Users without the permission get
 * a sentence instead, and nothing is queried for them.
 */
import { fundOverviewApi, QueryType } from '@ob/overview';
import { User } from '@ob/renderer';
import { PB_LBM, processLog, systemClock, textOf } from '@ob/trade';
import { Button, ListPanel, Loader, newList } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { FundActivePopup } from '../../confirm-popups/page/fund-active-popup';
import { ask } from '../../data/page/trade-data';
import { createCatalog } from '../../lists/page/filter-host';
import { followedSource } from '../../order-entry/page/followed-rows';
import { activationList, FundActivation, isInactive } from '../common/fund-activation';

/** All asset units with their money. One that isn't activated has the button for it. */
export function FundActiveTable({ hasFundActivePermission }: { hasFundActivePermission: boolean }) {
  // The store is made inside this component, so without the permission it never exists.
  if (hasFundActivePermission) return <ActivationList />;
  return <p>您不具备产品账户激活权限，请联系您的机构管理员或者客户经理。</p>;
}

function createList() {
  const store = new FundActivation({
    clock: systemClock,
    ask: () => fundOverviewApi.queryFundOverview(undefined, QueryType.units),
    // An error code in the answer is logged and not thrown, so the store goes on as after a sync
    // that worked.
    async sync(request) {
      const { errcode, errmsg } = await ask(PB_LBM.DATA_SYNC, request);
      if (errcode) processLog.error('[FundActivation] its money may be old', request, errmsg);
    },
    // Undefined when no group has this product. Both ids pass through textOf, so they are compared
    // in one form.
    serverGroupOf: (projectid) =>
      User.VELTA_SERVER_GROUP.find((group) => textOf(group.projectid) === textOf(projectid))?.servergroup,
  });
  // Passed as a function, so the source reads the current rows of the store and not those of this
  // moment.
  const list = activationList(followedSource(() => store.rows));
  const drawings: typeof list.drawings = {
    acctstatus: (row) =>
      isInactive(row) ? (
        <Button
          size="s"
          kind="danger"
          onClick={() =>
            FundActivePopup.show(
              { fundArr: [textOf(row['projectid'])] },
              (projectid) => void store.activated(projectid),
            )
          }
        >
          未激活
        </Button>
      ) : undefined,
  };
  return { store, page: newList({ ...list, drawings }, createCatalog({ tabIndex: list.name })) };
}

const ActivationList = observer(function ActivationList() {
  // Passed without calling it: React runs it for the first draw only, so later draws keep the same
  // store and page.
  const [{ store, page }] = useState(createList);
  useEffect(() => {
    void store.load();
    return () => {
      store.dispose();
      page.dispose();
    };
  }, [store, page]);
  const { rows, fault, isLoading } = store;
  // Only a first load shows the loader. On a later one the rows stay where they are; a fault with
  // 3 old rows shows the message above them, a fault with none shows the message alone.
  if (isLoading && !rows.length) return <Loader tip="正在查询账户..." />;
  return (
    <div className="fund-activation">
      {fault && <p className="fault">账户加载失败：{fault}</p>}
      {(!fault || rows.length > 0) && <ListPanel page={page} hasTicks={false} />}
    </div>
  );
});
