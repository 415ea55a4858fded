/*
 * Shows a collapsible editor for the approval workflow, with its tab in the header. While
 * automatic approval is on, the editor is disabled and a button lies over it that explains why
 * when it is clicked.
 */
import { Workflow, WorkflowTab, workflowScreens } from '@ob/renderer';
import { Icon, ShowMessageBox } from '@ob/ui';
import { useState } from 'react';
import { useAutomatic } from '../../services/page/auto-switches';

/** To whom the approver's instructions go next. What goes on by itself must not change its way under his hands. */
export function Distribution() {
  // Folding removes the editor from the tree and doesn't just hide it; the tab stays.
  const [isOpen, setOpen] = useState(true);
  const isAutomatic = useAutomatic('instAutoApprove');
  // Tab and editor get the same scope, so that both speak of the same workflow.
  const scope = { isFirst: false, showAll: true, getAssets: workflowScreens.assets };
  return (
    <section className="distribution" aria-label="分发设置">
      <header>
        <WorkflowTab {...scope} />
        <button
          type="button"
          className="tm-icon-button"
          aria-label="展开分发设置"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <Icon name="down" />
        </button>
      </header>
      {isOpen && (
        <div className="editor">
          <Workflow {...scope} disabled={isAutomatic} />
          {isAutomatic && (
            <button type="button" className="mask" onClick={() => ShowMessageBox('提示', '需取消快速审批后进行编辑')}>
              <span>
                <Icon name="warning" /> 注：
                <br />
                自动审批模式下不可以对工作流进行设置
              </span>
            </button>
          )}
        </div>
      )}
    </section>
  );
}
