/*
 * Shows who gets the next instructions of each product and lets the user change that. A form hands
 * in its scope, `workflowsFor` gets the matching workflows from the store, and the screens draw
 * them by product, by person, or as folded blocks in the settings. Choices are written with
 * `WorkflowStore.saveConfig`, while the way of showing lives in `workflowView`, which the popup's
 * head changes too. `offerWorkflowStore` must have run before anything here is drawn, since
 * `WorkflowStore` and `screens` are undefined until then.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useId, useMemo, useState } from 'react';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { MultipleCombobox } from '../../ui/page/fields/comboboxes';
import { Checkbox, Radio } from '../../ui/page/kit/checks';
import { classes } from '../../ui/page/kit/classes';
import { Icon } from '../../ui/page/kit/icons';
import { Empty } from '../../ui/page/kit/states';
import type { ChosenWorkflow } from '../common/workflow-data';
import type { WorkflowScope } from '../common/workflow-store';
import { WorkflowShowMode } from '../common/workflow-view';
import { NextUsers, UserLine } from './next-users';
import { screens, WorkflowStore, workflowView } from './store';

/** What every screen of the workflows is told by its form. */
export interface WorkflowProps extends WorkflowScope {
  /** Where something is cancelled, products whose cancels need nobody's consent are left out. */
  bizType?: string;
  /**
   * Locks the choice of the next person only. Filtering products, folding blocks and looking
   * through the persons go on working.
   */
  disabled?: boolean;
  /** Shown where there is nothing to choose. */
  assetEmptyTips?: ReactNode;
  className?: string;
}

/** The workflows in which the user has something to choose. Reads the store, so that observers follow it. */
export function workflowsFor({ bizType, ...scope }: WorkflowProps): ChosenWorkflow[] {
  const all = WorkflowStore.getWorkflowNodeList(scope);
  // Any other business, or none, keeps the exempt workflows in the list.
  return bizType === 'cancel' ? all.filter(({ isExempt }) => !isExempt) : all;
}

const nothing = '没有需要进行分发的产品账户';
const allProducts = { value: '-1', label: '全部产品/账户' };

/** Whom the instructions of some products go to next: by product, or by person. */
export const Workflow = observer((props: WorkflowProps & { hiddenProjectName?: boolean }) => {
  const { getAssets, disabled, assetEmptyTips = nothing, hiddenProjectName, className } = props;
  // The view object is shared by the page and outlives this screen, so it is told when the screen
  // goes. The empty list of dependencies keeps that from happening at each redraw.
  useEffect(() => () => workflowView.leave(), []);
  const workflows = workflowsFor(props);
  const names = productNames(getAssets?.());
  // A product may have several workflows but gets one option: the ids 7, 7, 9 give two, in the
  // order of first appearance. The options come from all workflows, not from the shown ones, so
  // that a product filtered out can be picked again. Picking all of them is stored as undefined
  // instead of a list.
  const options = [...new Set(workflows.map(({ projectid }) => projectid))].map((value) => ({
    value,
    label: names(value),
  }));
  const shown = workflowView.shownOf(workflows);
  // Stays below the hooks, which have to run in the same order at each drawing. `ByUser` also
  // counts on it, as it takes its first person without a check.
  if (!workflows.length) return <Empty title={assetEmptyTips} />;
  return (
    <div className={classes('workflow', className)}>
      {WorkflowStore.isStale && <Stale />}
      {workflowView.showMode === WorkflowShowMode.user ? (
        <ByUser workflows={workflows} names={names} disabled={disabled} />
      ) : (
        <>
          <MultipleCombobox
            options={options}
            value={options.filter(({ value }) => shown.some(({ projectid }) => projectid === value))}
            all={allProducts}
            placeholder="8位资金账户/产品名称"
            onSelect={(chosen) =>
              workflowView.change({
                selectedAsset: chosen.length === options.length ? undefined : chosen.map(({ value }) => value),
              })
            }
          />
          <p>所选产品所涉及的下一节点处理的用户信息</p>
          <div className="workflow-blocks">
            {shown.map((workflow) => (
              <section key={workflow.key}>
                {!hiddenProjectName && (
                  <h4>
                    {names(workflow.projectid)}
                    <FlowName workflow={workflow} />
                  </h4>
                )}
                <NextUsers workflow={workflow} disabled={disabled} />
              </section>
            ))}
          </div>
        </>
      )}
    </div>
  );
});

