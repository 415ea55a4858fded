import { pageContext } from '../../../renderer/page/page-context';
import type { Sheet, SheetAnswer, SheetRequest } from '../../../workers/common/sheets';

/** The sheets of a spreadsheet or text table. Rejects with a text for the user when it can't be read. */
export function readSheets(request: SheetRequest): Promise<Sheet[]> {
  const { port, terminate } = pageContext().startWorker('sheet-reader', request);
  return new Promise<Sheet[]>((resolve, reject) => {
    port.onClose(() => reject(new Error('文件读取中断，请重新选择')));
    port.onMessage((message) => {
      const answer = message as SheetAnswer;
      if ('fault' in answer) reject(new Error(answer.fault));
      else resolve(answer.sheets);
    });
  }).finally(terminate);
}
