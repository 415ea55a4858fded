/*
 * Builds the four operations on strategy instances as list actions. Each asks for confirmation,
 * lets the shared store do it and reports the result, as a toast if all went well and as a dialog
 * with the failures if not. After two of them it also counts, a little later, the strategy orders
 * that are still open and warns if there are some.
 */
import { type ListAction, systemClock, type TradeRow, textOf } from '@ob/trade';
import { confirm, Popup, ShowMessageBox, toast } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { isOfStrategy, type Operated, type Operation, operationResult, wordOf } from '../common/instances';
import { strategyInstanceListStore as store } from './desk';
import { FailureTable } from './upload-view';

const operating = (type: Operation): ListAction => ({
  ...{ id: `strategyInstance-${type}`, action: type, caption: wordOf(type), takesCurrent: true, isCounted: true },
  log: [`[StrategyInstance.${type}]`, `[策略实例-${wordOf(type)}]`],
  async run(rows) {
    const word = wordOf(type);
    if (!rows.length) return void ShowMessageBox('提示', `请选择要${word}的实例`);
    const names = rows.slice(0, 5).map((row) => textOf(row['instance_name']));
    // Names at most five instances. For 7 rows the question gives the count 7, the first five
    // names and 等 for the others.
    const message = `确定${word}${rows.length}个实例？${names.join('、')}${rows.length > 5 ? '等' : ''}`;
    if (!(await confirm({ title: `${word}实例`, message }))) return undefined;
    const operated = await store.instanceOperate(type, rows);
    tell(operated);
    // Waits before counting, so that orders being taken back along with the instance aren't
    // reported as left over. The list doesn't wait for it.
    if (type === 'S' || type === 'P') systemClock.after(TAKEN_BACK, () => tellOfOrders(word));
    const failed = new Set(operated.failResult.map(({ kid }) => kid));
    // Returns the rows that didn't fail, matched by kid; a question answered with no returns
    // undefined instead.
    return rows.filter(({ kid }) => !failed.has(kid));
  },
});

export const instanceActions: readonly ListAction[] = (['P', 'R', 'S', 'D'] as const).map(operating);

/** So soon a platform that takes back what an instance has ordered has done it. In ms. */
const TAKEN_BACK = 1000;

/** Who stops a strategy may think that nothing of it trades any more. */
function tellOfOrders(word: string): void {
  const datas = [...tradeCacheStore.getInstr().values()].filter(isOfStrategy);
  // The rules for cancelling orders decide what counts as open: what they leave of the strategy
  // orders could still be cancelled.
  const { length } = orderRulesRegistry.instr.common.calcCancelData({ datas }).filterData;
  const content = `策略下达的指令还有${length}条未结束，不随实例${word}撤销，请在今日指令中核对`;
  if (length) toast({ type: 'warning', content, duration: 8000 });
}

function tell(operated: Operated): void {
  const { message } = operationResult(operated);
  // One failure among many is enough for the dialog, which stays until the user closes it.
  if (!operated.failResult.length) return void toast({ type: 'success', content: message });
  Popup.show({
    ...{ title: `${wordOf(operated.type)}实例`, modal: true, className: 'strategy-progress', buttons: ['确定'] },
    content: <InstanceOperationResult operated={operated} />,
    onBtnClick: () => true,
  });
}

function InstanceOperationResult({ operated }: { operated: Operated }) {
  const { message, title } = operationResult(operated);
  const rows = operated.failResult.map((row: TradeRow) => ({
    ...{ status: false, name: textOf(row['instance_name']), errmsg: textOf(row['remark']) },
  }));
  return (
    <>
      <p role="status">{message}</p>
      <FailureTable title={title} head="实例名称" rows={rows} />
    </>
  );
}
