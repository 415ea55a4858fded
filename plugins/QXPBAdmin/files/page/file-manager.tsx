/*
 * Puts two tabs side by side: the files themselves, and the contents that make use of them. In the
 * first, every reading of the list goes through `search`, whether it comes from the form, a
 * finished upload or a delete. Download and delete act on the checked rows, which `withChecked`
 * looks up in the loaded data before it hands them to the dialogs of `CdnFile`.
 */
import type { TradeRow } from '@ob/trade';
import { Button, FolderTool, ShowMessageBox, Tabs, TextField } from '@ob/ui';
import { useRef, useState } from 'react';
import { getTableColumns, transValueByLbmout } from '../../forms/common/columns';
import { PagedGrid, type PagedGridHandle } from '../../forms/page/paged-grid';
import { dictionaries, getPDC, updatePDC } from '../../page/admin-host';
import { fileColumns, fileQuery, uploadedAt } from '../common/resources';
import { CdnFile, FILE_FOLDER } from './cdn-file';
import { ContentMaterials } from './content-materials';
import { useResourceQuery } from './use-resource-query';
import './files.css';

const KEY = 'FileManager';

/** Pictures and documents that terminals show, and what they are shown for. */
export default function FilesPage() {
  return (
    <Tabs noPersist className="admin-tabs">
      <div className="universal-tab" data-id="files" data-label="文件管理">
        <FileManager />
      </div>
      <div className="universal-tab" data-id="contents" data-label="运营内容">
        <ContentMaterials />
      </div>
    </Tabs>
  );
}

/**
 * `date` has to come after the spread: `fileColumns` has a column of that name too, and its
 * translated value would otherwise replace the time put together from `uploaddate` and
 * `uploadtime`.
 */
const viewOf = (row: TradeRow): TradeRow => ({
  ...Object.fromEntries(fileColumns.map((one) => [one.fieldname, transValueByLbmout(row, one, dictionaries)])),
  date: uploadedAt(row),
});

function FileManager() {
  const [name, setName] = useState('');
  const grid = useRef<PagedGridHandle>(null);
  const { queryState, getData } = useResourceQuery(CdnFile.queryResourceList, fileQuery);
  const { status, data, errmsg } = queryState;
  const isLoading = status === 'loading';
  async function search(): Promise<void> {
    // Later spreads win: what is stored under `KEY` overrides the defaults, and the name in the
    // field overrides both.
    const params = { ...fileQuery, ...getPDC(KEY), name: name.trim() };
    // Stored with a blank name, so the other parameters carry over to later searches but the typed
    // text doesn't.
    updatePDC(KEY, { ...params, name: '' });
    await getData(params);
  }
  // The popup holds on to the `search` of the render in which it was opened, so the list is read
  // with the name that was in the field then.
  const changed = ({ errorCode }: { errorCode: string }) => errorCode === '0' && void search();
  // also when it was refused, or nobody knows: a colleague may have deleted one
  const deleted = () => void search();
  function withChecked(caption: string, act: (records: readonly TradeRow[]) => unknown): void {
    const checked = grid.current?.getCheckedList() ?? [];
    // With nothing checked `act` isn't called, so the dialogs can count on at least one record.
    if (!checked.length) return void ShowMessageBox('提示', `请勾选需要${caption}的文件`);
    // Only `kid` is taken from the checked rows. The records come from `data`, with values as
    // loaded rather than as `viewOf` translates them, and in the order of the list, not of the
    // checking.
    act(data.filter((row) => checked.some(({ kid }) => kid === row['kid'])));
  }
  return (
    <div className="universal-query">
      <div className="universal-page">
        <form
          className="universal-actions file-tools"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew. Both
            // 查询 and the Enter key in the name field end up here.
            event.preventDefault();
            void search();
          }}
        >
          <TextField
            aria-label="文件名称"
            placeholder="请输入文件名称/文件别名"
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
          <Button kind="main" type="submit" disabled={isLoading}>
            查询
          </Button>
          <Button onClick={() => CdnFile.uploadFilePopup(changed)}>上传</Button>
          <Button disabled={!data.length} onClick={() => withChecked('下载', CdnFile.downloadFilePopup)}>
            下载
          </Button>
          <Button
            className="bg-red"
            disabled={!data.length}
            onClick={() => withChecked('删除', (records) => CdnFile.deleteFilePopup(records, deleted))}
          >
            删除
          </Button>
          <FolderTool group={FILE_FOLDER} />
        </form>
        <PagedGrid
          ref={grid}
          keyId="BIZOPER-FILEMANAGER-TABLE"
          headers={getTableColumns(fileColumns)}
          data={data}
          currentPageSize={100}
          autoHidePagination
          isLoading={isLoading}
          emptyTip={errmsg || '输入条件后查询'}
          stale={status === 'failed' && data.length ? `查询失败：${errmsg}，为上次查询的结果` : ''}
          gridConfig={{ dataForRow: viewOf }}
          gridProps={{ checkable: true }}
        />
      </div>
    </div>
  );
}
