/*
 * Puts an export button on a counter's list and turns a click into a task for the firm. The click
 * passes `startOperation` first, then `open` takes the values of the list's last query, refuses if
 * they are missing or of another day, and hands `exportByFirm` a message and a task. The task
 * sends the request when it is run with the user's choice.
 */
import { errorText, exportAnswerOf, type ListPage } from '@ob/trade';
import { Button, exportByFirm, startOperation, toast } from '@ob/ui';
import { type QueryValues, questionOf } from '../../common/query-form';
import { askQuerySystem, queryHost } from '../../page/query-host';
import type { OutsideCounter } from '../common/outside-counters';
import { exportMessage, exportRequest, type OutsideList } from '../common/outside-export';

/** Has the firm write all that the list was asked for. */
export const exportButton = (counter: OutsideCounter, list: OutsideList) => (page: ListPage) => (
  <Button
    size="s"
    data-action="export"
    onClick={({ currentTarget }) => {
      // A falsy result ends the click here and nothing is opened.
      if (startOperation('[DownloadCenter]', '[导出]', currentTarget)) open(page, [counter, list]);
    }}
  >
    导出
  </Button>
);

function open({ asked }: ListPage, list: readonly [OutsideCounter, OutsideList]): void {
  if (!asked) return void toast({ type: 'warning', content: '请先查询，再导出查询的内容' });
  const values = questionOf(asked as Partial<QueryValues>);
  // A query without a day counts as one of the current business date and so passes the check
  // below.
  const { today = queryHost.businessDate() } = values;
  // the firm would write what is there now
  if (today !== queryHost.businessDate())
    return void toast({ type: 'error', content: `列表是${today}的记录，请重新查询后再导出` });
  exportByFirm({
    message: exportMessage(list),
    async exportTask(choice) {
      try {
        const request = exportRequest(queryHost, list, values, choice);
        return exportAnswerOf(await askQuerySystem(request));
      } catch (error) {
        // whether the task was made can be seen there
        const errorMsg = `${errorText(error)}，请在【下载中心】核对导出任务`;
        // A failure is returned as an answer with code -1, so the task's promise resolves and the
        // text reaches the caller.
        return { errorCode: '-1', errorMsg };
      }
    },
  });
}
