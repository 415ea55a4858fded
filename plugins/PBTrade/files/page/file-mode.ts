/*
 * Tells which mode the order files are in and switches between modes. The choice is kept in two
 * places: normal or fast belongs to the login, one file or several is a flag in the scan settings.
 * So a change between the two fast modes just saves the flag, while one between normal and fast
 * needs the user's consent and a restart.
 */
import { CacheStore, mainRestart } from '@ob/renderer';
import { fileModeType, fund_info_fundswitch, processLog, textOf } from '@ob/trade';
import { Popup, ShowMessageBox } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { FileMode } from '../common/file-requests';
import { speedModeRefusal } from '../common/scan-control';
import { isSpeedMode } from './file-orders';
import { saveScanConfig, scanConfig, setFileMode, storedMode } from './file-settings';

// Who reads order files: the terminal, or the firm.

const { normalMode, speedMode, singleFileMode } = fileModeType;

export const modes: readonly { value: FileMode; label: string }[] = [
  { value: normalMode, label: '普通模式' },
  { value: speedMode, label: '极速模式' },
  { value: singleFileMode, label: '极速模式（单文件）' },
];

/** Of this login. */
export function chosenMode(): FileMode {
  // The login decides first; the single-file flag may still be set in a normal login and must not
  // count there. A login in speedModeTwo shows as speedMode, which the list of modes has an entry
  // for.
  if (!isSpeedMode()) return normalMode;
  return scanConfig().isSingleFile ? singleFileMode : speedMode;
}

/** The firm is told at the login whether it gets texts. In how many files they come is the terminal's own affair. */
export async function switchMode(next: FileMode): Promise<void> {
  const isFast = next !== normalMode;
  // Asked before anything is saved, so a refusal leaves all settings as they were. From speedMode
  // to singleFileMode both sides are true: no question, and the function ends after saving the
  // flag.
  if (isFast !== isSpeedMode() && !(await mayRestart(isFast))) return;
  if (isFast) saveScanConfig({ isSingleFile: next === singleFileMode });
  processLog.info(`文件单模式：手动切换为[${modes.find(({ value }) => value === next)?.label}]`);
  if (isFast === isSpeedMode()) return;
  // Has to be read before the next line overwrites it, as it is what a declined restart puts back.
  const before = storedMode();
  setFileMode(isFast ? speedMode : normalMode);
  // who stays after all stays in his mode
  if (!(await mainRestart())) setFileMode(before);
}

/**
 * Going fast needs a permission first, and without it the accounts whose products lack the right
 * are named and no question is asked. Going back to normal needs just the consent.
 */
async function mayRestart(isFast: boolean): Promise<boolean> {
  if (isFast && !CacheStore.getIsSpeedModeAuth()) {
    const allowed = new Set(
      CacheStore.data.fund
        .filter((fund) => fund.hasAuthority(fund_info_fundswitch.permit_data_auto_export))
        .map(({ fundid }) => textOf(fundid)),
    );
    const lacking = tradeCacheStore.getAsset().filter(({ fundid }) => !allowed.has(textOf(fundid)));
    ShowMessageBox('提示', speedModeRefusal(lacking.map(({ projectid }) => textOf(projectid))), '确定');
    return false;
  }
  const [from, to] = isFast ? ['普通', '极速'] : ['极速', '普通'];
  const { idx } = await Popup.showAsync({
    ...{ title: '模式切换', modal: true, closable: false, buttons: ['确定', '取消'], onBtnClick: () => true },
    content: `从${from}模式切换至${to}模式，需要重新登录才能生效，是否进行重新登录？`,
  });
  // The first button, '确定', has index 0, and the enter key counts as the same answer. Anything
  // else leaves the mode alone.
  return idx === 0 || idx === 'enter';
}
