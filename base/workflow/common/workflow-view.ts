import { action, makeObservable, observableRef } from 'mobx';

/** By product or by person. */
export enum WorkflowShowMode {
  asset = 0,
  user = 1,
}

/** What of the workflows the user looks at. The same in every panel of the window. */
export class WorkflowView {
  showMode = WorkflowShowMode.asset;
  /** Whose products are listed. */
  selectedUser: number | undefined;
  /** The products that are looked at; all, as long as nobody has chosen. */
  selectedAsset: readonly number[] | undefined;

  constructor() {
    makeObservable(this, {
      ...{ showMode: observableRef, selectedUser: observableRef, selectedAsset: observableRef, change: action },
    });
  }

  change(part: Partial<Pick<WorkflowView, 'showMode' | 'selectedUser' | 'selectedAsset'>>): void {
    Object.assign(this, part);
  }

  /** Those that are looked at. What was chosen for other forms hides nothing here. */
  shownOf<T extends { readonly projectid: number }>(workflows: readonly T[]): readonly T[] {
    const { selectedAsset } = this;
    const shown = workflows.filter(({ projectid }) => selectedAsset?.includes(projectid));
    // who looks for one of many takes the ticks from all first
    return shown.length || selectedAsset?.length === 0 ? shown : workflows;
  }

  /** Who had taken all ticks away and left finds the next form whole. */
  leave(): void {
    if (!this.selectedAsset?.length) this.change({ selectedAsset: undefined });
  }
}
