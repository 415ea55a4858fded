/*
 * Shows the limits of all organisations and lets the user add, edit and delete records. Adding and
 * editing share one path: the latest record if there is one, then the nodes, then the form. The
 * nodes are kept in a variable of the module, which loadNodes fills for the list and for the form
 * alike.
 */
import { type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, toast } from '@ob/ui';
import { latestRecord } from '../../page/latest-record';
import { RecordScreen, recordPage } from '../../page/record-list';
import { openRecord } from '../../page/record-popup';
import { rowButtons } from '../../page/row-buttons';
import { screenHost } from '../../page/screen-host';
import { COMMON, deleteItem, fetchNodeData, limitsEdit, limitsList } from '../common/strategy-limits';

/**
 * What the last successful query told. A failed one leaves it as it was.
 */
let nodeData: Awaited<ReturnType<typeof fetchNodeData>> = [];

async function edit(shown?: TradeRow): Promise<void> {
  const title = shown ? '编辑策略参数' : '新增策略参数';
  const row = shown && (await latestRecord(limits(), shown, 'orgid'));
  // An edit whose record can't be had ends here; a new record has no row and goes on.
  if (shown && !row) return;
  // Has to be awaited before limitsEdit, which takes the nodes as they are at that moment.
  const fault = await loadNodes();
  if (fault) {
    void confirm({ title, message: `策略节点查询失败：${fault}`, cancelText: '' });
    return;
  }
  openRecord({
    ...{
      title,
      edit: limitsEdit(screenHost, nodeData, row),
      columns: 2,
      width: 940,
      caption: 250,
      buttons: ['确认', '关闭'],
    },
    ...(row && { latest: () => latestRecord(limits(), row, 'orgid') }),
    saved: () => limits().reload(),
  });
}

/** Answers why they can't be had. */
const loadNodes = () =>
  fetchNodeData(screenHost).then(
    (nodes) => {
      // Set before the answer, so whoever waits for loadNodes can read the new nodes.
      nodeData = nodes;
      return '';
    },
    ({ message }: Error) => message,
  );

async function remove(row: TradeRow): Promise<void> {
  const title = '删除策略参数';
  const message = `确认删除${textOf(row['orgid'])}机构策略参数？`;
  if (!(await confirm({ title, message, confirmText: '确认', cancelText: '关闭' }))) return;
  const { errcode, errmsg } = await deleteItem(screenHost, row['orgid']);
  if (errcode) void confirm({ title, message: errmsg, cancelText: '' });
  else toast({ type: 'success', content: '删除成功' });
  // Reloads after a failure too, so the list shows what the firm really has.
  limits().reload();
}

const limits = () =>
  recordPage('StrategyArgs', () =>
    limitsList(screenHost, {
      // Drops the fault: the list is shown with the nodes known so far, and a node without a label
      // shows its stored value.
      nodes: () => loadNodes().then(() => nodeData),
      operations: (row) =>
        rowButtons([
          { label: '编辑', run: () => void edit(row) },
          { label: '删除', run: () => void remove(row), isDanger: true, disabled: row['orgid'] === COMMON },
        ]),
    }),
  );

/** What the strategies of each organisation may use. */
export default function StrategyLimits() {
  const tools = (
    <Button size="s" kind="main" onClick={() => void edit()}>
      新增
    </Button>
  );
  return <RecordScreen page={limits()} tools={tools} />;
}
