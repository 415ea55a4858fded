import { vaildNextFlow } from '@ob/renderer';
import { PBDicts as F, textOf } from '@ob/trade';
import { followOutcomes, tellOutcomes } from '@ob/ui';
import { withColumns } from '../../confirm-popups/common/popup-config';
import { keep, sendRows } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { askedIn, sendOrderBy, withoutCompliance } from '../../confirm-popups/page/send-order';
import type { RowOutcome } from '../../order-entry/common/contracts';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { PasswordServiceHost } from '../common/password-service';
import { universalSending } from '../common/universal-requests';
import type { UniversalOrder } from '../common/universal-trade-store';
import type { UniversalType } from './universal-desks';

const { universalCommon, universalVote } = Config.pageConf;
/** Columns that say something only where the form asks for it. */
const fieldsOf: Readonly<Record<string, string>> = {
  ...{ [F.FN_INSTRPRICE]: 'price', [F.FN_INSTRQTY]: 'instrqty', [F.FN_INSTRAMT]: 'instramt' },
};

/** What is asked stands above the rows: nothing about it is bought or sold, a price or a quantity. */
export const sendPasswordService: PasswordServiceHost['send'] = async (rows, params, told) => {
  const [{ bsflag, market } = {}] = rows;
  const assets = rows.map(({ projectid }) => ({ projectid }));
  if (!(await vaildNextFlow(assets, textOf(bsflag), textOf(market)))) return keep(rows, '已取消');
  const asked = withColumns(universalCommon, (columns) =>
    columns.filter(({ title }) => !fieldsOf[title] && title !== F.FN_BSFLAG_S),
  );
  // the switch is that of described businesses: who wants no question there is asked here, and the other way round
  const entry = { ...asked, hasRemind: false };
  const send = sendOrderBy({ ...withoutCompliance, entry, confirm: askedIn(entry, { topInfo: [told] }) });
  const outcomes = await send({ datas: rows, params }, { businessType: 'composite_trade_password_service', tips: '' });
  tellOutcomes('下单', outcomes);
  return outcomes;
};

/** Asks about a described form as it was filled in, and tells what became of each account's instruction. */
export const sendUniversal =
  (type: UniversalType) =>
  async ({ rows, told, figures, tips, faultNow }: UniversalOrder): Promise<readonly RowOutcome[]> => {
    const [{ bsflag, market } = {}] = rows;
    const assets = rows.map(({ projectid }) => ({ projectid }));
    if (!(await vaildNextFlow(assets, textOf(bsflag), textOf(market)))) return keep(rows, '已取消');
    const asked = withColumns(type === 'universal_vote' ? universalVote : universalCommon, (columns) =>
      columns.filter(({ title }) => !fieldsOf[title] || figures.includes(fieldsOf[title])),
    );
    // who wants no question is asked nevertheless when the firm won't get all that he has filled in
    const entry = tips ? { ...asked, hasRemind: false } : asked;
    const send = sendOrderBy({
      ...{ ...withoutCompliance, ...universalSending(orderRulesRegistry.universal), entry, faultNow },
      confirm: askedIn(entry, { topInfo: [told] }),
      sendRows(host, chosen, requestOf) {
        const sent = sendRows(host, chosen, requestOf);
        followOutcomes('下单', chosen.length, sent);
        return sent;
      },
    });
    const outcomes = await send({ datas: rows }, { businessType: type, tips });
    tellOutcomes('下单', outcomes);
    return outcomes;
  };
