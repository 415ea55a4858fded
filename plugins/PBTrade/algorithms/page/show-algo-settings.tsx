/*
 * Lets the user choose in a popup which algorithms are shown where he places orders.
 * openAlgoShowSettings reaches the grid inside the popup through a ref; the grid keeps the choices
 * as local state, and they are stored only when saveAlgoShowSetting is called. A switch in a cell
 * reports back through the toggle in reflection.
 */
import { extendConfig, type GridColumn, Popup, Switch } from '@ob/ui';
import { createRef, type Ref, useImperativeHandle, useState } from 'react';
import type { AlgoShown } from '../common/shown-algos';
import { algoShowSettings, saveAlgoShowSettings } from './algo-selections';
import './show-algo-settings.css';

export interface ShowAlgoSettingHandle {
  /** Shows all of them again. */
  onReset(): void;
  saveAlgoShowSetting(): void;
}

const columns: readonly GridColumn[] = [
  { title: 'algoName', label: '算法名称', minWidth: 160 },
  { title: 'isShown', label: '在下单界面展示', width: 120 },
];

/** Which algorithms the user finds in his order forms. */
export function ShowAlgoSettingGrid(props: { algoIdArr: readonly string[]; ref?: Ref<ShowAlgoSettingHandle> }) {
  // Read once, when the grid mounts; a later change of algoIdArr isn't taken up.
  const [settings, setSettings] = useState(() => algoShowSettings(props.algoIdArr));
  // Without a list of dependencies the handle is made anew after each render. With an empty list,
  // saving would store the settings of the first render.
  useImperativeHandle(props.ref, () => ({
    onReset: () => setSettings(settings.map((one) => ({ ...one, isHide: false }))),
    saveAlgoShowSetting: () => saveAlgoShowSettings(settings),
  }));
  const toggle = (algoId: string) =>
    setSettings((before) => before.map((one) => (one.algoId === algoId ? { ...one, isHide: !one.isHide } : one)));
  return (
    <div className="show-algo-settings">
      <Grid
        name="ShowAlgoSettingGrid"
        headers={columns}
        data={settings.map((one) => ({ ...one, kid: one.algoId }))}
        reflection={{ toggle }}
        flatten
        paginationVisible={false}
      />
    </div>
  );
}

const Grid = extendConfig()({
  cssClassForCell: ({ label }) => (label === 'isShown' ? 'text-left' : 'yellow1 text-left'),
  dataForRow(row, _position, grid) {
    const { algoId, algoName, isHide } = row as unknown as AlgoShown;
    const { toggle } = grid.props.reflection as { toggle(algoId: string): void };
    // The switch stands for the opposite of isHide: on means shown.
    return { ...row, isShown: <Switch label={algoName} checked={!isHide} onChange={() => toggle(algoId)} /> };
  },
});

export function openAlgoShowSettings(algoIdArr: readonly string[]): void {
  const grid = createRef<ShowAlgoSettingHandle>();
  Popup.show({
    ...{ title: '算法展示设置', modal: true, className: 'show-algo-popup', style: { width: 420 } },
    buttons: ['保存', '重置', '取消'],
    content: <ShowAlgoSettingGrid ref={grid} algoIdArr={algoIdArr} />,
    // press is matched with the place in buttons, counted from 0: 1 resets without storing, 2
    // stores nothing. Whoever reorders the buttons must change these numbers too.
    onBtnClick(press) {
      if (press === 1) {
        grid.current?.onReset();
        return false;
      }
      if (press !== 2) grid.current?.saveAlgoShowSetting();
      return true;
    },
  });
}
