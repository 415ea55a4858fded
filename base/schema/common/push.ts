import { numericFields } from './numeric-fields';
import type { NoticeEnvelope, PushEnvelope, PushedMessage, Row } from './records';

/** Told of rows that stay as they came although the terminal expects string mode everywhere. */
export type ReportRows = (list: string, message: Row, why: 'dealStrList' | 'notStringMode') => void;

/**
 * The messages of a push, each with its rows under `data`. In string mode decimal texts become numbers, 0 for an empty
 * one. The rows are those of the envelope, changed in place: there may be thousands.
 */
export function pushedMessages(envelope: PushEnvelope, report?: ReportRows): PushedMessage[] {
  return envelope.msg_push_list.map((message) =>
    flatten(message, (list, rows) => {
      const fields = list.startsWith('msg_push_') ? numericFields[list] : undefined;
      if (!envelope.string_mode) report?.(list, message, 'notStringMode');
      else if (fields) toNumbers(rows, fields);
      else report?.(list, message, 'dealStrList');
    }),
  );
}

/** The messages of a notice push. Changes of data win over notices when one message carries both. */
export function noticedMessages(envelope: NoticeEnvelope): PushedMessage[] {
  return envelope.notice_push_list.map((message) => flatten(message));
}

/** Plain fields stay, the list that has rows becomes `data`; of several the last. */
function flatten(message: Row, prepare?: (list: string, rows: Row[]) => void): PushedMessage {
  const flat: Row = { data: [] };
  for (const name in message) {
    const value = message[name];
    if (!Array.isArray(value)) flat[name] = value;
    else if (value.length) {
      prepare?.(name, value);
      flat.data = value;
    }
  }
  return flat as PushedMessage;
}

const converters = new Map<readonly string[], (rows: Row[]) => void>();

/**
 * With the names written out this takes a third of the time that a loop over them does, and it is done for each field of
 * each record. The names are ours, and pushes are read in Node only: a page may compile nothing.
 */
function toNumbers(rows: Row[], fields: readonly string[]): void {
  let convert = converters.get(fields);
  if (!convert) {
    const lines = fields.map((field) => `row.${field}=row.${field}===''?0:Number(row.${field});`);
    convert = new Function('rows', `for(const row of rows){${lines.join('')}}`) as (rows: Row[]) => void;
    converters.set(fields, convert);
  }
  convert(rows);
}

/** The list that carries the rows of a topic. */
export const topicLists: Readonly<Record<string, string>> = {
  stkhold: 'msg_push_stkhold_str_list',
  order: 'msg_push_order_str_list',
  match: 'msg_push_match_str_list',
  asset: 'msg_push_asset_str_list',
  instr: 'msg_push_instr_str_list',
  'credit.contract': 'msg_push_credit_contract_str_list',
  'credit.cash.private': 'msg_push_credit_enable_slo_str_list',
  bbcontract: 'msg_push_bb_contract_str_list',
  advice: 'msg_push_investadvice_str_list',
  multit0stkhold: 'msg_push_multi_t0_stkhold_str_list',
  algotask: 'msg_push_algotask_str_list',
  'mini.asset': 'file_asset_list',
  'mini.stkhold': 'file_stockhold_list',
  'mini.order': 'file_order_list',
  'mini.match': 'file_match_list',
  'mini.credit.contract': 'file_creditcontract_list',
  'mini.algo': 'file_algo_list',
  'etf.arbitrage': 'etf_arbitrage_list',
};
