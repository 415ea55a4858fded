import { type ListAction, type TradeRow, textOf } from '@ob/trade';
import { confirm, Popup, ShowMessageBox, toast } from '@ob/ui';
import { type Operated, type Operation, operationResult, wordOf } from '../common/instances';
import { strategyInstanceListStore as store } from './desk';
import { FailureTable } from './upload-view';

const operating = (type: Operation): ListAction => ({
  ...{ id: `strategyInstance-${type}`, action: type, caption: wordOf(type), takesCurrent: true, isCounted: true },
  log: [`[StrategyInstance.${type}]`, `[策略实例-${wordOf(type)}]`],
  async run(rows) {
    const word = wordOf(type);
    if (!rows.length) return void ShowMessageBox('提示', `请选择要${word}的实例`);
    const names = rows.slice(0, 5).map((row) => textOf(row['instance_name']));
    const message = `确定${word}${rows.length}个实例？${names.join('、')}${rows.length > 5 ? '等' : ''}`;
    if (!(await confirm({ title: `${word}实例`, message }))) return undefined;
    const operated = await store.instanceOperate(type, rows);
    tell(operated);
    const failed = new Set(operated.failResult.map(({ kid }) => kid));
    return rows.filter(({ kid }) => !failed.has(kid));
  },
});

export const instanceActions: readonly ListAction[] = (['P', 'R', 'S', 'D'] as const).map(operating);

function tell(operated: Operated): void {
  const { message } = operationResult(operated);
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
