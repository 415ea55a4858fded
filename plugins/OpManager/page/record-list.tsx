import { FilterCatalog, type ListDescription } from '@ob/trade';
import { ListPanel, type ListPanelProps, pageOf } from '@ob/ui';
import './records.css';

/** The list of a screen that asks for its records by a form of its own. */
export const recordPage = (name: string, describe: () => ListDescription) =>
  pageOf(name, describe, () => new FilterCatalog<string>({}));

export const RecordScreen = (props: ListPanelProps) => (
  <div className="record-screen">
    <ListPanel hasTicks={false} {...props} />
  </div>
);
