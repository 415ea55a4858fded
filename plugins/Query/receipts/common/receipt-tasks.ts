import { isEmail, PB_LBM, processLog, recordsIn, splitList, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { computed, makeObservable, observable, observableRef, runInAction } from 'mobx';
import type { ReceiptRequest } from './receipt-service';

// Task flows: receipts of chosen products, mailed to chosen addresses as soon as there are any. A mail can't be called
// back, so a task is switched on by a word of its own, and is changed only while it is off.

/** What is asked for, as the query bar tells it. */
export interface ReceiptQuestion {
  readonly projectids: string;
  readonly voucher_type: string;
}

export interface ReceiptHost {
  call(request: ReceiptRequest): Promise<TradeRow>;
  /** The user's word. */
  agrees(title: string, message: string): Promise<boolean>;
  /** `reason`: why it isn't done. */
  show(title: string, message: string, reason: string): void;
}

/** What a task is about. */
export interface ReceiptSettings {
  readonly projectids: string;
  /** Separated by commas; all of them when it is empty. */
  readonly voucher_type: string;
  readonly emails: string;
}

const [ON, OFF] = ['1', '0'];
const EDIT = '编辑任务流';
const DELETE = '删除任务流';
const UNHEARD = '未收到应答，是否生效以任务列表为准';
/** What has become of a change. One without an answer may have been made all the same. */
const told = (fault: string, done: string, failed: string) =>
  fault === UNHEARD ? failed.replace('失败', '结果未知') : fault ? failed : done;
export const lockedTip = '需取消启用才可编辑此任务，取消启用将自动取消此任务流发送';

export const isOn = ({ receipt_status }: TradeRow): boolean => textOf(receipt_status) === ON;

const switching = {
  on: {
    question: '启用后将根据设置条件进行回单自动发送，发送的文件不可撤回，请确认是否启用此任务',
    ...{ done: '启用成功', failed: '启用失败' },
  },
  off: {
    question: '取消启用后,将不进行回单自动发送,是否取消该任务',
    ...{ done: '已取消任务流发送', failed: '取消任务流发送失败' },
  },
} as const;

export class ReceiptTasks {
  rows: readonly TradeRow[] = [];
  isLoading = false;
  /** Why the rows may not be what the service has. */
  fault = '';
  /** Tasks whose switch stands where its user has put it, until that is decided. */
  private readonly turned = observable.map<string, boolean>();
  private question: ReceiptQuestion = { projectids: '', voucher_type: '' };
  private asked = 0;

  constructor(private readonly host: ReceiptHost) {
    makeObservable(this, { rows: observableRef, isLoading: observableRef, fault: observableRef, keyed: computed });
  }

  /** The rows as a grid keeps them apart. */
  get keyed(): readonly TradeRow[] {
    return this.rows.map((row) => ({ ...row, kid: textOf(row['receiptno']) }));
  }

  /** The last question again, unless another is given. */
  async query(question = this.question): Promise<void> {
    this.question = question;
    const asked = ++this.asked;
    runInAction(() => {
      this.isLoading = true;
    });
    const told = await this.told({
      interface_id: PB_LBM.RECEIPT_SENDING_SENTING_QUERY_INTERFACE,
      urlParams: { ...question },
    });
    if (asked !== this.asked) return;
    runInAction(() => {
      this.isLoading = false;
      this.fault = told.fault;
      if (!told.fault) this.rows = recordsIn(told.data);
    });
  }

  /** They belong to who was logged in. */
  clear(): void {
    this.asked++;
    this.question = { projectids: '', voucher_type: '' };
    runInAction(() => Object.assign(this, { rows: [], fault: '', isLoading: false }));
  }

  /** Where the switch of a task stands. */
  isShownOn(row: TradeRow): boolean {
    return this.turned.get(textOf(row['receiptno'])) ?? isOn(row);
  }

  isTurning(row: TradeRow): boolean {
    return this.turned.has(textOf(row['receiptno']));
  }

  async turn(row: TradeRow, isNowOn: boolean): Promise<void> {
    const no = textOf(row['receiptno']);
    if (this.turned.has(no)) return;
    runInAction(() => this.turned.set(no, isNowOn));
    const { question, done, failed } = switching[isNowOn ? 'on' : 'off'];
    const receipt_status = isNowOn ? ON : OFF;
    const isAgreed = await this.host.agrees(EDIT, question);
    const fault = isAgreed ? await this.manage('U', { ...row, receipt_status }) : undefined;
    runInAction(() => {
      this.turned.delete(no);
      if (fault !== '') return;
      this.rows = this.rows.map((one) => (textOf(one['receiptno']) === no ? { ...one, receipt_status } : one));
    });
    if (fault === undefined) return;
    this.host.show(EDIT, told(fault, done, failed), fault);
    // it may have been taken all the same; and what was asked for before is no answer to how it is now
    if (fault || this.isLoading) await this.query();
  }

  async remove(row: TradeRow): Promise<void> {
    const message = isOn(row) ? '删除将自动取消此任务流发送，是否确认删除此任务' : '是否确认删除此任务';
    if (!(await this.host.agrees(DELETE, message))) return;
    const fault = await this.manage('D', { receiptno: row['receiptno'] });
    void this.query();
    this.host.show(DELETE, told(fault, '删除成功', '删除失败'), fault);
  }

  /** A new task, or other settings for one. Why that failed, or ''. */
  async save(settings: ReceiptSettings, row?: TradeRow): Promise<string> {
    const fault = await this.manage(row ? 'U' : 'A', { ...row, ...settings, ...(!row && { receipt_status: OFF }) });
    void this.query();
    if (fault !== UNHEARD) return fault;
    // saved once more it might be there twice
    this.host.show(row ? EDIT : '新增任务流', '保存结果未知', fault);
    return '';
  }

  /** Why it failed, or ''. */
  private async manage(action: 'A' | 'U' | 'D', { kid: _, ...task }: TradeRow): Promise<string> {
    const interface_id = PB_LBM.RECEIPT_SENDING_SENTING_MANAGE_INTERFACE;
    return (await this.told({ interface_id, method: 'POST', body: { ...task, action } })).fault;
  }

  private async told(request: ReceiptRequest): Promise<{ fault: string; data?: unknown }> {
    // only a change may have been made without an answer
    const unheard = request.method === 'POST' ? UNHEARD : '';
    try {
      const { errorCode, errorMsg, data } = await this.host.call(request);
      const code = textOf(errorCode);
      if (code === '0') return { fault: '', data };
      return { fault: textOf(errorMsg) || (code ? `错误码${code}` : unheard || '错误码未知') };
    } catch (error) {
      processLog.error('[Query][receipts]', request.interface_id, error);
      if (!(error instanceof Error)) return { fault: String(error) };
      return { fault: (error.cause === TIMED_OUT && unheard) || error.message };
    }
  }
}

/** What is wrong with the settings of a task, or ''. */
export function settingsFault({ projectids, emails }: ReceiptSettings): string {
  const addresses = splitList(emails);
  if (!projectids) return '请选择产品账户';
  if (!addresses.length) return '请填写接收邮箱';
  const wrong = addresses.find((address) => !isEmail(address));
  if (wrong) return `邮箱格式有误：${wrong}`;
  return new Set(addresses).size < addresses.length ? '接收邮箱重复' : '';
}

/** A task as its list shows it. An id whose name isn't known stays as it is. */
export function namesIn(ids: unknown, nameOf: (id: string) => string | undefined): string {
  return splitList(ids)
    .map((id) => nameOf(id) || id)
    .join();
}
