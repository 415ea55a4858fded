import { QuoteCommand, type SecuId, type StockAlert } from '@ob/quotes';
import { isRecord, priceOf, textOf } from '@ob/trade';
import { AuthQuote } from './kinds';
import type { MachineKind } from './machine';
import { numberOf, secuIdOf } from './topics';

// What a user keeps at the quote servers: lists of securities, and prices of which he wants to hear.

const own = { isOwn: true, isPrompt: true } as const;

/** Says whose line it is. */
export const Auth: MachineKind = { ...AuthQuote, isOwn: true };

/**
 * Keeps the `stocks` of a `group` when they were changed from its present `version`, and gives the list that counts then.
 * Without a version it only asks.
 */
export const Sync: MachineKind = {
  command: QuoteCommand.CMD_REQ_SYNCSTOCK,
  ...own,
  fields: ({ group, version, stocks }) => ({
    group: textOf(group),
    version: numberOf(version),
    stocks: Array.isArray(stocks) ? stocks.filter(isRecord).map(secuIdOf) : [],
  }),
};

/** The groups without their stocks. */
export const GroupMeta: MachineKind = {
  command: QuoteCommand.CMD_REQ_GET_PORTFOLIO_META,
  ...own,
  fields: () => ({}),
};

/** `groups` are all of them by their ids. */
export const ResortGroup: MachineKind = {
  command: QuoteCommand.CMD_REQ_PORTFOLIO_RESORT_GROUP,
  ...own,
  fields: ({ groups }) => ({ groups: Array.isArray(groups) ? groups.map(textOf) : [] }),
};

const DECIMALS = 3;
const rawPrice = (price: unknown) => Math.round(numberOf(price) * 10 ** DECIMALS);

const alertsOf: MachineKind['merge'] =
  () =>
  ({ alerts }) => ({
    alerts: (alerts as StockAlert[]).map(({ id, above, below, priceBase }) => ({
      ...(id as SecuId),
      above: priceOf(above, priceBase),
      below: priceOf(below, priceBase),
    })),
  });

/** Sets the prices `above` and `below` which the user wants to hear of a security; without any there is no alert. */
export const AlertReq: MachineKind = {
  command: QuoteCommand.CMD_REQ_STOCK_ALERT,
  ...own,
  fields: ({ above, below, ...security }) => ({
    alert: { id: secuIdOf(security), priceBase: DECIMALS, above: rawPrice(above), below: rawPrice(below) },
  }),
  merge: alertsOf,
};

export const AlertGet: MachineKind = {
  command: QuoteCommand.CMD_REQ_GET_USER_ALERTS,
  ...own,
  fields: () => ({}),
  merge: alertsOf,
};
