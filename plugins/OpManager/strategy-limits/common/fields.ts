// What the strategies of an organisation may use of the machines that they run on.

export interface LimitField {
  /**
   * Ties everything together: the param_key in the firm's answer, the name of the form field and
   * the key that is sent on saving. If it differs from the firm's key, the limit shows no value.
   */
  readonly field: string;
  /**
   * Heads the column, labels the form field, begins its messages and is sent along as name. The
   * column's width follows its length.
   */
  readonly text: string;
  /**
   * What the form of a new record begins with, as a text. For a select it is the value of an
   * option, not its label: '4' stands for '4-ERROR'. For a DownSelect it is split at its commas,
   * so 'send,sendto' chooses two.
   */
  readonly defaultValue: string;
  /**
   * An input takes a number above 0, except func_speed_nps, which is free text. A select takes one
   * option, a DownSelect several, which are stored joined by commas.
   */
  readonly type: 'input' | 'select' | 'DownSelect';
  readonly required: boolean;
  /**
   * Reaches the form for number fields alone; a select or a text would ignore it.
   */
  readonly unit?: string;
  /** Which options it has. */
  readonly option?: 'allow_start_security_sandbox_options' | 'logger_level' | 'nodeData';
  /** The column that has the chosen option's label. */
  readonly showField?: string;
  /** The field that has to be switched on for this one. */
  readonly disableString?: string;
}

/**
 * The order here is the order of the columns, of the form fields and of the parameters sent. A
 * disableString has to name a field that is on at '1'.
 */
export const limitFields: readonly LimitField[] = [
  {
    field: 'strategy_file_size_mbpf',
    text: '单个策略存储空间大小上限(MB)',
    defaultValue: '100',
    type: 'input',
    required: true,
  },
  {
    field: 'strategy_space_size_gb',
    text: '总策略存储空间大小上限(GB)',
    defaultValue: '5',
    type: 'input',
    required: true,
  },
  {
    field: 'instance_run_times_pd',
    text: '单交易日实例运行次数上限',
    defaultValue: '50',
    type: 'input',
    required: true,
  },
  { field: 'instance_num_limit', text: '总实例数量上限', defaultValue: '20', type: 'input', required: true },
  {
    field: 'instance_cpu_ratio',
    text: '单个实例CPU资源上限（单核CPU的百分比）',
    defaultValue: '150',
    type: 'input',
    required: true,
    unit: '%',
  },
  { field: 'instance_mem_gb', text: '单个实例内存空间大小上限(GB)', defaultValue: '1', type: 'input', required: true },
  { field: 'order_speed_nps', text: '单一功能号流速上限（笔/秒）', defaultValue: '100', type: 'input', required: true },
  { field: 'func_speed_nps', text: '指定功能号流速上限（笔/秒）', defaultValue: '', type: 'input', required: false },
  {
    field: 'allow_start_security_sandbox',
    text: '是否启用安全沙箱',
    defaultValue: '1',
    type: 'select',
    required: false,
    option: 'allow_start_security_sandbox_options',
    showField: 'allow_start_security_sandbox_label',
  },
  {
    field: 'syscall_deny_list',
    text: '系统调用黑名单',
    defaultValue: 'send,sendto',
    type: 'DownSelect',
    required: false,
    disableString: 'allow_start_security_sandbox',
  },
  { field: 'thread_num_limit', text: '最大线程数', defaultValue: '1000', type: 'input', required: false },
  {
    field: 'instance_bind_nodesno',
    text: '实例绑定节点',
    defaultValue: '',
    type: 'select',
    required: false,
    option: 'nodeData',
    showField: 'instance_bind_nodesno_label',
  },
  {
    field: 'config_file_times_pins',
    text: '单个实例配置文件修改次数上限',
    defaultValue: '20',
    type: 'input',
    required: true,
  },
  {
    field: 'config_file_size_mbpf',
    text: '单个配置文件大小上限(MB)',
    defaultValue: '1',
    type: 'input',
    required: true,
  },
  { field: 'file_upload_num_pt', text: '单次上传文件数量上限', defaultValue: '50', type: 'input', required: true },
  {
    field: 'query_request_num_limit_pt',
    text: '单次最大查询请求数量限制',
    defaultValue: '5000',
    type: 'input',
    required: false,
  },
  {
    field: 'logger_flush_level',
    text: '框架日志刷盘级别',
    defaultValue: '4',
    type: 'select',
    required: false,
    option: 'logger_level',
  },
  {
    field: 'user_logger_flush_level',
    text: '用户日志刷盘级别',
    defaultValue: '4',
    type: 'select',
    required: false,
    option: 'logger_level',
  },
];
