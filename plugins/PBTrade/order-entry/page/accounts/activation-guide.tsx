import { User } from '@ob/renderer';
import { confirm } from '@ob/ui';
import { tradeCacheStore } from '../../../data/page/trade-data';
import { activationGuide, canTrade } from '../../common/account-ticks';

/** Says it, and resolves when it was read. */
export async function showNotice(...lines: string[]): Promise<void> {
  const message = lines.map((line) => <span key={line}>{line}</span>);
  await confirm({ message: <span className="notice-lines">{message}</span>, confirmText: '确定', cancelText: '' });
}

/** Says which of these accounts can't trade, why, and what to do about it. */
export function showWithGuide({ fundArr }: { fundArr: readonly string[] }): Promise<void> {
  const rules = { isAgency: User.isFreeAccoutUser() };
  const accounts = fundArr.flatMap((id) => tradeCacheStore.asset(id) ?? []);
  const unable = accounts.filter((account) => !canTrade(account, rules));
  return showNotice(...activationGuide(unable, rules));
}
