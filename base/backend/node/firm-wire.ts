import type { Clock } from '../../core/common/clock';
import { processLog } from '../../core/common/process-log';
import { isRecord, type TradeRow } from '../../core/common/trade/row';
import type { AnswerPackage } from '../../schema/common/records';
import { decodeInbound, encodeRequest } from '../../schema/node/terminal';
import { TIMED_OUT } from '../common/calls';
import { type ApiMessage, isJsonCall } from '../common/envelope';
import type { Wire } from '../common/push/connection';
import type { Inbound } from '../common/transport';
import { ZipAnswerCache, type ZipParams } from './zip-answer-cache';

/** The firm's wire form, with the answers that are kept on disk. */
export class FirmWire implements Wire {
  private readonly cache: ZipAnswerCache;

  constructor(
    cacheFolder: string,
    private readonly clock: Clock,
  ) {
    this.cache = new ZipAnswerCache(cacheFolder);
  }

  readonly readFrame = (bytes: Uint8Array, deliver: (message: Inbound) => void): void => {
    const { kind, record, frameTopic, error } = decodeInbound(bytes);
    if (error) processLog.error('[firm-wire] a body that cannot be read', record.funcid, record.reqmsgid, error);
    // a push that can't be read leaves a gap in its numbers, and is sent again
    if (error && kind !== 'answer') return;
    // the call was received, and what became of it is as unknown as without an answer
    if (error) Object.assign(record, { errcode: TIMED_OUT });
    if (kind === 'answer' && record.zip_flag === '1') return void this.open(frameTopic, record, deliver);
    const data = Object.assign(record, { receiveTime: this.clock.now() });
    deliver({ topic: frameTopic, data, ...(kind === 'push' && { frame: bytes }) });
  };

  encode(call: ApiMessage['payload']): string | Uint8Array | Promise<string> {
    if (!isJsonCall(call)) return encodeRequest(call, this.clock);
    const { topic, data } = call;
    const { funcid, jgparams } = Object(data) as { funcid?: unknown; jgparams?: unknown };
    if (!isRecord(jgparams) || !this.cache.takesPart(Number(funcid), jgparams)) return JSON.stringify({ topic, data });
    return this.prepare(topic, data as TradeRow, jgparams);
  }

  private async prepare(topic: string, data: TradeRow, gparams: ZipParams): Promise<string> {
    const jgparams = await this.cache.prepare(Number(data['funcid']), gparams, data['jparams']);
    return JSON.stringify({ topic, data: { ...data, jgparams } });
  }

  private async open(topic: string, answer: AnswerPackage, deliver: (message: Inbound) => void): Promise<void> {
    deliver({ topic, data: await this.cache.open(answer) });
  }
}
