/*
 * Fetches the firm's word on versions and unwraps it: a dataset row holds JSON text, and its
 * `data` is what callers get. The callback form does the work, the promise form wraps it, and
 * `runningVersions` supplies the other side of the comparison.
 */
import type { Api } from '../../../backend/common/api';
import { getDatasetValue } from '../../../core/common/dataset';
import { processLog } from '../../../core/common/process-log';
import { isRecord, textOf } from '../../../core/common/trade/row';
import type { Running } from './update-check';

type VersionApi = Pick<Api, 'queryClientVersion'>;

/** Asks the firm which versions of the terminal there are; `checkIsNeedUpdate` reads what it says. Spelt as it is called. */
export function getClientCersion(api: VersionApi, callback: (error: unknown, remoteConfig?: unknown) => void): void {
  api.queryClientVersion((error, answer) => {
    if (error || !answer) {
      processLog.error('[Trade.queryClientVersion]', error);
      // An empty answer without an error still has to fail, or the promise would resolve as if the
      // firm had spoken.
      return callback(error ?? new Error('no answer'));
    }
    const text = textOf(getDatasetValue(answer, 0)[0]?.['ob_version_info']);
    let told: unknown;
    // Only the parsing is guarded. With the callback inside, a fault thrown by it would call it a
    // second time.
    try {
      told = JSON.parse(text);
    } catch (fault) {
      processLog.error('[Trade.queryClientVersion] parse updateInfo error, updateInfo:', text);
      return callback(fault);
    }
    // JSON that is no record, such as `5`, gives undefined without an error, which
    // `checkIsNeedUpdate` takes as no update.
    callback(null, isRecord(told) ? told['data'] : undefined);
  });
}

/** Rejects with `{ apiError, originErr }`. */
export function queryClientVersion(api: VersionApi): Promise<unknown> {
  return new Promise((resolve, reject) => {
    getClientCersion(api, (originErr, remoteConfig) => {
      if (originErr) reject({ apiError: true, originErr });
      else resolve(remoteConfig);
    });
  });
}

/**
 * What is unset becomes "", which differs from whatever version the firm names, so that layer
 * counts as due.
 */
export function runningVersions(env: Readonly<Record<string, string | undefined>>): Running {
  return {
    containerVersion: env['CONTAINER_VERSION'] ?? '',
    contentVersion: env['CONTENT_VERSION'] ?? '',
    platform: env['OB_PLATFORM'] ?? '',
    arch: env['OB_ARCH'] ?? '',
  };
}
