/*
 * Keeps brokers and newly opened accounts in memory and answers for a small table of clients. The
 * counter queries and open all go through client, which gives either a refusal or the client's
 * entry. What open adds is joined in accounts with rows made from the projects, and editBroker
 * looks there before it lets a broker go. Failures come back as texts, never as exceptions of its
 * own; from the edit methods '' means success.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { accountBusiFlag, marketType } from '../../../base/core/common/vocabulary/codes';
import { fundAccountRow } from '../base-info/accounts';
import type { Project } from '../seed-projects';

// Brokers with their branches, the accounts that products have there, and clients whose accounts can be opened.

export const accountDictionaries = {
  // kinds of accounts, and what products are there for
  81234: { 1: '普通账户', 2: '期货账户', 3: '信用账户', 4: '期权账户', 5: '基金账户' },
  20005: { 1: '私募证券投资基金', 2: '资产管理计划' },
  20006: { 0: '未启用', 1: '正常', 2: '已清盘' },
  70032: { 1: '自主管理', 2: '外部顾问', 8: '绩效分析' },
  50140: { 91: '专业投资者', 92: '产品户', 93: '做市户' },
  910015: { 1: '拆单算法', 2: '算法T0' },
  920114: { 0: '深圳', 1: '上海' },
} as const;

/**
 * The values are keys of dictionary 81234. A busiflag without an entry becomes "1" in accounts.
 */
const kindOf: Readonly<Record<string, string>> = {
  ...{ [accountBusiFlag.futures]: '2', [accountBusiFlag.credit]: '3', [accountBusiFlag.derivative]: '4' },
  [accountBusiFlag.otcfund]: '5',
};

/** Of every client that can be opened. */
const CLIENT_PASSWORD = '246810';
/**
 * `seats` says how many markets have a card, Shanghai first: 2 means both, 1 Shanghai alone, 0
 * none.
 */
const clients: readonly (readonly [fundacct: string, name: string, asset_type: string, seats: number])[] = [
  ['6600001', '远山一号', '1', 2],
  ['6600002', '远山二号', '3', 2],
  // the counter doesn't know what kind of account this is, and of the last one no shareholder cards
  ['6600003', '长河稳健', '', 1],
  ['6600004', '长河进取', '1', 0],
];

/**
 * On failure `refusal` is set. On success `row` is, except for seats, which answers in `rows` and
 * leaves both unset.
 */
interface Counted {
  readonly refusal?: string;
  readonly row?: TradeRow;
}

export class AccountDesk {
  readonly brokers: TradeRow[] = [
    { brokerid: 1, brokername: '本部', shortname: '本部', tradesites: '1', status: '1', remark: '' },
    { brokerid: 2, brokername: '合作席位', shortname: '合作', tradesites: '2', status: '1', remark: '' },
  ];
  readonly branches: readonly TradeRow[] = [
    { brokerorgid: '101', brokerorgname: '总部营业部', brokerid: 1 },
    { brokerorgid: '102', brokerorgname: '滨江营业部', brokerid: 1 },
    { brokerorgid: '201', brokerorgname: '合作营业部', brokerid: 2 },
  ];
  /**
   * Only open adds to it and nothing here removes, so an opened account lasts as long as the desk.
   */
  private readonly opened: TradeRow[] = [];

  constructor(private readonly projects: readonly Project[]) {}

  /**
   * Built anew at each reading, so changes to projects show at once. All of their accounts are put
   * under broker 1, which therefore can't be removed while there are projects.
   */
  get accounts(): readonly TradeRow[] {
    const known = this.projects.map((project) => ({
      ...{ ...fundAccountRow(project), fundacctfullname: project.fundname, brokerid: 1, brokerorg: '101' },
      ...{ fundaccttype: kindOf[project.busiflag] ?? '1', opendate: '20200102', trademode: '0', remark: '' },
    }));
    return [...known, ...this.opened];
  }

  /**
   * Numbers carry the broker in front: broker 1 has 11 and 12, broker 2 only 21.
   */
  templatesOf(brokerid: unknown): readonly TradeRow[] {
    const names = textOf(brokerid) === '2' ? ['合作账户'] : ['普通账户', '产品账户'];
    return names.map((name, at) => ({ sno: Number(brokerid) * 10 + at + 1, name, brokerid }));
  }

  /** What a counter tells of a client whose password is right. */
  private client({ fundacct, password }: TradeRow): Counted & { readonly known?: (typeof clients)[number] } {
    const known = clients.find(([account]) => account === textOf(fundacct));
    if (!known) return { refusal: `柜台没有资金账号${textOf(fundacct)}` };
    return password === CLIENT_PASSWORD ? { known } : { refusal: '交易密码错误' };
  }

  counterAccount(params: TradeRow): Counted {
    const { refusal = '', known } = this.client(params);
    if (!known) return { refusal };
    const [fund_account, , asset_type] = known;
    // Client 6600001 becomes 96600001 here.
    const client_id = `9${fund_account}`;
    return { row: { client_id, asset_type, client_branch_no: '102', branch_no: '10', fund_account } };
  }

