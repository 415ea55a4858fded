// Who handles an instruction next: the store, the check before an order is sent, and what the user chooses in.
export { vaildNextFlow, WorkflowTransferUserInfo } from './next-flow';
export { screens as workflowScreens, WorkflowStore } from './store';
export { Workflow, type WorkflowProps, WorkflowSettingPanel } from './workflow';
export { WorkflowButton, type WorkflowButtonProps } from './workflow-button';
export { openWorkflowPopup, WorkflowTab } from './workflow-popup';
export { FoucsWatchHOC, WatchedForm, type WatchOptions, WorkflowWatch } from './workflow-watch';
