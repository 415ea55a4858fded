/*
 * Ties the statements' logic to the firm's services, the kept configuration and the disk. One desk
 * is made here for all users of the module; through it the list of files is read and stored and
 * signatures are looked up. Downloads go another way: a file source asks the same query system and
 * writes each file to the folder chosen for statements.
 */
import { writeNewFile } from '@ob/node';
import { firmToday, host, requestSign } from '@ob/renderer';
import type { FileSource } from '@ob/trade';
import { oper_type, PB_LBM, shiftDay, sign_main_type, signAgreement, type TradeRow, textOf } from '@ob/trade';
import { folderOf } from '@ob/ui';
import { dataOf } from '../../common/query-connector';
import { askQuerySystem } from '../../page/query-host';
import { StatementDesk } from '../common/statement-desk';
import { type DownloadTask, fileIn } from '../common/statement-download';
import type { StatementFile, StatementTask } from '../common/statement-files';
import { lastDayOf } from '../common/statement-period';

// What the screen of account statements stands on.

const FILES = 'files';
/** Days. Older statements can't be asked for. */
const KEPT = 400;
const DOWNLOAD_LIMIT = 120_000;
/**
 * Saving and the page's folder tool both use this key; they must agree, or the user would pick a
 * folder that files don't go to.
 */
export const STATEMENT_FOLDER = 'StatementDownloadConfig';

/**
 * Looked up at each use rather than when the module loads.
 */
const kept = () => host.configs.getInstance('AccountStatements', true);

/** Asks the system that has the statements. */
export const askStatements = async (interface_id: number, body: TradeRow, isQuery = true): Promise<unknown> =>
  dataOf(await askQuerySystem({ system_id: PB_LBM.VELTA_QRY, interface_id, body, isQuery }));

/** The customer's agreement. */
export const signerOf = ({ pty_id, row }: Pick<StatementTask, 'pty_id' | 'row'>): TradeRow => ({
  ...{ sign_main_type: sign_main_type.custid, sign_main_id: pty_id, fundacct: textOf(row['fundacct']) },
  agree_id: signAgreement.accountAssetStament,
});

export const desk = new StatementDesk({
  kept: {
    get: () => kept().get(FILES, []) as readonly StatementFile[],
    // Old files are dropped with every store. The last day of the period decides:
    // 20260202-20260227 is judged by 20260227, and days written YYYYMMDD compare rightly as text.
    set(files) {
      const oldest = shiftDay(firmToday(), -KEPT);
      kept().set(
        FILES,
        files.filter(({ assetDate }) => lastDayOf(assetDate) >= oldest),
        true,
      );
    },
  },
  askStatements,
  // A missing answer and one with an errcode other than 0 both throw, so a failed query isn't
  // taken for a customer who hasn't signed.
  async signatureOf(task) {
    const [answer] = await requestSign({ ...signerOf(task), oper_type: oper_type.queryStatus });
    if (answer?.errcode !== 0) throw new Error(answer?.errmsg || '没有应答');
    // Picks the row of this very customer, comparing as text. Without such a row the state is the
    // text of undefined.
    const own = answer.results[0]?.find(({ sign_main_id }) => textOf(sign_main_id) === task.pty_id);
    return textOf(own?.['agree_stat']);
  },
});

export const statementSource = (): FileSource<DownloadTask> => ({
  async fetchFile(task) {
    const interface_id = PB_LBM.STATEMENT_ACCOUNT_ASSET_DOWNLOAD_FILE;
    const urlParams = { applyId: task.id, zipFileName: task.name };
    const request = { system_id: PB_LBM.VELTA_QRY, interface_id, urlParams, timeout: DOWNLOAD_LIMIT };
    return fileIn(dataOf(await askQuerySystem({ ...request, method: 'GET' })), task);
  },
  save: ({ name, base64 }) => writeNewFile(folderOf(STATEMENT_FOLDER), name, base64),
  atOnce: 5,
});
