import { checkBondInfo, type MenuPageProps } from '@ob/renderer';
import { PB_MENU } from '@ob/trade';
import { Loader } from '@ob/ui';
import type { ComponentType } from 'react';
import { MenuPanels } from '../../data/page/menu-panels';
import { useLoaded } from '../../data/page/use-loaded';
import { useMenus } from '../../data/page/use-menus';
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
  const chosen = useMenus(allowed(), isShown);
  const isReady = useLoaded(load);
  if (chosen.menu !== undefined && !isReady) return <Loader tip="债券信息加载中" />;
  return <MenuPanels label="交易类型" {...{ chosen, pages, isShown }} />;
}