/** Who has had enough of the popup beside his form finds it again here. */
function OpensItself() {
  // Read once, when this is first drawn. The component observes nothing, so `turn` has to change
  // this copy as well as the stored setting, or the tick would stay as it was.
  const [isOn, setOn] = useState(() => screens.opensItself());
  function turn(next: boolean): void {
    screens.setOpensItself(next);
    setOn(next);
  }
  return (
    <Checkbox checked={isOn} onChange={turn}>
      填写指令时自动弹出
    </Checkbox>
  );
}

/** For the settings: all products, whatever is being ordered. */
export const WorkflowSettingPanel = observer((props: WorkflowProps) => {
  const { getAssets, assetEmptyTips = nothing, disabled } = props;
  const scope = { showAll: true, ...props };
  // the list stays as it was opened; what is chosen in it is up to date
  const [keys] = useState(() =>
    [true, false].flatMap((isFirst) =>
      workflowsFor({ ...scope, isFirst }).map(({ key }): string => `${key} ${isFirst}`),
    ),
  );
  // Holds the folded ones, so every block starts open. Each click makes a new set, because React
  // wouldn't redraw for the same one changed in place.
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  // Asks again at each drawing, with the same keys as the list above. The flag is part of the key
  // because a workflow K may come in both answers: `K true` and `K false` are then blocks of their
  // own.
  const now = new Map(
    [true, false].flatMap((isFirst) =>
      workflowsFor({ ...scope, isFirst }).map(
        (workflow) => [`${workflow.key} ${isFirst}` as string, workflow] as const,
      ),
    ),
  );
  const names = productNames(getAssets?.());
  // Goes by the list as it was opened: if it was empty then, workflows that come later don't show
  // until the panel is opened anew.
  if (!keys.length) return <Empty title={assetEmptyTips} />;
  return (
    <div className="workflow">
      {WorkflowStore.isStale && <Stale />}
      <p>所有产品所涉及的下一节点处理的用户信息</p>
      <OpensItself />
      <div className="workflow-blocks">
        {keys.map((key) => {
          const workflow = now.get(key);
          // A workflow that has gone since the opening is skipped, but its key stays, so it would
          // come back in its old place.
          if (!workflow) return null;
          const isOpen = !closed.has(key);
          return (
            <section key={key}>
              <button
                type="button"
                className="workflow-fold"
                aria-expanded={isOpen}
                onClick={() => setClosed(new Set(isOpen ? [...closed, key] : [...closed].filter((one) => one !== key)))}
              >
                <Icon name="down" />
                {names(workflow.projectid)}
                <FlowName workflow={workflow} />
              </button>
              {isOpen && <NextUsers workflow={workflow} disabled={disabled} />}
            </section>
          );
        })}
      </div>
    </div>
  );
});

interface ByUserProps {
  workflows: readonly ChosenWorkflow[];
  names: (projectid: number) => string;
  disabled: boolean | undefined;
}

