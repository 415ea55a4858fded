import { Workflow, WorkflowTab, workflowScreens } from '@ob/renderer';
import { Icon } from '@ob/ui';
import { useState } from 'react';

/** To whom the approver's instructions go next. */
export function Distribution() {
  const [isOpen, setOpen] = useState(true);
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
      {isOpen && <Workflow {...scope} />}
    </section>
  );
}
