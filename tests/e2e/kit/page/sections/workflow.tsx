/*
 * Shows the controls for handing instructions on to the next person, fed by a workflow store that
 * has no server. The store is offered while the module loads, ahead of the wrapped form and of any
 * rendering, and takes its nodes and locations from the practice firm's seed. Choices and switches
 * live in module variables, so all the controls on the page share them. The order button asks for
 * the next flow and writes the answer to the output element.
 */
import { useState } from 'react';
import { ManualClock } from '../../../../../base/core/common/clock';
import { Emitter } from '../../../../../base/core/common/lifecycle';
import { Button } from '../../../../../base/ui/page/ui-package';
import { WorkflowStore as Store } from '../../../../../base/workflow/common/workflow-store';
import {
  vaildNextFlow,
  Workflow,
  WorkflowButton,
  WorkflowSettingPanel,
  WorkflowTab,
  WorkflowWatch,
} from '../../../../../base/workflow/page';
import { offerWorkflowStore } from '../../../../../base/workflow/page/store';
import { seedProjects } from '../../../../../practice/common/seed-projects';
import { FirmWorkflows } from '../../../../../practice/common/workflows';
import '../../../../../base/workflow/page/workflow.css';
import { Row } from '../row';

export const title = '分发设置';

const projects = seedProjects();
const MANAGER = 100001;
const rechosen = new Emitter<void>();
const changed = new Emitter<never>();
const firm = new FirmWorkflows(projects);
let chosen: unknown = {};
const [nodes, locations] = firm.rowsFor(projects, MANAGER, () => false);
const switches = new Set<unknown>(['transferFlowTip', 'offlineTip', 'itself']);

// The cache has its data from the start, so its query merely says yes. Calls to the server are
// answered with errcode -1 and no rows, and nothing here moves the clock on from 0 or fires the
// data change event.
offerWorkflowStore(
  new Store({
    clock: new ManualClock(0),
    cache: { data: { workflow: { nodes, locations } }, queryWorkflowInfo: async () => true } as never,
    uid: () => MANAGER,
    callLBM: async () => ({ errcode: -1, errmsg: '', data: [] }) as never,
    ...{ onDataChange: changed.event, onLineBack: new Emitter<void>().event },
    choices: {
      read: () => chosen,
      // Assigns before it fires: a listener that calls read() at once must get the new choice.
      write(now) {
        chosen = now;
        rechosen.fire();
      },
      onChange: rechosen.event,
    },
  }),
  {
    assets: () => projects.map(({ projectid, projectname, fundname }) => ({ projectid, projectname, fundname })),
    // One set holds the tips and 'itself' alike; being in it means switched on, as all three are
    // at first.
    asks: (tip) => switches.has(tip),
    setAsks: (tip, isAsked) => void (isAsked ? switches.add(tip) : switches.delete(tip)),
    opensItself: () => switches.has('itself'),
    setOpensItself: (isOpened) => void (isOpened ? switches.add('itself') : switches.delete('itself')),
  },
);

/**
 * Both numbers must be among the seed projects, or the copies below would be empty objects.
 */
const assets = [1009, 1021].map((projectid) => projects.find((project) => project.projectid === projectid)!);
/**
 * Answers fresh copies on each call, so what a control sets on an asset doesn't reach the seed
 * projects.
 */
const scope = { getAssets: () => assets.map((asset) => ({ ...asset })), getBsflags: () => '0B', getMarkets: () => '1' };
const OrderForm = WorkflowWatch({ ...scope, tradeType: 'show_order' })(() => (
  <form name="show_order">
    <input className="tm-field" aria-label="委托数量" />
  </form>
));

export default function Workflows() {
  const [answers, setAnswers] = useState<string[]>([]);
  const order = async () => {
    const isSent = await vaildNextFlow(scope.getAssets(), '0B', '1');
    // Appends by way of the former state, since a second click may come while the first still
    // waits for its answer.
    setAnswers((before) => [...before, isSent ? '已发送' : '未发送']);
  };
  return (
    <>
      <Row what="按钮">
        <WorkflowButton {...scope} tradeType="show" isShowTips />
        <WorkflowButton {...scope} tradeType="show" disabled />
        <Button onClick={order}>下单</Button>
        <OrderForm />
      </Row>
      <div style={{ display: 'flex', gap: 24, alignItems: 'start' }}>
        {[false, true].map((disabled) => (
          <div key={`${disabled}`} style={{ width: 264 }}>
            <WorkflowTab {...scope} />
            <Workflow {...scope} getMarkets={() => '0,1'} disabled={disabled} />
          </div>
        ))}
        <div style={{ width: 264, height: 320, overflow: 'auto' }}>
          <WorkflowSettingPanel getAssets={scope.getAssets} />
        </div>
        <div style={{ width: 264 }}>
          <Workflow getAssets={() => []} />
        </div>
      </div>
      <output id="answers">{answers.join('; ')}</output>
    </>
  );
}