/** For who gives many products to the same person. */
const ByUser = observer(({ workflows, names, disabled }: ByUserProps) => {
  // A group name of its own keeps these radios apart from others on the page.
  const group = useId();
  const users = useMemo(() => {
    // Somebody in several worklists is listed once; the later entry replaces the earlier one.
    const all = new Map(workflows.flatMap(({ worklist }) => worklist.map((user) => [user.userid, user] as const)));
    return [...all.values()].sort((a, b) => a.userid - b.userid);
  }, [workflows]);
  // Falls back to the lowest `userid` when nobody was picked, or when the one picked is in none of
  // these worklists. At least one person must be there.
  const chosen = users.find(({ userid }) => userid === workflowView.selectedUser) ?? users[0]!;
  const own = workflows.filter(({ worklist }) => worklist.some(({ userid }) => userid === chosen.userid));
  // Counts explicit choices only; a workflow whose `next` is undefined isn't held by anyone. With
  // 5 workflows in `own`, 5 held tick the head box, 2 leave it indeterminate and 0 leave it empty.
  const held = own.filter(({ next }) => next === chosen.userid);
  // Unticking clears `next` instead of bringing back an earlier person. Ticking the head box
  // passes all of `own`, so it also takes over workflows given to others, in a single save.
  const give = (given: readonly ChosenWorkflow[], isGiven: boolean) =>
    WorkflowStore.saveConfig(...given.map((one) => ({ ...one, next: isGiven ? chosen.userid : undefined })));
  return (
    <>
      <div className="workflow-users" role="radiogroup" aria-label="下一节点用户">
        {users.map((user) => (
          <Radio
            key={user.userid}
            name={group}
            value={user.userid}
            checked={user === chosen}
            className={classes(user === chosen && 'chosen')}
            onChange={(selectedUser) => workflowView.change({ selectedUser })}
          >
            <UserLine user={user}>
              <i>{workflows.filter(({ next }) => next === user.userid).length || ''}</i>
            </UserLine>
          </Radio>
        ))}
      </div>
      <div className="workflow-products">
        <Checkbox
          checked={held.length === own.length}
          indeterminate={held.length > 0 && held.length < own.length}
          disabled={disabled}
          onChange={(isGiven) => give(own, isGiven)}
        >
          产品账户
        </Checkbox>
        <p>（所选下一节点用户所涉及的产品列表信息）</p>
        {own.map((workflow) => (
          <Checkbox
            key={workflow.key}
            checked={workflow.next === chosen.userid}
            disabled={disabled}
            onChange={(isGiven) => give([workflow], isGiven)}
          >
            {names(workflow.projectid)}
            <FlowName workflow={workflow} />
            {workflow.next === undefined && workflow.worklist[0] === chosen && <i>默认</i>}
          </Checkbox>
        ))}
      </div>
    </>
  );
});

/** Only where a product has several ways is it said which one this is. */
function FlowName({ workflow: { projectid, sno, flowname } }: { workflow: ChosenWorkflow }) {
  // Counts in the whole store, not in the list on screen, so the name is shown even where the
  // scope leaves just one of a product's workflows.
  const isOne = WorkflowStore.allWorkflowData.filter((other) => other.projectid === projectid).length === 1;
  return isOne ? null : <small className={classes(sno === 0 && 'default')}>（{flowname}）</small>;
}

function Stale() {
  return (
    <div className="workflow-stale">
      <Icon name="warning" />
      工作流已变更，最新设置未能加载。
      <button type="button" className="tm-button link s" onClick={() => void WorkflowStore.refreshData()}>
        重新加载
      </button>
    </div>
  );
}

/** 云舟量化一号/普通一号 */
export function productNames(given: readonly TradeRow[] | undefined): (projectid: number) => string {
  // Later entries win, so for the same id the user's own products replace the given rows, and
  // those add only products he doesn't trade. The ids become numbers to match the workflows'
  // `projectid`; a missing row ends up under NaN.
  const all = new Map([...(given ?? []), ...screens.assets()].map((asset) => [Number(asset?.['projectid']), asset]));
  return (projectid) => {
    const asset = all.get(projectid);
    // Empty names are dropped, so a single one stands without a slash. An unknown product shows
    // its id: 12 becomes "12".
    return [asset?.['fundname'], asset?.['projectname']].map(textOf).filter(Boolean).join('/') || String(projectid);
  };
}
