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

export interface AuthHost {
  /** Which algorithms are open to whoever signs, and what kind they are. */
  privileges(): readonly { openAlgoId: unknown; isAccessOpenAlgo?: boolean; strategyType?: unknown }[];
  /** Leads to where the agreement is signed. */
  notify(path: string, strategyType: string): Promise<unknown>;
}

/** Whether all accounts may use an algorithm. No message where the user was led to its agreement. */
export async function checkAuth(host: AuthHost, { funds, algoType, isQXAlgo }: AuthQuestion) {
  const allowed = { isAllowDoOrder: true, errMsg: '' };
  const refused = (errMsg: string) => ({ isAllowDoOrder: false, errMsg });
  if (!isQXAlgo) return allowed;
  const name = `[AlgoAuthCheck]当前算法（${textOf(algoType)}）`;
  const privilege = host.privileges().find(({ openAlgoId }) => textOf(openAlgoId) === textOf(algoType));
  const strategyType = textOf(privilege?.strategyType);
  if (strategyType === textOf(AlgoStrategyType.customize)) {
    processLog.info(`${name}属于定制类/自研算法`);
    return allowed;
  }
  if (!textOf(algoType)) {
    processLog.info('[AlgoAuthCheck]未勾选算法');
    return refused('请选择算法类型并设置算法参数');
  }
  const accounts = funds.filter(({ asset }) => !asset.checkAlgoAuth(algoType)).map(({ asset }) => nameOf(asset));
  if (!accounts.length) return allowed;
  processLog.info('[AlgoAuthCheck]未授权的资金账户：', accounts);
  if (!privilege?.isAccessOpenAlgo) {
    processLog.info(`${name}无准入开放算法权限`);
    return refused(ASK_MANAGER);
  }
  const path = paths[strategyType];
  if (!path) {
    processLog.info(`${name}有准入开放算法权限，所属类型${strategyType}非法`);
    return refused(`${accounts.slice(0, 2).join(',')}${accounts.length > 2 ? '等' : ''}资金账户无该算法交易权限`);
  }
  processLog.info(`${name}为${strategyType === textOf(AlgoStrategyType.passive) ? '被动' : '主动'}型算法`);
  await host.notify(path, strategyType);
  return refused('');
}

const nameOf = (asset: TradeRow) => textOf(asset['projectname'] || asset['exfundacct'] || asset['fundacct']);
