import { randomUUID } from 'node:crypto';
import type { Clock } from '../../base/core/common/clock';
import { CRASH_EVENTS } from '../../base/core/common/ipc-events';
import type { CLogger } from '../../base/core/common/log/logger';
import { redact } from '../../base/core/common/log/redact';
import { isRecord, textOf } from '../../base/core/common/trade/row';
import type { HttpClient } from '../../base/core/node/http-client';
import type { Ipc } from '../../shell/common/types';
import type { CrashStats } from './crash-stats';

export interface CrashReportsHost {
  /** NOVRA_CRASH_SERVER and NOVRA_CRASH_KEY: where reports go, and the project's public key. Without them they stay here. */
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly clock: Pick<Clock, 'now' | 'passed'>;
  readonly http: Pick<HttpClient, 'post'>;
  readonly logger: Pick<CLogger, 'info' | 'warn'>;
  /** 0 until somebody has logged in. */
  userId(): unknown;
}

/** An error as it travels from a page. */
export interface ReportedError {
  name: string;
  message: string;
  stack?: string;
}

const PROJECT = 122;
/** A fault that comes again with every quote must not keep the line busy. */
const MOST = 20;
const PER = 60_000;

/** Sends what went wrong to the maker's crash-report server. What is secret never leaves. */
export class CrashReports {
  private readonly url: URL | undefined;
  private sent: number[] = [];

  constructor(private readonly host: CrashReportsHost) {
    const { NOVRA_CRASH_SERVER: server, NOVRA_CRASH_KEY: key = '', OB_TEST } = host.env;
    if (OB_TEST === '1' || !server || !/^[\da-f]{32}$/.test(key)) return;
    this.url = new URL(`/api/${PROJECT}/envelope/?sentry_version=7&sentry_key=${key}`, server);
    host.logger.info('[CrashReports][init]', { environment: this.environment });
  }

  captureException(error: ReportedError, extra: object = {}): void {
    const { name, message, stack } = error;
    if (/unhandledrejection/i.test(message)) return;
    this.send({ level: 'error', exception: { values: [{ type: name, value: message }] }, extra: { ...extra, stack } });
  }

  /** Reports of one tag belong together: it stands for the message, which comes with it. */
  captureMessage(message: string, tag = ''): void {
    const said = { timestamp: this.host.clock.now() / 1000, message: `${tag}${message}` };
    this.send({ level: 'info', message: tag || message, ...(tag && { breadcrumbs: { values: [said] } }) });
  }

  private get environment(): string {
    return environmentOf(this.host.env, this.host.clock);
  }

  private send(what: object): void {
    const { clock, env, http, logger, userId } = this.host;
    const [now, passed] = [clock.now(), clock.passed()];
    this.sent = this.sent.filter((time) => passed - time < PER);
    if (!this.url || this.sent.push(passed) > MOST) return;
    const event_id = randomUUID().replaceAll('-', '');
    const event = {
      ...{ event_id, timestamp: now / 1000, platform: 'javascript', environment: this.environment },
      ...{ release: `release@${env['CONTENT_VERSION'] ?? ''}`, user: { id: String(userId() || '') }, ...what },
    };
    const text = JSON.stringify(redact(event)).replaceAll('file://', 'ob://');
    const head = { event_id, sent_at: new Date(now).toISOString() };
    const body = [JSON.stringify(head), '{"type":"event"}', text].join('\n');
    http
      .post(this.url.href, body, { 'content-type': 'application/x-sentry-envelope' })
      .catch((error) => logger.warn('[CrashReports] not sent:', error));
  }
}

/** Pages tell of their errors here. */
/** What reports are counted under: a weekend is for trials. */
export function environmentOf(env: CrashReportsHost['env'], clock: Pick<Clock, 'now'>): string {
  if (env['GET_TRADE_URL'] || env['NOVRA_PRACTICE']) return 'test';
  return [0, 6].includes(new Date(clock.now()).getDay()) ? 'prod-weekend' : 'prod';
}

export function hearOfCrashes(
  ipc: Pick<Ipc, 'on'>,
  reports: Pick<CrashReports, 'captureException' | 'captureMessage'>,
  notes: Pick<CrashStats, 'writeToFile'>,
): void {
  ipc.on(CRASH_EVENTS.exception, (_event, error, context) => {
    const { name, message, stack } = Object(error) as Record<string, unknown>;
    const told = { name: textOf(name), message: textOf(message), stack: textOf(stack) };
    reports.captureException(told, isRecord(context) ? context : {});
  });
  ipc.on(CRASH_EVENTS.message, (_event, message, tag) => reports.captureMessage(textOf(message), textOf(tag)));
  ipc.on(CRASH_EVENTS.note, (_event, message, tag) => notes.writeToFile(textOf(message), textOf(tag)));
}
