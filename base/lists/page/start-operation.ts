import { processLog } from '../../core/common/process-log';
import { isHasPopup } from '../../ui/page/kit/dialog-keys';

/**
 * Writes down that the user has begun something: `startOperation('[InstrStockQry.cancelInstrStock]', '[今日指令-撤单]')`.
 * False while a dialog is open: its question has to be answered first. `from`: where he did, which may be in that dialog.
 */
export function startOperation(tag: string, caption: string, from?: Element | null): boolean {
  const words = ['[OPERATION]', '[DO]', '[BUTTON]', tag, caption];
  const isRefused = isHasPopup(from);
  processLog.info(...words, ...(isRefused ? ['已经有弹窗,拒绝执行'] : []));
  return !isRefused;
}
