import { checkBondInfo, type MenuPageProps, Panel } from '@ob/renderer';
import { PB_MENU } from '@ob/trade';
import { Empty, Loader, TabStrip } from '@ob/ui';
import type { ComponentType } from 'react';
import { useLoaded } from '../../data/page/use-loaded';
import { useMenus } from '../../data/page/use-menus';
import { menuCaption } from '../../data/page/user';
import { checkAllowAutoScan } from '../../files/page/file-orders';
import { FoMainLayout } from '../../files/page/fo-main-layout';
import { AgreedRepoLists, FixedIncomeLists, OrdinaryLists } from './import-lists';

/** The pages of file trading, by their menus in this order. */
const pages: readonly (readonly [menuid: number, Page: ComponentType<{ isShown: boolean }>])[] = [
  [PB_MENU.FILEORDER_INST_MAIN, FoMainLayout],
  [PB_MENU.FILE_INSTR_IMPORT, OrdinaryLists],
  [PB_MENU.FILE_FIXED_INCOME, FixedIncomeLists],
  [PB_MENU.REPURCHASE_INSTR_IMPORT, AgreedRepoLists],
];

/** Without scans there are no order files. */
const allowed = () =>
  pages.map(([menuid]) => menuid).filter((id) => id !== PB_MENU.FILEORDER_INST_MAIN || checkAllowAutoScan());

/** What bonds cost and how they settle has to be there before rows are looked at. */
const load = () => checkBondInfo();

export default function FileTradePage({ isShown }: MenuPageProps) {
  const { menus, menu, setMenu, opened } = useMenus(allowed(), isShown);
  const isReady = useLoaded(load);
  if (menu === undefined) return <Empty title="您无此菜单权限" />;
  if (!isReady) return <Loader tip="债券信息加载中" />;
  return (
    <>
      {menus.length > 1 && (
        <TabStrip
          className="order-tabs"
          label="交易类型"
          tabs={menus.map((id) => ({ id, label: menuCaption(id) }))}
          value={menu}
          onChange={setMenu}
        />
      )}
      {pages
        .filter(([menuid]) => opened.includes(menuid))
        .map(([menuid, Page]) => (
          <Panel key={menuid} className="import-page" hidden={menuid !== menu}>
            <Page isShown={isShown && menuid === menu} />
          </Panel>
        ))}
    </>
  );
}
