import { mul } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isConvertibleBond } from '../../../base/core/common/trade/security-kinds';
import {
  accountBusiFlag,
  asset_path_type,
  confirm_status_const as confirmed,
  ftPositionType,
  instr_status_const as instrStatus,
  marketType,
  StockBlock,
  stkType_const,
} from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { cardOf, fundAccountOf } from '../base-info/accounts';
import { earlierIssues, type Issue } from '../base-info/new-issues';
import type { Security } from '../securities';
import type { Account } from './account';
import type { InstrLine, InstrRow } from './rows';

// Who subscribes to new issues may ask for as much as the shares allow that he held when the day began, and once for each
// issue. He pays for what is allotted to him: in Beijing before, elsewhere later.

const { sh, sz, NT } = marketType;
/** For so many yuan of shares an account may ask for so many new ones. */
const [WORTH, SHARES] = [5000, 500];

export interface Quotas {
  sh: number;
  sz: number;
  /** Of the STAR market, for who may trade there. */
  sti: number;
}

/** Accounts at the desk for institutions were opened this month: they have none yet. */
export function quotasOf({ project, holdings, securities }: Account): Quotas {
  const { busiflag, pathtype, isProfessional } = project;
  const isServed = busiflag === accountBusiFlag.stock || busiflag === accountBusiFlag.credit;
  if (!isServed || pathtype === asset_path_type.uf20JG) return { sh: 0, sz: 0, sti: 0 };
  const quotaAt = (exchange: string) => {
    let value = 0;
    for (const { market, stkcode, schemeid, direction, basecost } of holdings.values()) {
      if (market !== exchange || schemeid || direction !== ftPositionType.Long) continue;
      if (securities.get(market, stkcode)!.stktype === stkType_const.gp) value += Number(basecost);
    }
    return Math.floor(value / WORTH) * SHARES;
  };
  const own = quotaAt(sh);
  return { sh: own, sz: quotaAt(sz), sti: isProfessional ? own : 0 };
}

/** How much of an issue an account may ask for. */
function quotaFor(
  account: Account,
  { market, stktype, block }: Pick<Security, 'market' | 'stktype' | 'block'>,
): number {
  if (isConvertibleBond(stktype) || market === NT) return Number.POSITIVE_INFINITY;
  const quotas = quotasOf(account);
  return market === sz ? quotas.sz : block === StockBlock.STI ? quotas.sti : quotas.sh;
}

const isInForce = ({ instrstkstatus, confirmstatus }: InstrRow) =>
  instrstkstatus === instrStatus.valid && confirmstatus !== confirmed.CommonApproveRefuse;

/** Why it can't be subscribed to, or ''. */
export function subscriptionRefusal(
  line: InstrLine,
  account: Account,
  security: Security,
  instrs: Iterable<InstrRow>,
): string {
  const { qty, price, projectid } = line;
  const { issue, unit, close, name, market, code } = security;
  if (Boolean(issue) !== (line.bsflag === bsFlagConst.XGSG)) return '业务类别与证券不符';
  if (!issue) return '';
  if (!(qty > 0) || qty % unit || qty > issue.most) return `申购数量须为${unit}的整数倍，且不超过${issue.most}`;
  if (price !== close) return `申购价格应为${close}`;
  const quota = quotaFor(account, security);
  if (qty > quota) return `申购数量超过可用额度：${name}最多可申购${quota}股`;
  for (const instr of instrs) {
    const isSame = instr.projectid === projectid && instr.market === market && instr.stkcode === code;
    if (isSame && isInForce(instr)) return `该资产单元已申购${name}，不能重复申购`;
  }
  return '';
}

/** What accounts have won of the issues of the last days. Half of them have paid for it. */
export function allotmentRows(accounts: Iterable<Account>, now: number, issues = earlierIssues(now)): TradeRow[] {
  return [...accounts].flatMap((account) =>
    issues.flatMap((issue) => {
      const asked = Math.min(quotaFor(account, issue), issue.most);
      return asked >= issue.unit && account.project.busiflag === accountBusiFlag.stock
        ? [allotmentOf(account, issue, asked)]
        : [];
    }),
  );
}

function allotmentOf({ project }: Account, issue: Issue, matchqty: number): TradeRow {
  const { market, code, name, price, unit, drawn, due } = issue;
  const { projectid, fundid, fundname } = project;
  // lots are drawn by their last digits
  const hitqty = ((projectid + (Number(code) % 97)) % 3) * unit;
  const payamt = mul(hitqty, price);
  const isPaid = projectid % 2 === 0;
  return {
    ...{ busidate: drawn, hitdate: drawn, orderdate: issue.issued, t2paydate: due, t3paydate: due },
    ...{
      projectid,
      fundid,
      fundname,
      fundtype: '1',
      fundacct: fundAccountOf(project),
      secuid: cardOf(projectid, market),
    },
    ...{ market, stkcode: code, stkname: name, orderprice: price, matchqty, hitqty, payamt },
    ...{ settlepayamt: isPaid ? payamt : 0, giveupqty: 0, giveupamt: 0 },
    ...{ mateno: String(projectid * 1000 + (Number(code) % 1000)), mateqty: matchqty / unit, materate: 0.0312 },
  };
}
