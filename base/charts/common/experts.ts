import { EMPTY, type Formula, moves } from './indicator-bars';
import { macd, mainLines } from './main-lines';
import { oscillators } from './oscillators';

// Marks on the bars at which one line of an indicator crosses another: below the bar to buy, above it to sell.

const crossing =
  (formula: Formula): Formula =>
  (bars, params) => {
    const [quick, slow] = formula(bars, params);
    if (!quick || !slow) return [];
    const side = (index: number) => Math.sign(quick[index]! - slow[index]!);
    const at = (sign: 1 | -1) => (index: number) => side(index) === sign && side(index - 1) === -sign;
    const [isBuy, isSell] = [at(1), at(-1)];
    return [
      moves(bars.count, (index) => (isBuy(index) ? bars.low[index]! : EMPTY)),
      moves(bars.count, (index) => (isSell(index) ? bars.high[index]! : EMPTY)),
    ];
  };

export const experts: Readonly<Record<string, Formula>> = {
  MA: crossing(mainLines.MA),
  MACD: crossing(macd),
  KDJ: crossing(oscillators.KDJ),
  RSI: crossing(oscillators.RSI),
};
