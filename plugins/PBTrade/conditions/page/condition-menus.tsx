/*
 * Puts the page of condition orders and the layout for their import under one menu panel and lets
 * useMenus decide which of them is chosen.
 */
import { type MenuPageProps, PB_MENU } from '@ob/renderer';
import { MenuPanels } from '../../data/page/menu-panels';
import { useMenus } from '../../data/page/use-menus';
import { ConditionImportLayout } from '../../files/page/condition-import-layout';
import ConditionPage from './condition-page';

const { CONDITION_ORDER, CONDITION_ORDER_IMPORT } = PB_MENU;
/**
 * Binds the menuid, so that isShown is all that is left to pass.
 */
const Orders = ({ isShown }: { isShown: boolean }) => <ConditionPage menuid={CONDITION_ORDER} isShown={isShown} />;
const pages = [
  [CONDITION_ORDER, Orders],
  [CONDITION_ORDER_IMPORT, ConditionImportLayout],
] as const;
/**
 * Derived from pages, so a pair added there reaches both useMenus and MenuPanels.
 */
const all = pages.map(([menuid]) => menuid);

/** Orders that wait for a price, and the folder from which other programs have them created. */
export default function ConditionMenus({ isShown }: MenuPageProps) {
  return <MenuPanels label="条件单" chosen={useMenus(all, isShown)} {...{ pages, isShown }} />;
}