  counterClient(params: TradeRow): Counted {
    const { refusal = '', known } = this.client(params);
    if (!known) return { refusal };
    const [account, clientname] = known;
    return {
      row: {
        ...{ clientname, clientfullname: `${clientname}私募证券投资基金`, opendate: '20240315', brokerorg: 102 },
        ...{ idtype: '营业执照', idsno: `91310000${account}`, idaddress: '滨江路1号', clientstatus: '正常' },
      },
    };
  }

  seats(params: TradeRow): Counted & { readonly rows: readonly TradeRow[] } {
    const { refusal, known } = this.client(params);
    if (!known) return { refusal: refusal ?? '', rows: [] };
    const [account, , , count] = known;
    // Cutting the list by the client's count leaves out Shenzhen first. For 6600001 the cards are
    // B660000101 and 0660000101. A client with none gets empty rows but no refusal, which tells it
    // from a failed login.
    const rows = [marketType.sh, marketType.sz].slice(0, count).map((market) => ({
      ...{ market, secuid: `${market === marketType.sh ? 'B' : '0'}${account}01`, mainflag: '1', status: '0' },
      ...{ regflag: '1', seat: market === marketType.sh ? '22001' : '330001', secuidrights: '', creditflag: '0' },
    }));
    return { rows };
  }

  /** A client's account becomes one of the firm's, once. Answers its number, or why not. */
  open(params: TradeRow): Counted {
    const { exfundacct, trdpwd, fundacctname, fundaccttype, brokerid, orgid, brokerorg, custid, opendate } = params;
    const account = textOf(exfundacct);
    // The password comes first, so that nothing about the account is told to those who don't have
    // it.
    const { refusal, known } = this.client({ fundacct: account, password: trdpwd });
    if (!known) return { refusal: refusal ?? '' };
    // This keeps an account from being opened twice; it looks through the rows of projects as well
    // as earlier openings.
    if (this.accounts.some((one) => one['exfundacct'] === account)) return { refusal: `资金账号${account}已经开立` };
    if (!textOf(orgid) || !textOf(fundaccttype)) return { refusal: '所属机构和账号类型不能为空' };
    // The firm's own number puts 77 before the outer one, so 6600001 becomes 776600001. An empty
    // name falls back to the client's.
    const row = {
      ...{
        fundacct: `77${account}`,
        exfundacct: account,
        fundacctname: textOf(fundacctname) || known[1],
        fundaccttype,
      },
      ...{ fundacctfullname: params['fundacctfullname'], brokerid: Number(brokerid), brokerorg: textOf(brokerorg) },
      ...{ orgid, custid, opendate, trademode: '0', remark: textOf(params['remark']) },
    };
    this.opened.push(row);
    return { row };
  }

  /** Adds (A), changes (U) or removes (D) a broker. Answers why not, or ''. */
  editBroker(params: TradeRow): string {
    // A missing number becomes NaN, which equals no broker: a change or removal is then refused as
    // not found, and an addition by the check for a positive number below.
    const id = Number(params['brokerid']);
    const at = this.brokers.findIndex(({ brokerid }) => brokerid === id);
    const name = textOf(params['brokername']).trim();
    const { action } = params;
    if (action === 'A' && at >= 0) return `经纪商编号${id}已存在`;
    if (action !== 'A' && at < 0) return `经纪商编号${id}不存在，可能已被删除`;
    if (action === 'D') {
      // Compared strictly as numbers, which is why open stores brokerid through Number().
      if (this.accounts.some(({ brokerid }) => brokerid === id)) return '该经纪商还有资金账号，不能删除';
      this.brokers.splice(at, 1);
      return '';
    }
    if (!(id > 0) || !name) return '经纪商编号和名称不能为空';
    // Reached by additions and by every action but D. Fields left out take these defaults, not the
    // broker's former values.
    const { shortname = '', tradesites = '', status = '1', remark = '' } = params;
    // Spreading the old row first keeps contact, phone and address from editBrokerInfo. For an
    // addition the index is -1, which gives undefined and spreads to nothing.
    const row = { ...this.brokers[at], brokerid: id, brokername: name, shortname, tradesites, status, remark };
    if (at < 0) this.brokers.push(row);
    else this.brokers[at] = row;
    return '';
  }

  /** What else is known of one: its sites, and who answers there. */
  editBrokerInfo(params: TradeRow): string {
    const broker = this.brokers.find(({ brokerid }) => brokerid === Number(params['brokerid']));
    if (!broker) return `经纪商编号${textOf(params['brokerid'])}不存在`;
    const { contact = '', phone = '', address = '' } = params;
    // Writes into the broker itself. D blanks the three fields and leaves the broker; any other
    // action sets them, and those left out become blank too.
    Object.assign(
      broker,
      params['action'] === 'D' ? { contact: '', phone: '', address: '' } : { contact, phone, address },
    );
    return '';
  }
}
