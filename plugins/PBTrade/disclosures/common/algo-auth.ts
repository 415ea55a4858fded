import { Constants, processLog, type TradeRow, textOf } from '@ob/trade';

const { AlgoStrategyType } = Constants;
const ASK_MANAGER = '该算法涉及增值佣金收费，请联系客户经理进行申请';
const paths: Readonly<Record<string, string>> = {
  [AlgoStrategyType.passive]: '运营->运营管理->业务授权->被动型算法交易协议签署',
  [AlgoStrategyType.active]: '运营->运营管理->业务授权->主动型算法交易协议签署',
};

export interface AuthAccount {
  readonly asset: { checkAlgoAuth(algoId: unknown): boolean } & TradeRow;
}

export interface AuthQuestion {
  readonly funds: readonly AuthAccount[];
  readonly algoType: unknown;
  /** The order is left to an algorithm. */
  readonly isQXAlgo: boolean;
}

type Privileges = readonly { openAlgoId: unknown; isAccessOpenAlgo?: boolean; strategyType?: unknown }[];

export interface AuthHost {
  /** Which algorithms are open to whoever signs, and what kind they are. */
  privileges(): Privileges;
  /** Leads to where the agreement is signed. */
  notify(path: string, strategyType: string): Promise<unknown>;
}

export interface AuthVerdict {
  readonly isAllowDoOrder: boolean;
  readonly errMsg: string;
  /** What the log has to say of it. */
  readonly reason: string;
  /** Where the accounts can sign for the algorithm: they aren't refused outright. */
  readonly agreement?: { readonly path: string; readonly strategyType: string };
}

/** Whether all accounts may use an algorithm. */
export function authVerdict(privileges: Privileges, { funds, algoType, isQXAlgo }: AuthQuestion): AuthVerdict {
  const allowed = (reason: string) => ({ isAllowDoOrder: true, errMsg: '', reason });
  const refused = (errMsg: string, reason: string) => ({ isAllowDoOrder: false, errMsg, reason });
  if (!isQXAlgo) return allowed('');
  const name = `当前算法（${textOf(algoType)}）`;
  const privilege = privileges.find(({ openAlgoId }) => textOf(openAlgoId) === textOf(algoType));
  const strategyType = textOf(privilege?.strategyType);
  if (strategyType === textOf(AlgoStrategyType.customize)) return allowed(`${name}属于定制类/自研算法`);
  if (!textOf(algoType)) return refused('请选择算法类型并设置算法参数', '未勾选算法');
  const accounts = funds.filter(({ asset }) => !asset.checkAlgoAuth(algoType)).map(({ asset }) => nameOf(asset));
  if (!accounts.length) return allowed('账户有算法权限');
  const unauthorised = `未授权的资金账户：${accounts.join()}；${name}`;
  if (!privilege?.isAccessOpenAlgo) return refused(ASK_MANAGER, `${unauthorised}无准入开放算法权限`);
  const path = paths[strategyType];
  if (!path) {
    const named = `${accounts.slice(0, 2).join(',')}${accounts.length > 2 ? '等' : ''}`;
    const reason = `${unauthorised}有准入开放算法权限，所属类型${strategyType}非法`;
    return refused(`${named}资金账户无该算法交易权限`, reason);
  }
  const kind = strategyType === textOf(AlgoStrategyType.passive) ? '被动' : '主动';
  return { ...refused('', `${unauthorised}为${kind}型算法`), agreement: { path, strategyType } };
}

/** The same before an order goes out. No message where the user was led to the agreement. */
export async function checkAuth(host: AuthHost, question: AuthQuestion) {
  const { isAllowDoOrder, errMsg, reason, agreement } = authVerdict(host.privileges(), question);
  if (reason) processLog.info(`[AlgoAuthCheck]${reason}`);
  if (agreement) await host.notify(agreement.path, agreement.strategyType);
  return { isAllowDoOrder, errMsg };
}

const nameOf = (asset: TradeRow) => textOf(asset['projectname'] || asset['exfundacct'] || asset['fundacct']);
