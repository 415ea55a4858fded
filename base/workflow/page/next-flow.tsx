import { useState } from 'react';
import { reckonedDay } from '../../core/common/day-lists';
import type { TradeRow } from '../../core/common/trade/row';
import { partsOf, personText, WorkflowUserStatus } from '../../core/common/trade/workflow';
import { firmClock } from '../../renderer/page/server-clock';
import { extendConfig } from '../../ui/page/grid/extend-config';
import { Checkbox } from '../../ui/page/kit/checks';
import { MessageApi } from '../../ui/page/messages/message-api';
import { Popup } from '../../ui/page/popup/popup';
import { StandardIcon } from '../../ui/page/popup/standard';
import type { ChosenWorkflow } from '../common/workflow-data';
import { screens, WorkflowStore, type WorkflowTip } from './store';
import { productNames } from './workflow';

const Grid = extendConfig()();
const columns = [
  { title: 'product', label: '产品/账户', width: 220 },
  { title: 'user', label: '分发用户', width: 160 },
];

/** Workflows, and to whom their instructions go. */
export function WorkflowTransferUserInfo({ workflows, tip }: { workflows: readonly ChosenWorkflow[]; tip?: string }) {
  const names = productNames(undefined);
  const rows = workflows.map(({ key, projectid, next, worklist }) => {
    const user = worklist.find(({ userid }) => userid === next) ?? worklist[0]!;
    return { kid: key, product: names(projectid), user: personText(user.username, user.userid) };
  });
  return (
    <div className="workflow-transfer">
      <p>
        {tip ??
          '以下产品账户未选中下一节点用户，系统将默认分发至首节点用户。如需调整，请在分发设置内选择下一分发用户信息。'}
      </p>
      <div style={{ height: Math.min(9, rows.length + 1) * 27 + 2 }}>
        <Grid name="transferUserInfo" headers={columns} data={rows} flatten paginationVisible={false} />
      </div>
    </div>
  );
}

const today = () => reckonedDay(firmClock.now());

/**
 * Before an order is sent: whether it may go to whom it would go. False when that is not known, the user would rather change it, or his
 * answer comes on another day than the order was filled in for; the user has been told why. Rows of several kinds say their own flag and
 * market: ways that none of them takes are nobody's question.
 */
export async function vaildNextFlow(
  assets: TradeRow | readonly TradeRow[],
  bsflag?: unknown,
  market?: unknown,
): Promise<boolean> {
  const products = [assets].flat() as TradeRow[];
  const begun = today();
  const isKnown = await WorkflowStore.settled();
  if (!isKnown && !products.every(({ projectid }) => WorkflowStore.vaildIsSingleFlow(projectid))) {
    MessageApi.show({ type: 'error', content: '工作流已变更，最新设置未能加载，指令未发送，请稍后重试' });
    return false;
  }
  const workflows = WorkflowStore.getWorkflowNodeList({
    getAssets: () => products,
    getBsflags: () => partsOf(bsflag).join(),
    getMarkets: () => partsOf(market).join(),
    getRowKey: () => products.filter((row) => row['bsflag']),
  });
  const unchosen = workflows.filter(({ next }) => next === undefined);
  if (!(await agrees('transferFlowTip', '分发提醒', unchosen))) return false;
  const away = workflows.filter(({ next, worklist }) => {
    const user = worklist.find(({ userid }) => userid === next) ?? worklist[0];
    return user?.status === WorkflowUserStatus.offline;
  });
  const isMeant = await agrees(
    'offlineTip',
    '离线提醒',
    away,
    '以下产品账户的下一节点用户已离线，指令可能无法及时处理。',
  );
  if (!isMeant || today() === begun) return isMeant;
  MessageApi.show({ type: 'error', content: '提醒期间已是新的交易日，价格和数量可能已不同，指令未发送，请核对后重试' });
  return false;
}

async function agrees(
  name: WorkflowTip,
  title: string,
  workflows: readonly ChosenWorkflow[],
  tip?: string,
): Promise<boolean> {
  if (!workflows.length || !screens.asks(name)) return true;
  const { idx } = await Popup.standardConfirm({
    title,
    icon: StandardIcon.warn,
    // who comes next is asked with each order; that he is away is news
    comesByItself: name === 'offlineTip',
    content: <WorkflowTransferUserInfo workflows={workflows} tip={tip} />,
    footer: <NeverAgain tip={name} />,
  });
  return idx === 0 || idx === 'enter';
}

export function NeverAgain({ tip }: { tip: WorkflowTip }) {
  const [isOn, setOn] = useState(false);
  return (
    <Checkbox
      checked={isOn}
      onChange={(isNow) => {
        setOn(isNow);
        screens.setAsks(tip, !isNow);
      }}
    >
      不再提醒
    </Checkbox>
  );
}
