/*
 * Opens the export popup with a preview inside, where the user picks between displayed words and
 * raw values. That choice is held twice: as state in the preview, which redraws its rows, and as a
 * variable in the closure, which the file's `viewOf` reads. The preview reports each change
 * through `onChange`, which keeps the two alike.
 */
import type { GridColumn, TradeRow } from '@ob/trade';
import { ExportPopup, FormRow, OldRows, RadioGroup, ShowMessageBox } from '@ob/ui';
import { useState } from 'react';
import { PagedGrid } from './paged-grid';

export interface ExportRequest {
  readonly title: string;
  readonly keyId: string;
  readonly headers: readonly GridColumn[];
  readonly data: readonly TradeRow[];
  /** What the rows say in words. */
  viewOf?(row: TradeRow): TradeRow;
  /** What isn't in the file, though it might be looked for there. */
  readonly note?: string;
  /** Why the rows may be old. */
  readonly stale?: string;
}

const SHOWN = 8;
const kinds = [
  { value: 'view', label: '显示内容' },
  { value: 'raw', label: '原始数据' },
] as const;

/** Asks where to, shows the first records as the file will have them, and writes them. False when there is nothing. */
export function exportWithPreview({ title, keyId, headers, data, viewOf, note, stale }: ExportRequest): boolean {
  if (!data.length) {
    ShowMessageBox('提示', '没有可导出的数据');
    return false;
  }
  // Has to begin like `kind` in the preview, which starts at 'view'; otherwise the file would
  // differ from what is shown until the user picks something.
  let isRaw = false;
  const file = {
    ...{ fileName: title, columns: headers.filter(({ hide }) => !hide), data },
    // Looks at `isRaw` when a row is converted, not when the popup opens, so a choice made later
    // still counts.
    viewOf: (row: TradeRow) => (isRaw || !viewOf ? row : viewOf(row)),
  };
  const setRaw = (next: boolean) => {
    isRaw = next;
  };
  ExportPopup.show({
    files: [file],
    fileNameJoinTime: true,
    children: <Preview {...{ keyId, headers, data, viewOf, note, stale }} onChange={setRaw} />,
  });
  // Says only that the popup was opened, not that a file has been written.
  return true;
}

type PreviewProps = Omit<ExportRequest, 'title'> & { onChange(isRaw: boolean): void };

function Preview({ keyId, headers, data, viewOf, note, stale, onChange }: PreviewProps) {
  const [kind, setKind] = useState<'view' | 'raw'>('view');
  // Of 20 records the preview converts and shows 8, while `file` still holds all 20.
  const first = data.slice(0, SHOWN);
  const rows = kind === 'raw' || !viewOf ? first : first.map(viewOf);
  return (
    <section className="export-preview">
      {stale && <OldRows note={stale} />}
      {note && <p className="form-box-hint">{note}</p>}
      {viewOf && (
        <FormRow label="导出内容" group>
          <RadioGroup
            label="导出内容"
            options={kinds}
            value={kind}
            onChange={(next) => {
              setKind(next);
              onChange(next === 'raw');
            }}
          />
        </FormRow>
      )}
      <h3>数据预览(前8条)</h3>
      <PagedGrid
        keyId={`exportPreview-${keyId}`}
        headers={headers.map((column) => ({ ...column, sortable: false }))}
        data={rows}
        autoHidePagination
        gridConfig={{ useRaw: true, cssClassForCell: () => 'text-left' }}
      />
    </section>
  );
}
