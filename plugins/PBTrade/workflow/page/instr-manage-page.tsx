/*
 * Shows the page for approval, the one for execution, or both under tabs, as User.posts() allows.
 * Posts turns the posts into menus, useMenus says which is chosen and which have been opened, and
 * each opened one gets a panel. In it Loaded shows a loader until the page's `load` is through,
 * and then the page itself.
 */
import { checkBondInfo, checkCWStockInfo, type MenuPageProps, Panel, User } from '@ob/renderer';
import { PB_MENU } from '@ob/trade';
import { Empty, Loader, TabStrip } from '@ob/ui';
import type { ComponentType } from 'react';
import { useLoaded } from '../../data/page/use-loaded';
import { useMenus } from '../../data/page/use-menus';
import { menuCaption, useUser } from '../../data/page/user';
import { ApprovePage } from './approve-page';
import { ExecPage } from './exec-page';
import './instr-manage.css';

export interface PostPageProps {
  user: unknown;
  isShown: boolean;
}

const NO_RIGHT = '您无此菜单权限，请联系Quorvex证券后台运营人员申请权限！';
interface PostPage {
  readonly Page: ComponentType<PostPageProps>;
  /** What has to be there before instructions can be shown and checked. */
  readonly load: () => Promise<unknown>;
  readonly tip: string;
}

const pages: Readonly<Record<number, PostPage>> = {
  [PB_MENU.INSTR_APPROVAL]: { Page: ApprovePage, load: checkCWStockInfo, tip: '证券信息加载中' },
  [PB_MENU.INSTR_EXEC]: {
    ...{ Page: ExecPage, tip: '证券信息、债券信息加载中' },
    // Joined into one promise because Loaded waits for a single one; it resolves when both checks
    // are through.
    load: () => Promise.all([checkCWStockInfo(), checkBondInfo()]),
  },
};

function Loaded({ of: { Page, load, tip }, ...props }: PostPageProps & { of: PostPage }) {
  return useLoaded(load) ? <Page {...props} /> : <Loader tip={tip} />;
}

/** What others have placed: a page for approvers, one for dealers. Who has both posts has both. */
export default function InstrManagePage({ isShown }: MenuPageProps) {
  const user = useUser();
  // Another user means another key, so React throws away the tabs and pages of the former one with
  // all their state.
  return <Posts key={String(user)} user={user} isShown={isShown} />;
}

function Posts({ user, isShown }: PostPageProps) {
  const { isAssessor, isDealer, isOA } = User.posts();
  // isOA alone is enough for both menus. Each menu has one test of its own, so none is listed
  // twice.
  const own = [
    ...(isAssessor || isOA ? [PB_MENU.INSTR_APPROVAL] : []),
    ...(isDealer || isOA ? [PB_MENU.INSTR_EXEC] : []),
  ];
  const { menus, menu, setMenu, opened } = useMenus(own, isShown);
  if (menu === undefined) return <Empty title={NO_RIGHT} />;
  return (
    <>
      {menus.length > 1 && (
        <TabStrip
          className="order-tabs"
          label="子菜单"
          tabs={menus.map((id) => ({ id, label: menuCaption(id) }))}
          value={menu}
          onChange={setMenu}
        />
      )}
      {opened.map((menuid) => {
        // A page left for the other tab is hidden and not unmounted, which keeps its state;
        // `isShown` tells it that it is out of view.
        return (
          <Panel key={menuid} className="post-page" hidden={menuid !== menu}>
            <Loaded of={pages[menuid]!} user={user} isShown={isShown && menuid === menu} />
          </Panel>
        );
      })}
    </>
  );
}
