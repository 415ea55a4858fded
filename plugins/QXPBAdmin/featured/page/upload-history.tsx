/*
 * Lists in a popup what was uploaded earlier for one kind of products, and exports a chosen upload
 * to a file. The grid fetches page by page through `getData`, each call being one request to the
 * platform. The link in a row sends that row's `UPLOAD_ID` to get the records, which go to the
 * export popup under the same columns as the list itself.
 */
import { PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, ExportPopup, Popup, ShowMessageBox } from '@ob/ui';
import { PagedGrid } from '../../forms/page/paged-grid';
import { type FeaturedKind, fileTitle, recordsOfUpload, uploadMoment } from '../common/featured-products';
import { askPlatform } from './platform';
import './featured.css';

const headers = [
  ['UPLOAD_FILE_NAME', '文件名称', 260],
  ['UPLOAD_TIME', '上传时间', 180],
  ['UPLOAD_USER', '上传人', 120],
  ['download', '操作', 80],
] as const;

/** What was uploaded before, and can be had again. */
export function showHistory(kind: FeaturedKind): void {
  Popup.show({
    ...{ title: `${kind.title}历史上传记录`, className: 'Standard', style: { width: 760 }, buttons: ['关闭'] },
    content: <History kind={kind} />,
  });
}

function History({ kind }: { kind: FeaturedKind }) {
  return (
    <div className="featured-history">
      <PagedGrid
        keyId="FeaturedProductHistoryUploadRecords"
        headers={headers.map(([title, label, width]) => ({ title, label, width }))}
        currentPageSize={20}
        showSizeChanger={false}
        getData={async ({ currentPage, pageSize }) => {
          const body = { current_page: currentPage, page_size: pageSize, type: kind.type };
          const { data, fault } = await askPlatform(PB_LBM.QUERY_UPLOAD_RECORDS, body);
          // What is returned has room for rows and a total only, so a fault leaves by a throw.
          if (fault) throw new Error(fault);
          const { data_list = [], total = 0 } = Object(data) as { data_list?: TradeRow[]; total?: number };
          // `flat` takes away one level of nesting: [[a, b], [c]] becomes [a, b, c], while a plain
          // list of rows stays as it is. An answer without data gives no rows and a total of 0.
          return { data: data_list.flat().map((row) => ({ ...row, kid: textOf(row['UPLOAD_ID']) })), total };
        }}
        gridConfig={{
          // Only the copy for display gets the formatted time; the link keeps the row as it was
          // loaded.
          dataForRow: (row) => ({
            ...{ ...row, UPLOAD_TIME: uploadMoment(row) },
            download: (
              <Button size="s" kind="link" onClick={() => void download(kind, row)}>
                下载
              </Button>
            ),
          }),
        }}
      />
    </div>
  );
}

/** Nothing is written when the platform doesn't give the whole list. */
async function download(kind: FeaturedKind, row: TradeRow): Promise<void> {
  const body = { UPLOAD_ID: row['UPLOAD_ID'] };
  const { data, fault } = await askPlatform(PB_LBM.QUERY_UPLOAD_RECORDS_DOWNLOAD, body);
  const records = fault ? undefined : recordsOfUpload(data);
  if (!records) return void ShowMessageBox('下载', `下载失败，没有生成文件：${fault || '记录内容不完整'}`);
  const columns = Object.entries(kind.columns).map(([title, label]) => ({ title, label }));
  ExportPopup.show({
    files: [{ fileName: fileTitle(row['UPLOAD_FILE_NAME']), columns, data: records }],
    fileNameJoinTime: false,
  });
}
