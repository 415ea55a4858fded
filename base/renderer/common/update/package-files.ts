import { isRecord, textOf } from '../../../core/common/trade/row';

/** What a package of new scripts and pages holds, and what it is kept as until the next start. */
export const UPDATE_FILES = {
  package: 'update.zip',
  record: 'update.json',
  /** All that the build writes. */
  content: 'content.zip',
  /** The same for installations that run nothing else. */
  encrypted: 'update.zqar',
} as const;

/** The folder of a package that is being looked at. */
export const UNPACKED = 'unpacked';

/** `update.json` of the package. The next start takes only what has the targets, which are written last. */
export interface UpdateRecord {
  contentVersion: string;
  containerVersion: string;
  /** Of the packed content. */
  md5: string;
  /** The installation that it was fetched for. */
  targetContainerVersion?: string;
  targetContentVersion?: string;
}

export function readUpdateRecord(text: string): UpdateRecord {
  const value: unknown = JSON.parse(text);
  const { contentVersion, containerVersion, md5, ...more } = isRecord(value) ? value : ({} as Record<string, unknown>);
  return {
    ...more,
    contentVersion: textOf(contentVersion),
    containerVersion: textOf(containerVersion),
    md5: textOf(md5).toLowerCase(),
  };
}
