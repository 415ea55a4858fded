/*
 * Shows which of two ways of export is in force and lets a user with the right change it. The mode
 * in force comes from CacheStore, while a choice goes to private storage under a key with the
 * user's uid and is meant for the next start.
 */
import { CacheStore, host, mainRestart, User } from '@ob/renderer';
import { PB_MENU } from '@ob/trade';
import { FormRow, Popup, RadioGroup } from '@ob/ui';
import { isSpeedMode } from '../../files/page/file-orders';

// How other programs get the day: from files, or from a service on this machine that they ask. The login decides.

type ExportMode = 'file' | 'interface';

const names = { file: '文件', interface: '接口' } as const;
const key = () => `Settings:PBTrade:isInterfaceExportIdKey:ExportSetting_${User.PB_USERINFO.uid}`;

export const isInterfaceMode = () => CacheStore.data.isFileInterfaceExport;
const mayChoose = () => CacheStore.data.isProcessMode && isSpeedMode() && User.hasMenu(PB_MENU.FILE_INTERFACE_EXPORT);

async function choose(mode: ExportMode): Promise<void> {
  const { idx } = await Popup.showAsync({
    ...{ title: '提示', modal: true, closable: false, buttons: ['确定', '取消'], onBtnClick: () => true },
    content: `启动${names[mode]}模式需要重新启动终端才能生效，确认是否继续？`,
  });
  // Any other answer leaves storage untouched.
  if (idx !== 0 && idx !== 'enter') return;
  const before = isInterfaceMode();
  // Stored before the restart, as there may be no moment for it afterwards. When mainRestart says
  // no, the mode from before is written back, or the next start would still find the new one.
  host.privateStorage.setItem(key(), mode === 'interface');
  // who stays after all stays in his mode
  if (!(await mainRestart())) host.privateStorage.setItem(key(), before);
}

export function ExportModeChoice() {
  const modes: ExportMode[] = mayChoose() ? ['file', 'interface'] : ['file'];
  return (
    <FormRow label="导出选择" group>
      <RadioGroup
        label="导出选择"
        value={isInterfaceMode() ? 'interface' : 'file'}
        options={modes.map((value) => ({ value, label: `${names[value]}模式` }))}
        onChange={(mode: ExportMode) => void choose(mode)}
      />
    </FormRow>
  );
}
