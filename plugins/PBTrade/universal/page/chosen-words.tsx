import { isSaidInFigures, type TradeRow } from '@ob/trade';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect } from 'react';
import { tradeRequestService } from '../../data/page/trade-requests';
import { perUser } from '../../data/page/user';
import { chosenWords, type FigureName } from '../common/chosen-words';
import { UniversalConfigs } from '../common/universal-configs';

/** Who answers an instruction may have no menu for the forms. */
const forms = perUser(() => new UniversalConfigs((kind) => tradeRequestService.queryUniversalConfig(kind)));

interface ChosenWordsProps {
  readonly instr: TradeRow;
  readonly of: readonly FigureName[];
  /** Its figures, where they stand for nothing else. */
  readonly children: ReactNode;
}

/** What an instruction says in figures, as its form did. */
export const ChosenWords = observer(function ChosenWords({ instr, of, children }: ChosenWordsProps) {
  const configs = forms();
  const isSaid = isSaidInFigures(instr);
  useEffect(() => {
    if (isSaid && !configs.configMap) void configs.load();
  }, [isSaid, configs]);
  const words = of.map((name) => chosenWords(configs.configMap, instr, name)).filter(Boolean);
  return words.length ? words.join(' ') : children;
});
