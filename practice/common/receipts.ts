/*
 * Keeps the tasks for mailing receipts in memory, and lists or changes them on request. Both ways
 * take the set of products the user has: a task is listed when one of its products is among them,
 * but changed only when all are. manage returns at the first check that fails, so nothing is
 * stored before all have passed.
 */
import { isEmail } from '../../base/core/common/text';
import { splitList, type TradeRow, textOf } from '../../base/core/common/trade/row';

// The service that mails receipts. Its tasks belong to the institution: every user with the menu sees those of his
// products.

/** What receipts there are. */
export const receiptDictionaries = {
  920074: { 1: '成交确认单', 2: '委托确认单', 3: '资金对账单', 4: '交割单' },
};
/** Kinds of products, and those that receipts are sent for. */
const extendedTypes = ['11', '12', '13'] as const;
/**
 * The remainder picks the kind: 7 % 3 is 1, which gives '12'. It needs a whole fundid of 0 or more
 * to be sure of an entry.
 */
export const extendedTypeOf = (fundid: number): string => extendedTypes[fundid % extendedTypes.length]!;
export const receiptFundTypes = extendedTypes.slice(0, 2).join();

interface ReceiptTask {
  readonly receiptno: string;
  readonly projectids: string;
  readonly voucher_type: string;
  readonly emails: string;
  readonly receipt_status: string;
}

/**
 * An empty side sets no condition: a filter left out finds all, and a task without voucher types
 * suits any filter.
 */
const meet = (some: readonly string[], others: readonly string[]) =>
  !some.length || !others.length || some.some((one) => others.includes(one));

export class ReceiptTasks {
  private readonly tasks = new Map<string, ReceiptTask>();
  private lastNo = 0;

  constructor(projectids: readonly number[]) {
    const [first, second, third] = projectids;
    this.add({ projectids: [first, second].join(), voucher_type: '1,3', emails: 'ops@receipts.example' }, '1');
    this.add({ projectids: textOf(third), voucher_type: '', emails: 'desk@receipts.example,audit@receipts.example' });
  }

  find({ projectids, voucher_type }: TradeRow, own: ReadonlySet<string>): ReceiptTask[] {
    return [...this.tasks.values()].filter(
      (task) =>
        splitList(task.projectids).some((id) => own.has(id)) &&
        meet(splitList(projectids), splitList(task.projectids)) &&
        meet(splitList(voucher_type), splitList(task.voucher_type)),
    );
  }

  /** What the service says against it, or ''. */
  manage({ action, ...given }: TradeRow, own: ReadonlySet<string>): string {
    const no = textOf(given['receiptno']);
    const task = this.tasks.get(no);
    if (action !== 'A' && !task) return `任务流不存在：${no}`;
    if (task && !splitList(task.projectids).every((id) => own.has(id))) return '没有任务流全部产品的权限';
    if (action === 'D') return this.tasks.delete(no) ? '' : `任务流不存在：${no}`;
    if (action !== 'A' && action !== 'U') return `action有误：${textOf(action)}`;
    const projects = splitList(given['projectids']);
    const emails = splitList(given['emails']);
    if (!projects.length) return 'projectids不能为空';
    if (!projects.every((id) => own.has(id))) return '没有产品的权限';
    if (!emails.length || !isEmail(emails)) return '邮箱格式有误';
    // An enabled task can still be sent with another status, as long as these three stay as
    // stored. To edit it, one has to switch it off first.
    const isChanged =
      task && (['projectids', 'voucher_type', 'emails'] as const).some((key) => task[key] !== given[key]);
    if (isChanged && task.receipt_status === '1') return '任务流已启用，不能修改';
    // Without a known task the number is undefined, and the default of add then draws the next
    // one.
    this.add(given, textOf(given['receipt_status']) === '1' ? '1' : '0', task?.receiptno);
    return '';
  }

  private add(given: TradeRow, receipt_status = '0', receiptno = `${++this.lastNo}`): void {
    const [projectids, voucher_type, emails] = ['projectids', 'voucher_type', 'emails'].map((key) =>
      textOf(given[key]),
    );
    this.tasks.set(receiptno, {
      ...{ receiptno, receipt_status },
      ...{ projectids: projectids!, voucher_type: voucher_type!, emails: emails! },
    });
  }
}
