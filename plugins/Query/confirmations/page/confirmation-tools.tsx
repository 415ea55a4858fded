/*
 * Downloads confirmations from the file service and supplies the buttons that start it. A click on
 * a row, or the batch action on the chosen rows, ends in download, which makes one task for each
 * row and hands them to showFileRun together with source; source fetches a file as base64 and
 * writes it to a folder. The folder is found by one key, which the folder button and save share.
 */
import { fetchSigned, writeNewFile } from '@ob/node';
import { CacheStore, host, PB_MENU, pageContext, serverClock, User } from '@ob/renderer';
import type { FileSource } from '@ob/trade';
import { marketType, SYS_PARAMS, type TradeRow, textOf } from '@ob/trade';
import { Button, FolderTool, folderOf, showFileRun, toast } from '@ob/ui';
import { queryHost } from '../../page/query-host';
import {
  type ConfirmationKind,
  type ConfirmationTask,
  confirmationName,
  toConfirmationDownloadItem,
} from '../common/confirmation-files';
import type { ConfirmationHost, ConfirmationTools } from '../common/confirmation-lists';

const FOLDER = 'QueryPanelConfirmExportConfig';
/** Milliseconds. */
const LIMIT = 300_000;
/** What the firm calls its deliveries. */
const BUSINESSES = '203900';

/**
 * Adds fundName to the host of the queries: a fund's name is looked up like that of a security in
 * the market CW.
 */
export const confirmationHost: ConfirmationHost = {
  ...queryHost,
  fundName: (stkcode) => queryHost.stockName(marketType.CW, stkcode),
};

/**
 * The environment goes before the system parameter, and an empty setting counts as none. It is
 * read again for each file.
 */
const serviceAddress = () =>
  pageContext().env['NOVRA_FILE_SERVICE_URL'] || textOf(CacheStore.sysParamValue(SYS_PARAMS.FILE_SERVICE_URL));

const source: FileSource<ConfirmationTask> = {
  async fetchFile({ item, kind }) {
    // The server's clock gives the time for the signed request, while the file's name takes the
    // local one.
    const now = serverClock.now();
    // Drops one slash at the end, since the path added below starts with one.
    const service = serviceAddress().replace(/\/$/, '');
    if (!service) throw new Error('文件服务地址未配置，请联系管理员');
    const address = `${service}/match_download`;
    const base64 = await fetchSigned(address, { file_path: [item] }, textOf(User.PB_USERINFO.orgid), now.getTime());
    return { name: confirmationName({ item, kind }, new Date()), base64 };
  },
  save: ({ name, base64 }) => writeNewFile(folderOf(FOLDER), name, base64, '_#'),
  ...{ atOnce: 1, limit: LIMIT },
};

function download(rows: readonly TradeRow[], kind: ConfirmationKind): void {
  // With nothing chosen there is a warning and no run is started.
  if (!rows.length) return void toast({ type: 'warning', content: '请先勾选需下载的确认单' });
  const tasks = rows.map((row): ConfirmationTask => {
    const item = toConfirmationDownloadItem(row, kind, queryHost.dict(BUSINESSES, textOf(row['business_flag'])));
    return { id: textOf(row['kid']), name: `${item.stkcode} ${item.stkname} ${item.bsflag}`, item, kind };
  });
  showFileRun({ title: '确认单下载', tasks, source });
}

export const confirmationTools = (kind: ConfirmationKind): ConfirmationTools => ({
  actions: [
    {
      ...{ id: 'downloadConfirmations', action: 'downloadConfirmations', caption: '确认单批量下载', isCounted: true },
      log: ['[TradeConfirmation]', '[确认单批量下载]'],
      async run(rows) {
        download(rows, kind);
        return undefined;
      },
    },
  ],
  operation: (row) => (
    <Button size="s" kind="link" className="match_download" onClick={() => download([row], kind)}>
      下载
    </Button>
  ),
});

/** What stands beside the buttons of each list. */
export function ConfirmationSettings() {
  const menu = PB_MENU.RECEIPT_SENDING_SETTING_WEB;
  return (
    <>
      <FolderTool group={FOLDER} />
      {User.hasMenu(menu) && (
        <Button size="s" onClick={() => void host.router.navigateTo(menu)}>
          自动发送
        </Button>
      )}
    </>
  );
}
