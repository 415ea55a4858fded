/*
 * Plays the worker thread that does file jobs for strategies. Reading is left to doFileJob, while
 * downloads and uploads go between job.path and the practice firm's stored map after a random
 * delay. The answers go through the port: a list of files, a percentage or a fault. If the port
 * closes before a transfer's time is up, nothing is copied and nothing more is answered.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { errorText, type Port } from '@ob/trade';
import { instancePathOf, pathOf } from '../../../../practice/common/strategy-platform';
import type { FileJob, FileReport } from '../../strategies/common/platform';
import { doFileJob } from '../../strategies/node/file-work';
import type { World } from './world.testing';

// The thread for files of strategies, and the firm's service that keeps them. They need their time on the way, and some get lost there.

const LOST = '网络超时';

export function carryFiles(world: World, port: Port, job: FileJob): void {
  const { hold, between, chance, clock, firm, tell } = world;
  const answer = (report: FileReport) => port.postMessage(report);
  if (job.do === 'read') {
    const reading = doFileJob(job, () => {});
    return hold(
      reading.then(
        (files) => answer({ files }),
        (error) => answer({ fault: errorText(error) }),
      ),
    );
  }
  const { stored } = firm.practice.strategies;
  const asked = new URL(job.url).searchParams;
  const [type, orgid = '', sid, insid] = ['type', 'orgid', 'sid', 'insid'].map((name) => asked.get(name) ?? '');
  const name = basename(job.path);
  let isOver = false;
  port.onClose(() => {
    isOver = true;
  });
  // Usually a transfer takes 50 to 2000 ms, but in a fifth of the cases it may take up to a
  // minute.
  const [ms, isLost] = [between(50, chance(20) ? 60_000 : 2000), chance(15)];
  clock.after(ms / 2, () => isOver || answer({ percent: 50 }));
  clock.after(ms, () => {
    if (isOver) return tell(`${name} was stopped on its way`);
    // Half of the lost transfers end here with nothing copied. The other half are carried out
    // below and answered with the same fault, so whoever gets LOST can't tell from it whether the
    // file has arrived.
    if (isLost && chance(50)) return answer({ fault: LOST });
    if (job.do === 'download') writeFileSync(job.path, stored.get(asked.get('file_path') ?? '') ?? '');
    else {
      const path = type === '1' ? instancePathOf(orgid, Number(insid), name) : pathOf(orgid, Number(sid), name);
      stored.set(path, readFileSync(job.path));
    }
    answer(isLost ? { fault: LOST } : { files: [] });
  });
}
