import { raceTimeout } from '../../../core/common/async';
import { processLog } from '../../../core/common/process-log';
import { readFileTable } from './files';
import type { BaseInfoHost } from './host';
import type { Table } from './table';

const DEFAULT_LIMIT = 5000;

/**
 * The table in a file of the content server, or nothing when the file did not come in time, is not the one that was
 * announced, or can't be read. The caller then asks the back end. A file that comes late is not used, but reported.
 */
export async function loadFile(
  host: Pick<BaseInfoHost, 'clock' | 'fetchFile' | 'report'>,
  url: string,
  md5: string,
  limit: number,
): Promise<Table | undefined> {
  const kind = /\/(\d+)\.gz(?:[?#]|$)/.exec(url)?.[1] ?? '';
  const report = (event: string, property: string, value: string) =>
    host.report(event, { Ombrel_DOWNLOAD_FUNCID: kind, [property]: value });
  const begin = host.clock.passed();

  const fetchTable = async () => {
    try {
      const { text, hasArrived, isValid, error } = await host.fetchFile(url, md5);
      const took = `${host.clock.passed() - begin}ms`;
      report('LOAD_BASE_INFO_FILE_STATUS', 'Ombrel_FILE_STATUS', hasArrived ? '0' : '2');
      if (isValid !== undefined) report('LOAD_BASE_INFO_FILE_VALID', 'Ombrel_VALID', isValid ? '0' : '1');
      if (text === undefined) processLog.warn('[queryFromCDN] 文件不可用', url, error, took);
      else processLog.info('[queryFromCDN] 下载成功', url, took);
      return text === undefined ? undefined : readFileTable(text);
    } catch (error) {
      processLog.warn('[queryFromCDN]', url, error);
      return undefined;
    }
  };
  const late = () => {
    processLog.warn('[queryFromCDN] 超时', url);
    report('LOAD_BASE_INFO_FILE_STATUS', 'Ombrel_FILE_STATUS', '1');
    return undefined;
  };
  return raceTimeout(fetchTable(), limit || DEFAULT_LIMIT, late, host.clock);
}
