/*
 * Answers a signed request for one trade confirmation with a PDF. The checks run from the
 * signature over its age to the file asked for, and the first that fails ends the request with its
 * reason. The statement is made from the firm's past and the exchange at the time of asking.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createSigning } from '../../base/backend/node/signing';
import type { Clock } from '../../base/core/common/clock';
import { isRecord, type TradeRow, textOf } from '../../base/core/common/trade/row';
import { PRACTICE_SIGNING_KEY } from '../common/addresses';
import { confirmationAt } from '../common/confirmations';
import type { Exchange } from '../common/exchange/exchange';
import type { Past } from '../common/past';
import { readBody, sendJson } from './http';
import { statementPdf } from './statement-bytes';

export const CONFIRMATIONS = '/match_download';
interface Kept {
  readonly clock: Pick<Clock, 'now'>;
  readonly past: Past;
  readonly exchange: Exchange;
}

/**
 * In milliseconds: 300,000. It holds both ways, for a time stamp behind the clock and for one
 * ahead of it.
 */
const MINUTES = 5 * 60_000;

/** The service that has the files. It tells by the signature who asks. */
export async function serveConfirmations(
  { clock, past, exchange }: Kept,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  // A body that can't be read counts as an empty one and ends in a refusal, not in an error.
  const body = await readBody(request).catch(() => undefined);
  const { file_path, orgid, ts, sign }: TradeRow = isRecord(body) ? body : {};
  // Refusals are sent with HTTP status 200 too, so the caller has to look at code.
  const refused = (msg: string) => sendJson(response, 200, { code: -1, msg });
  const signing = createSigning({ SIGNING_KEY: PRACTICE_SIGNING_KEY });
  // The signature is made again from the orgid and ts of the request and must come out the same.
  if (sign !== signing.getSign(textOf(orgid), Number(ts)).sign) return refused('签名有误');
  if (Math.abs(clock.now() - Number(ts)) > MINUTES) return refused('签名已过期');
  // One request gets one document, so a list with several entries is refused as a whole.
  const [item, ...others]: unknown[] = Array.isArray(file_path) ? file_path : [];
  if (!isRecord(item) || others.length) return refused('file_path应为一个确认单');
  const statement = confirmationAt(item['path'], past, exchange);
  if (!statement) return refused('确认单不存在');
  response.writeHead(200, { 'content-type': 'application/pdf' }).end(statementPdf(statement));
}
