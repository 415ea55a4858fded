import { type LbmAnswer, numberOf, systemClock, type TradeRow, textOf } from '@ob/trade';
import { followOutcomes, tellOutcomes, toast } from '@ob/ui';
import { exceptCome, keep, sendRows } from '../../confirm-popups/common/send-order';
import { type ConfirmationRequest, openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { doubtAbout } from '../../confirm-popups/page/send-order';
import { signedForReits } from '../../disclosures/page/disclosures';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { correctedByExchange } from '../common/thrown-out';
import { exchangeHost } from './exchange-host';

export interface RowOrders extends Omit<ConfirmationRequest, 'tryRow' | 'confirmed'> {
  /** What the user calls it. */
  readonly caption: string;
  /** A row's own request. Nothing where its quantity comes to none. */
  requestOf(row: TradeRow, wishes: { remark?: string; isTrial?: boolean }): InstrOrderRequest | undefined;
  send(request: InstrOrderRequest): Promise<readonly LbmAnswer[]>;
  /** So many milliseconds after each other. */
  readonly pace?: number;
  /** The user wants no question. */
  readonly isSilent?: boolean;
  /** The risk rules have no say in it. */
  readonly isUntried?: boolean;
}

/** What nobody has answered yet. An impatient Enter after the one that has sent it presses the list's button again. */
const unanswered = new Set<string>();

/**
 * What a list's button does that orders something for each ticked row: asks, tries the rows against the risk rules, sends
 * one request a row and tells once what became of them. Gives those that need nothing more, as the list knows them: a row
 * may stand for a `holding`, or for several.
 */
export async function orderWithConfirm(orders: RowOrders): Promise<readonly TradeRow[]> {
  const { caption, requestOf, send, pace, isSilent, isUntried, ...question } = orders;
  const keyOf = ({ projectid, kid }: TradeRow) => [caption, projectid, kid].map(textOf).join();
  // an offer has rows that nobody meant
  if (!question.isOptional && question.rows.some((row) => unanswered.has(keyOf(row)))) {
    const content = `上一次${caption}尚未收到应答，未再次${caption}，请先核对今日指令`;
    toast({ type: 'info', content });
    return [];
  }
  const confirmed = async (agreed: readonly TradeRow[], remark: string) => {
    const requests = new Map<TradeRow, InstrOrderRequest>();
    for (const row of agreed) {
      const request = requestOf(row, { remark });
      if (request) requests.set(row, request);
    }
    const sendAll = () =>
      sendRows({ clock: systemClock, send, pace }, [...requests.keys()], (row) => requests.get(row)!);
    const sent = correctedByExchange(exchangeHost, sendAll);
    followOutcomes(caption, requests.size, sent);
    const keys = [...requests.keys()].map(keyOf);
    for (const key of keys) unanswered.add(key);
    void sent.finally(() => {
      for (const key of keys) unanswered.delete(key);
    });
    const held = agreed.filter((row) => !requests.has(row));
    return [...(await sent), ...keep(held, '数量不足一个交易单位')];
  };
  async function tryRow(row: TradeRow): Promise<LbmAnswer | undefined> {
    const request = requestOf(row, { isTrial: true });
    return request && (await send(request))[0];
  }
  if (!(await signedForReits(question.rows))) return [];
  const { text: doubt, cameSince } = doubtAbout(question.rows);
  const outcomes =
    isSilent && !doubt
      ? await confirmed(question.rows, '')
      : await openConfirmation({
          label: caption,
          isKeptOpen: pace !== undefined,
          ...{ ...question, doubt },
          confirmed: exceptCome(cameSince, confirmed),
          ...(!isUntried && { tryRow }),
        });
  // of an offer the user leaves what he doesn't want
  const wanted = outcomes?.filter(({ row }) => !question.isOptional || numberOf(row['qty']) > 0) ?? [];
  return tellOutcomes(caption, wanted).flatMap<TradeRow>((row) => (row['holding'] ?? row) as TradeRow | TradeRow[]);
}
