import { PBDicts as F, isSaidInFigures, systemClock, type TradeRow, textOf } from '@ob/trade';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { tradeRequestService } from '../../data/page/trade-requests';
import { perUser } from '../../data/page/user';
import { type FigureName, wordsOf } from '../common/chosen-words';
import { UniversalConfigs } from '../common/universal-configs';

/** So long the words of before stand there while the firm is asked again. In ms. */
const RECENT = 60_000;

/** Who answers an instruction may have no menu for the forms. */
const forms = perUser(() => {
  const configs = new UniversalConfigs((kind) => tradeRequestService.queryUniversalConfig(kind));
  let [isAsking, toldAt] = [false, 0];
  /** Once for all that are shown together. */
  const renew = async () => {
    if (isAsking) return;
    isAsking = true;
    if (systemClock.passed() - toldAt > RECENT) runInAction(() => (configs.configMap = undefined));
    if (await configs.load()) toldAt = systemClock.passed();
    isAsking = false;
  };
  return { configs, renew };
});

interface ChosenWordsProps {
  readonly instr: TradeRow;
  readonly of: readonly FigureName[];
  /** Its figures, where they stand for nothing else. */
  readonly children: ReactNode;
}

/** What an instruction says in figures, as its form did. */
export const ChosenWords = observer(function ChosenWords({ instr, of, children }: ChosenWordsProps) {
  const { configs, renew } = forms();
  const asked = isSaidInFigures(instr) && textOf(instr[F.FN_KID]);
  // the next meeting has other motions under the same figures
  useEffect(() => {
    if (asked) void renew();
  }, [asked, renew]);
  return wordsOf(configs.fault ? undefined : configs.configMap, instr, of) || children;
});
