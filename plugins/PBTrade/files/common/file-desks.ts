import { WK_SUBTOPIC } from '@ob/trade';
import { type OrderKind, orderKinds, taskKinds } from './order-kinds';

type FileTopics = Readonly<
  Record<keyof typeof WK_SUBTOPIC.WKConditionOrder & keyof typeof WK_SUBTOPIC.WKFileOrder, string>
>;

/** Files that one thread reads from a folder of their own, and what it and its window call what they say to each other. */
export interface FileDesk {
  readonly worker: 'WKFileOrder' | 'WKConditionOrder';
  /** What users call the files. */
  readonly caption: string;
  readonly topics: FileTopics;
  /** The terminal ends. */
  readonly finish: string;
  readonly kinds: readonly OrderKind[];
  /** The day's record, in the user's folder of the day's logs. */
  readonly record: string;
}

export const orderDesk: FileDesk = {
  ...{ worker: 'WKFileOrder', caption: '文件单', topics: WK_SUBTOPIC.WKFileOrder },
  ...{ finish: WK_SUBTOPIC.finishWriteToFileMonitor, kinds: orderKinds, record: 'orderImportMonitor.log' },
};

/** Files that create, change and stop tasks: orders that wait at the firm for their condition. */
export const taskDesk: FileDesk = {
  ...{ worker: 'WKConditionOrder', caption: '策略单', topics: WK_SUBTOPIC.WKConditionOrder },
  ...{ finish: WK_SUBTOPIC.finishWriteToConditionMonitor, kinds: taskKinds, record: 'conditionImportMonitor.log' },
};
