import { type TradeRow, textOf } from '@ob/trade';
import { Modal, StandardIcon } from '@ob/ui';
import { ask } from '../../data/page/trade-data';
import { checkCounterparty } from '../common/participants';

/**
 * Who the other side is, before it is declared to: by managers and by dealers who fill it in later. Only Shenzhen asks for
 * an entity. The user decides about what doesn't fit. Who answers a quote has its codes from the exchange itself.
 */
export async function counterparty(input: TradeRow): Promise<TradeRow | undefined> {
  const [market, trader, investor] = ['market', 'trdrivaltrader', 'trdrivalinvestor'].map((name) =>
    textOf(input[name]),
  ) as [string, string, string];
  if (!investor) return {};
  const { doubt, trdrivalinvestorType } = await checkCounterparty(ask, { market, trader, investor });
  if (doubt) {
    const { idx } = await Modal.standardConfirm({
      ...{ title: '对手方核对', template: 'infoWithIconTitle', icon: StandardIcon.warn, contentTitle: doubt },
      contentBody: '请与对手方核实，是否继续申报？',
      comesByItself: true,
    });
    if (idx !== 0 && idx !== 'enter') return undefined;
  }
  return { trdrivalinvestorType };
}
