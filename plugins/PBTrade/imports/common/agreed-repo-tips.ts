import { pledgeColumns, repoColumns } from './agreed-repos';
import { tipsOf } from './tips';

/** With the numbers that both sides agree on, where the exchange is told them. */
export const repoTips = (hasNumbers: boolean) =>
  tipsOf(hasNumbers ? '新沪深协议回购指令导入模板' : '沪深协议回购指令导入模板', '指令导入模板说明', [
    {
      columns: repoColumns.filter(({ title }) => hasNumbers || title !== 'cbpconfer_id'),
      fields: {
        extraId: ['字符串', '输入用户系统定义的外部指令的序号，与质押库中的外部序号对应。'],
        exfundacct: ['字符串', '下达指令的资金账号。'],
        declared: ['字符串', '成交申报、意向申报、初始申报、到期购回、提前终止、解除质押、质押券变更或到期续做。'],
        direction: ['字符串', '正回购或逆回购。'],
        rate: ['浮点数', '年利率，以小数填写：2.5% 填 0.025，或使用百分比格式的单元格。'],
        instramt: ['浮点数（保留两位小数）', '到期续做的成交金额，或换出孳息的金额，单位为元。'],
        buybackDays: ['整数', '成交申报、意向申报、初始申报和到期续做的回购天数。'],
        trdrivaltrader: ['字符串', '对方交易员的代码。'],
        trdrivaltradername: ['字符串', '对方交易商的名称。'],
        trdrivalcompany: ['字符串', '对方交易商的代码。'],
        trdrivalinvestor: ['字符串', '对方交易主体的代码，深市申报填写。'],
        oriReportId: ['字符串', '对已有合约申报时，该合约的编号。'],
        renewal: ['字符串', '到期续做时填写：原对手方或新对手方，不填为原对手方。'],
        change: ['字符串', '深市质押券变更时填写：换入换出、仅换入、仅换出或换出孳息。'],
        disposal: ['字符串', '深市违约时对方能否处置质押券：同意或不同意，不填为不同意。'],
        grace_days: ['整数', '深市宽限期的天数，不填为0。'],
        cbpconfer_id: ['字符串', '与对方约定的编号。'],
        remarks: ['字符串', '随申报发出的备注。'],
      },
    },
    {
      label: '质押券模板（第二张工作表“质押库”）',
      columns: pledgeColumns,
      fields: {
        extraId: [
          '字符串',
          '此外部序号需与协议回购指令sheet中的外部序号对应上。在申报类型为沪深协议回购的成交申报、意向申报、初始申报以及质押券变更（非换出孽息），此字段为必填项。其他申报类型无需填入质押券信息。',
        ],
        code: [
          '字符串',
          '输入对应协议回购指令的质押券代码信息，如为成交申报、意向申报、初始申报，则为初始入库的质押券代码。如为协议质押券变更，则为出入库的质押券代码。',
        ],
        marketname: ['字符串', '输入质押券代码对应的交易市场信息，分为深市、沪市两个市场。'],
        way: ['字符串', '输入质押券的质押方向，分为入质、出质两种方向。'],
        qty: ['整数', '输入质押券的质押数量，单位为张。'],
        amount: [
          '浮点数（保留两位小数）',
          '输入质押券的质押券的成交金额，根据质押券总面值 * 折算比例计算得到成交金额。此字段为必填项。',
        ],
        property: [
          '字符串',
          '输入质押券的质押券性质，只有深圳固收平台债券需要输入此信息。分为非限售流通和限售流通两种类型。',
        ],
      },
    },
  ]);
