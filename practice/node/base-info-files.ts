/*
 * Turns the tables of stocks, funds, bonds and options into gzipped JSON, publishes them and tells
 * where each lies and what its digest is. The work is done when the returned function is first
 * called; later calls get the same object, with the securities as they stood then. Stocks and OTC
 * funds share one function number and are kept apart by their folders, /base/ and /base/W/.
 */
import { createHash } from 'node:crypto';
import { constants, gzipSync } from 'node:zlib';
import {
  type BaseInfoFileContent,
  type BaseInfoFiles,
  OTC_FUNDS_FILE,
} from '../../base/backend/common/base-info/files';
import type { Dataset } from '../../base/core/common/dataset';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { bondTable, isOption, isOtcFund, isStock, optionTable, stockTable } from '../common/base-info/securities';
import { hasBondInfo } from '../common/bonds/terms';
import type { Securities } from '../common/securities';
import type { ContentServer } from './content-server';

/** Puts the large sets of securities on the content server when they are first asked for. */
export function baseInfoFiles(content: ContentServer, securities: Securities): () => BaseInfoFiles {
  let files: BaseInfoFiles | undefined;
  return () => {
    files ??= {
      [PB_LBM.QUERY_STOCK_INFO]: publish(
        PB_LBM.QUERY_STOCK_INFO,
        '/base/',
        stockTable(securities.of((security) => isStock(security) && !isOtcFund(security))),
      ),
      [OTC_FUNDS_FILE]: publish(PB_LBM.QUERY_STOCK_INFO, '/base/W/', stockTable(securities.of(isOtcFund))),
      [PB_LBM.QUERY_BOND_INFO]: publish(PB_LBM.QUERY_BOND_INFO, '/base/', bondTable(securities.of(hasBondInfo))),
      [PB_LBM.QUERY_STOCKOPTION_INFO]: publish(
        PB_LBM.QUERY_STOCKOPTION_INFO,
        '/base/',
        optionTable(securities.of(isOption)),
      ),
    };
    return files;
  };

  function publish(funcId: number, folder: string, { keys, rows }: Dataset) {
    const file: BaseInfoFileContent = { data: [{ columns: keys, rows: rows as unknown[][] }] };
    // Speed counts for more than size here, since compressing is synchronous and holds up the call
    // that asked first.
    const body = gzipSync(JSON.stringify(file), { level: constants.Z_BEST_SPEED });
    const path = `${folder}${funcId}.gz`;
    content.publish(path, { type: 'application/gzip', body });
    // The digest is taken of the compressed bytes, as they are fetched, so a reader has to check
    // it before unpacking.
    return { url: content.origin + path, md5: createHash('md5').update(body).digest('hex'), funcId };
  }
}
