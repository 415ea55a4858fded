import { processLog } from '../../../core/common/process-log';
import { numberOf, type TradeRow, textOf } from '../../../core/common/trade/row';
import type { PushedMessage } from '../../../schema/common/records';

/** A message on its way through the push side. What the terminal says itself lacks most of the firm's fields. */
export type TopicMessage = Partial<PushedMessage> & { topic: string; data: TradeRow[] };

/** Records of the compact topics come without a key: these fields make it. */
const miniKeys: Readonly<Record<string, readonly string[]>> = {
  'mini.asset': ['projectid'],
  'mini.stkhold': ['projectid', 'stkcode', 'direction', 'hedgeflag', 'secuid'],
  'mini.order': ['ordersno'],
  'mini.match': ['matchsno'],
  'mini.credit.contract': ['open_date', 'contract_sno'],
  'mini.algo': ['instr_no', 'stkcode'],
};

/** Remembers how new each record is that was passed on: the firm sends some again, and not always in order. */
export class TopicRows {
  private readonly newest = new Map<string, Map<unknown, number>>();

  clear(): void {
    this.newest.clear();
  }

  /** Gives the rows of the message their key and answers those that are newer than what was passed on. */
  take(topic: string, message: TopicMessage): TradeRow[] {
    if (message.mid === undefined || message.mid === null || !Array.isArray(message.data)) return [];
    const known = this.newest.get(topic) ?? new Map<unknown, number>();
    this.newest.set(topic, known);
    // notices have their number as text
    let mid = numberOf(message.mid);
    const isNewest = mid === -1;
    const newer = message.data.filter((row, index) => {
      row['kid'] ||= keyOf(topic, row, `${topic}-${message.mid}-${index}-${message.subid}`);
      const newest = known.get(row['kid']);
      // one without a number is as new as can be: each of its records goes before what there is of it
      if (isNewest) mid = Math.max(mid, newest === undefined ? 0 : newest + 1);
      if (newest && mid <= newest) {
        processLog.debug('[PBAgent.msgpub] [mid <= maxmids]', topic, row['kid'], mid, newest);
        return false;
      }
      known.set(row['kid'], mid);
      return true;
    });
    // who keeps the records tells by it which is newer
    if (isNewest) message.mid = mid;
    return newer;
  }
}

function keyOf(topic: string, row: TradeRow, otherwise: string): string {
  const fields = miniKeys[topic];
  if (!fields) return otherwise;
  const key = fields.map((field) => textOf(row[field])).join('');
  // the part of a holding that belongs to a scheme would take the place of the whole
  return Number(row['schemeid']) ? `${key}_${row['schemeid']}` : key;
}
