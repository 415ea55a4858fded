import { useEvents } from '@ob/renderer';
import { FoFileCode } from '@ob/trade';
import { Select } from '@ob/ui';
import { useState } from 'react';
import type { FileConfig } from '../common/file-orders';
import { changeFileSetting, onFileSettingChange } from './file-orders';
import { fileConfig } from './file-settings';

export const codes = FoFileCode.map((value) => ({
  value: value as string,
  label: value === 'utf8' ? 'UTF-8' : 'GB2312',
}));
const choices = {
  importFileCode: codes,
  exportFileCode: codes,
  exportFileMode: [
    { value: 'merge', label: '合并' },
    { value: 'split', label: '按资产单元' },
  ],
};

/** How files are encoded that other programs write or read, and into how many the terminal splits its own. */
export function FileChoice({ name, disabled }: { name: keyof FileConfig; disabled?: boolean }) {
  const [, redraw] = useState(0);
  // it stands beside the folder of order files, and among the settings of exports
  useEvents(onFileSettingChange);
  const choose = (next: string) => {
    changeFileSetting(name, next);
    redraw((count) => count + 1);
  };
  return <Select options={choices[name]} value={fileConfig()[name]} disabled={disabled ?? false} onChange={choose} />;
}
