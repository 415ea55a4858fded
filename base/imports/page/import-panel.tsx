import { type ReactNode, useState } from 'react';
import { FilterCatalog } from '../../lists/common/filter-catalog';
import { ListPage } from '../../lists/common/list-page';
import { ListPanel } from '../../lists/page/list-panel';
import { confirm } from '../../ui/page/kit/confirm';
import type { Sheet } from '../../workers/common/sheets';
import { detailFilters, detailList, type ImportLooks, importFilters, importList } from '../common/import-list';
import { type ImportDescription, ImportRows, STATE } from '../common/import-rows';
import { importDesk } from './import-desk';
import { UploadContent, type UploadContentProps } from './upload-content';

/** An import of the window: its rows outlive the panel that shows them. */
export interface OpenImport {
  readonly rows: ImportRows;
  readonly page: ListPage;
  readonly details: ListPage | undefined;
}

export function openImport(spec: ImportDescription, looks?: ImportLooks): OpenImport {
  const rows = new ImportRows(spec);
  const catalog = new FilterCatalog(importFilters);
  const shown = catalog.getPageSearch(Object.keys(importFilters) as (keyof typeof importFilters)[]);
  const page = new ListPage(
    importList(rows, looks, importDesk, (row) => shown.onFilter(row)),
    catalog,
  );
  const details = spec.details && new ListPage(detailList(rows, looks, importDesk), new FilterCatalog(detailFilters));
  return { rows, page, details };
}

export interface ImportPanelProps extends Omit<UploadContentProps, 'handleFile'> {
  /** Or an import that is kept elsewhere. */
  spec: ImportDescription | OpenImport;
  looks?: ImportLooks;
  /** Looks at a file before its rows take the place of those before. It throws what users are to read of another table. */
  examine?(sheets: readonly Sheet[]): void;
  /** Between the choice of the file and the rows. */
  children?: ReactNode;
}

/** A file's rows with what is wrong with them, and after they were sent with what became of each. */
export function ImportPanel({ spec, looks, examine, children, ...upload }: ImportPanelProps) {
  const [{ rows, page, details }] = useState(() => ('rows' in spec ? spec : openImport(spec, looks)));
  // who no longer sees them would take them for rows that never went out
  const mayReplace = async () => {
    const count = rows.rows.filter((row) => row[STATE] === 'unknown').length;
    const message = `上一文件有${count}行结果未知，可能已经下达。选择新文件后将不再显示，请先核对当日记录，以免重复下达。是否继续？`;
    return !count || confirm({ title: '导入确认', message });
  };
  return (
    <section className="import-panel">
      <UploadContent
        {...upload}
        handleFile={async ({ sheets }) => {
          if (!(await mayReplace())) return;
          examine?.(sheets);
          rows.read(sheets);
        }}
      />
      {children}
      <ListPanel page={page} />
      {details && <ListPanel page={details} />}
    </section>
  );
}
