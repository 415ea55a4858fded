import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { processLog } from '../../core/common/process-log';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { md5 } from '../../core/node/digest';
import type { AnswerPackage, ResultSet, Row } from '../../schema/common/records';

// Large answers that rarely change stay on disk, one pair of files for each function and set of parameters:
//   <function>_<key>.data  the answer as the back end wrote it
//   <function>_<key>.md5   its digest, and the parameters that brought it
// A request names the digest of an intact pair, and the back end answers that nothing changed or sends all of it anew.
//
// The digest is removed before the data changes and written after it, so a pair that was interrupted is never intact.
// File names come from our own requests, never from an answer.

/** The functions whose answers are kept: securities, bonds, and futures by market. */
const cachedCalls = new Set<number>([PB_LBM.QUERY_STOCK_INFO, PB_LBM.QUERY_BOND_INFO, PB_LBM.QUERY_FUTURES_INFO]);

/** The common parameters that this cache reads and adds. */
export interface ZipParams {
  g_reqmsgid?: number | string;
  /** "1" when the session uses the cache. A call passes "0" to go around it. */
  g_zipstatus?: string;
  g_zipflag?: string;
  g_zipkey?: string;
  g_zipmd5?: string;
}

/** An answer as a caller gets it. `zipdata` tells where the results came from. */
export type OpenedAnswer = Omit<AnswerPackage, 'zipdata'> & { zipdata?: 'remote' | 'local' | Uint8Array };

interface Pending {
  funcid: number;
  params: unknown;
  name: string;
}

const unzip = promisify(gunzip);

/** Lives in the process that holds the connection, since it has to see requests go and their answers come. */
export class ZipAnswerCache {
  private readonly pending = new Map<string, Pending>();
  private temporary = 0;

  /** `folder` is made when it is first needed. */
  constructor(private readonly folder: string) {}

  takesPart(funcid: number, { g_zipstatus }: ZipParams): boolean {
    return g_zipstatus === '1' && cachedCalls.has(funcid);
  }

  /** The common parameters to send a call with. */
  async prepare<T extends ZipParams>(funcid: number, gparams: T, params: unknown): Promise<T> {
    if (!this.takesPart(funcid, gparams)) return gparams;
    const g_zipkey = md5(JSON.stringify(params ?? null)).slice(0, 12);
    const name = `${funcid}_${g_zipkey}`;
    this.pending.set(String(gparams.g_reqmsgid), { funcid, params, name });
    const g_zipmd5 = await this.intactDigest(name);
    processLog.debug('[zipCache] request', name, g_zipmd5 ?? 'nothing kept');
    return { ...gparams, g_zipflag: '1', g_zipkey, ...(g_zipmd5 && { g_zipmd5 }) };
  }

  /**
   * Puts the kept or unpacked results into an answer that takes part, and leaves every other as it is. An answer that
   * can't be opened gets the error code -1, and the next request asks for everything.
   */
  async open(answer: AnswerPackage): Promise<OpenedAnswer> {
    const request = this.pending.get(answer.reqmsgid);
    this.pending.delete(answer.reqmsgid);
    if (answer.zip_flag !== '1' || answer.errcode) return answer;
    try {
      if (!request) throw new Error('no request that takes part has this message id');
      const results = answer.zipdata
        ? await this.store(request, answer.zipdata, answer.zip_md5)
        : resultsOf(await readFile(this.path(request.name, 'data'), 'utf8'));
      return { ...answer, funcid: request.funcid, results, zipdata: answer.zipdata ? 'remote' : 'local' };
    } catch (error) {
      processLog.error('[zipCache] answer not opened', answer.funcid, answer.reqmsgid, error);
      if (request) await this.forget(request.name).catch((reason) => processLog.error('[zipCache]', reason));
      return { ...answer, zipdata: undefined, errcode: -1, errmsg: '缓存应答解析失败', results: [] };
    }
  }

  /** A full disk costs the copy, not the answer. */
  private async store({ name, params }: Pending, zipped: Uint8Array, digest: string): Promise<ResultSet[]> {
    const text = await unzip(zipped);
    const results = resultsOf(text.toString());
    const temporary = this.path(name, `${process.pid}-${++this.temporary}.tmp`);
    try {
      await mkdir(this.folder, { recursive: true });
      await this.forget(name);
      await writeFile(temporary, text);
      await rename(temporary, this.path(name, 'data'));
      await writeFile(this.path(name, 'md5'), JSON.stringify({ md5: digest, req: params }));
    } catch (error) {
      processLog.error('[zipCache] answer not kept', name, error);
      await rm(temporary, { force: true }).catch(() => {});
    }
    return results;
  }

  /** The digest of a pair whose data is still what it says. */
  private async intactDigest(name: string): Promise<string | undefined> {
    try {
      const kept = JSON.parse(await readFile(this.path(name, 'md5'), 'utf8')) as Row | null;
      return kept?.md5 === md5(await readFile(this.path(name, 'data'))) ? String(kept?.md5) : undefined;
    } catch {
      return undefined; // nothing kept yet, or not readable: the back end sends everything
    }
  }

  private async forget(name: string): Promise<void> {
    await rm(this.path(name, 'md5'), { force: true });
  }

  private path(name: string, ending: string): string {
    return join(this.folder, `${name}.${ending}`);
  }
}

function resultsOf(text: string): ResultSet[] {
  const { data } = JSON.parse(text) as { data?: unknown };
  if (!Array.isArray(data)) throw new Error('the text holds no result sets');
  return data;
}
