import { useState } from 'react';
import { FilterCatalog } from '../../lists/common/filter-catalog';
import { ListPage } from '../../lists/common/list-page';
import { ListPanel } from '../../lists/page/list-panel';
import { type ImportDescription, ImportRows, importList } from '../common/import-list';
import { UploadContent, type UploadContentProps } from './upload-content';

export interface ImportPanelProps extends Omit<UploadContentProps, 'handleFile'> {
  spec: ImportDescription;
}

/** A file's rows with what is wrong with them, and after they were sent with what became of each. */
export function ImportPanel({ spec, ...upload }: ImportPanelProps) {
  const [{ rows, page }] = useState(() => {
    const rows = new ImportRows(spec);
    return { rows, page: new ListPage(importList(spec, rows), new FilterCatalog({})) };
  });
  return (
    <section className="import-panel">
      <UploadContent {...upload} handleFile={({ sheets }) => rows.read(sheets[0])} />
      <ListPanel page={page} />
    </section>
  );
}
