import { useEffect, useState } from 'react';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { useActions } from '../../../core/page/use-actions';
import { ShownOnce } from '../../../ui/common/shown-once';
import { Button } from '../../../ui/page/kit/button';
import { Icon } from '../../../ui/page/kit/icons';
import { useServices } from './services';

/** What new users are told of the title bar, one after the other. */
const tips = {
  homepage: '登录默认打开首页',
  scaleSetting: '可在此处调整界面大小',
  tradeSetting: '交易参数设置转移至系统设置',
} as const;
type Tip = keyof typeof tips;

export interface Guide {
  readonly current: Tip | undefined;
  /** The user has read it, or does what it is about. */
  settle(tip: Tip): void;
  isNews(tip: Tip): Promise<boolean>;
}

/** `isOffered`: what a tip is about is there. */
export function useGuide(uid: unknown, isOffered: (tip: Tip) => boolean): Guide {
  const { privateStorage } = useServices().host;
  const [current, setCurrent] = useState<Tip>();
  const [hints] = useState(() => new Map<string, ShownOnce>());
  const hintOf = (tip: Tip) => {
    const key = `Settings:PBTrade:titleBar:${uid}:${tip}`;
    const read = () => privateStorage.getItemAsync(key);
    const hint = hints.get(key) ?? new ShownOnce({ read, write: () => privateStorage.setItem(key, true) });
    hints.set(key, hint);
    return hint;
  };
  async function goOn(): Promise<void> {
    for (const tip of Object.keys(tips) as Tip[]) {
      if (isOffered(tip) && (await hintOf(tip).isWanted())) return setCurrent(tip);
    }
    setCurrent(undefined);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: begins with each user
  useEffect(() => {
    if (uid) void goOn();
  }, [uid]);
  useActions(({ type }) => {
    if (type === Events.RenderTitleBar && uid) void goOn();
  });
  return {
    current,
    isNews: (tip) => hintOf(tip).isWanted(),
    settle(tip) {
      if (!uid) return;
      hintOf(tip).settle();
      if (tip === current) void goOn();
    },
  };
}

/** Stands beside what it is about, in the title bar itself: it covers nothing. */
export function GuideTip({ guide, tip }: { guide: Guide; tip: Tip }) {
  if (guide.current !== tip) return null;
  return (
    <span className="guide-tip" role="note" onClick={(event) => event.stopPropagation()}>
      <Icon name="info" size={13} />
      {tips[tip]}
      <Button size="s" onClick={() => guide.settle(tip)}>
        我知道了
      </Button>
    </span>
  );
}
