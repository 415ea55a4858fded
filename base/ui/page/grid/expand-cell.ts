import { zoomOf } from '../../../core/page/root';
import type { ExpandMark } from '../../common/grid/grid-look';
import { element } from './dom';

const forms: Record<ExpandMark, { cell: string; icon: string }> = {
  collapsed: { cell: 'expandtd', icon: 'table-row-expand-icon table-row-collapsed' },
  expanded: { cell: 'expandtd', icon: 'table-row-expand-icon table-row-expanded' },
  middle: { cell: 'expandtd isNormalSub', icon: 'normal_sub_icon' },
  last: { cell: 'expandtd isLast', icon: 'end_sub_icon' },
  flat: { cell: 'expandtd', icon: 'expandtd_sub_icon' },
};

/** An arrow on a group, a branch on its rows. */
export function drawExpandCell(cell: HTMLElement, mark: ExpandMark): void {
  const { cell: className, icon } = forms[mark];
  cell.className = `GridCell ${className}`;
  if (!cell.firstElementChild) cell.append(element(''));
  cell.firstElementChild!.className = icon;
}

/** Beside a branch a button follows the pointer: it closes the group from here, however far up its own row is. */
export function showCollapseButton(cell: HTMLElement, { clientY }: MouseEvent): void {
  const button = cell.querySelector<HTMLElement>('.collapse-button') ?? element('collapse-button');
  if (!button.isConnected) cell.append(button);
  button.style.top = `${Math.round((clientY - cell.getBoundingClientRect().top) / zoomOf(cell))}px`;
}

export function hideCollapseButton(cell: Element): void {
  cell.querySelector('.collapse-button')?.remove();
}
