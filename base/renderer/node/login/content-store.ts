import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { CONTENT_FILES } from '../../../backend/common/content-files';
import { raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import { isRecord } from '../../../core/common/trade/row';
import { writeWholeFile } from '../../../core/node/files';
import type { HttpClient } from '../../../core/node/http-client';

const patience = 5000;

/** The content server's JSON files, and the last known copy of the one that no login can do without. */
export class ContentStore {
  private stations: Record<string, unknown> | undefined;

  constructor(
    private readonly http: HttpClient,
    private readonly clock: Clock,
    private readonly contentServer: string,
    private readonly folder: string,
  ) {}

  async get(name: string, server = this.contentServer): Promise<unknown> {
    if (!server) throw new Error('no content server is configured');
    const late = (): never => {
      throw new Error(`${server}/${name}: no answer`);
    };
    const { data, response } = await raceTimeout(this.http.get(`${server}/${name}`), patience, late, this.clock);
    if (response.statusCode !== 200 || !isRecord(data)) throw new Error(`${server}/${name}: ${response.statusCode}`);
    return data;
  }

  /** Asks the server until it has answered once. */
  async readStations(): Promise<Record<string, unknown> | null> {
    if (this.stations) return this.stations;
    const copy = join(this.folder, CONTENT_FILES.stations);
    try {
      this.stations = (await this.get(CONTENT_FILES.stations)) as Record<string, unknown>;
      mkdirSync(dirname(copy), { recursive: true });
      writeWholeFile(copy, JSON.stringify({ ...this.stations, content_server: this.contentServer }));
      return this.stations;
    } catch (error) {
      processLog.warn('[login] the station configuration is the stored one', error);
      return this.stations ?? readCopy(copy, this.contentServer);
    }
  }
}

/** Another server's sites and key for passwords are no use. */
function readCopy(path: string, contentServer: string): Record<string, unknown> | null {
  try {
    const { content_server, ...stations } = JSON.parse(readFileSync(path, 'utf8'));
    return content_server === contentServer ? stations : null;
  } catch {
    return null;
  }
}
