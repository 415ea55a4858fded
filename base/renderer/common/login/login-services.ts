import type { Client } from '../../../../shared/common/procedure-client';
import type { Mutation, Query, Subscription } from '../../../../shared/common/procedure-types';
import type { LoginStationQuery } from '../../../backend/common/login-answer';
import type { UpdateInfo } from '../update/update-check';

/** How an update of the container goes on. `shown`: people find the file in its folder, and decide themselves. */
export interface InstallOutcome {
  kind: 'restart' | 'installing' | 'shown';
  fault: string;
}

/** A value that leaves this machine only as a cipher text. */
export type Secret = 'password' | 'mac' | 'hdd';

/** What a worker thread in Node does for the login page. Content files come back unread. */
export interface LoginProcedures {
  /** Of the content server, else as it was the last time; null when it never was. */
  stationFile: Query<undefined, unknown>;
  noticeFile: Query<undefined, unknown>;
  pictureFile: Query<undefined, unknown>;
  /** The cipher texts in the order of the keys. `password` is what stands in the field; "" for an empty one. */
  secrets: Query<{ keys: readonly Secret[]; password: string }, string[]>;
  encrypt: Query<string, string>;
  askLoginCentre: Query<{ host: string; msgid: string; query: LoginStationQuery }, { status: number; text: string }>;
  /** How long the site at this address takes to answer, in ms; `unreachable` when it doesn't. */
  measureSite: Query<string, number>;
  /** The status with which a web address answers, 0 when it doesn't within five seconds. */
  probe: Query<string, number>;
  /** Packs today's logs and answers where. */
  packLogs: Mutation<undefined, string>;
  reportProblem: Mutation<{ account: string; description: string }>;
  /** A text in a form that only this user of the machine can read; the other way it is "" when that fails. */
  protect: Query<string, string>;
  unprotect: Query<string, string>;
  update: {
    /** How far it is, and at last where the file lies or what went wrong. Who hears no more has ended it. */
    load: Subscription<UpdateInfo, { loaded: number; total: number } | { path: string } | { fault: string }>;
    install: Mutation<{ info: UpdateInfo; path: string }, InstallOutcome>;
  };
}
export type LoginServices = Client<LoginProcedures>;

/** The name of that worker. */
export const loginWorker = 'login-services';

/** The speed of a site that doesn't answer. */
export const unreachable = 999_999;
