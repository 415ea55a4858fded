/*
 * Keeps the limits for strategies in memory, as one record of texts per organisation beside a
 * common one under '@'. `rows` lists them and `change` adds, updates or deletes a record, storing
 * nothing until all checks have passed. The keys of `defaults` are also the list of names that a
 * change may use.
 */
import { recordsIn, type TradeRow, textOf } from '../../base/core/common/trade/row';

/** Of every organisation that has none of its own. */
export const ALL_ORGANISATIONS = '@';

const defaults: Readonly<Record<string, string>> = {
  ...{ strategy_file_size_mbpf: '100', strategy_space_size_gb: '5', instance_run_times_pd: '50' },
  ...{ instance_num_limit: '20', instance_cpu_ratio: '150', instance_mem_gb: '1', order_speed_nps: '100' },
  ...{ func_speed_nps: '', allow_start_security_sandbox: '1', syscall_deny_list: 'send,sendto' },
  ...{ thread_num_limit: '1000', instance_bind_nodesno: '', config_file_times_pins: '20', config_file_size_mbpf: '5' },
  ...{ file_upload_num_pt: '50', query_request_num_limit_pt: '5000', logger_flush_level: '4' },
  user_logger_flush_level: '4',
};

/** The machines on which strategies run. */
export const strategyNodes = [1, 2].map((node_sno) => ({
  ...{ node_sno, node_name: `托管节点${node_sno}`, node_ip: `10.8.0.${node_sno}`, status: '1', remark: '' },
}));

/** What the strategies of an organisation may use. */
export class StrategyLimits {
  private readonly records = new Map<string, Readonly<Record<string, string>>>([[ALL_ORGANISATIONS, defaults]]);

  constructor(private readonly organisations: () => readonly TradeRow[]) {}

  /** The common ones, and those of the organisation; of all without one. */
  rows(orgid: string): TradeRow[] {
    // The common rows come first and aren't merged with the organisation's own, so a key set in
    // both appears twice, told apart by `orgid`.
    return [...this.records].flatMap(([own, values]) =>
      !orgid || own === ALL_ORGANISATIONS || own === orgid
        ? Object.entries(values).map(([param_key, param_value]) => ({ orgid: own, param_key, param_value }))
        : [],
    );
  }

  /** Answers why nothing was changed, or ''. */
  change({ cmd, orgid: asked, manager_param_list }: TradeRow): string {
    const orgid = textOf(asked);
    const known = this.records.get(orgid);
    // Adding needs a free place, any other command an existing record. The common record is there
    // from the start, so it can be updated but not added.
    if (cmd === 'A' ? known : !known) return cmd === 'A' ? '该机构已有策略参数' : '该机构没有策略参数';
    if (cmd === 'D') {
      if (orgid === ALL_ORGANISATIONS) return '公共策略参数不能删除';
      this.records.delete(orgid);
      return '';
    }
    if (cmd !== 'A' && cmd !== 'U') return `cmd有误：${textOf(cmd)}`;
    if (!known && !this.organisations().some((one) => textOf(one['orgid']) === orgid)) return `机构不存在：${orgid}`;
    const given = recordsIn(manager_param_list);
    const unknown = given.find(({ key }) => !(textOf(key) in defaults));
    if (unknown) return `参数不存在：${textOf(unknown['key'])}`;
    const values = Object.fromEntries(given.map(({ key, value }) => [textOf(key), textOf(value)]));
    // Negated so that texts which are no numbers fail too: "abc" becomes NaN, and NaN > 0 is
    // false. Names that weren't given are passed over.
    const wrong = ['file_upload_num_pt', 'instance_num_limit'].find(
      (name) => name in values && !(Number(values[name]) > 0),
    );
    if (wrong) return `${wrong}应大于0`;
    // An update keeps the values it doesn't mention; an added record holds just those given. A new
    // object is stored, so `defaults` stays unchanged.
    this.records.set(orgid, { ...known, ...values });
    return '';
  }
}
