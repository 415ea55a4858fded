/*
 * Does one file job: it reads name, size and MD5 of files, posts one file as a form, or downloads
 * one. An upload carries the size and MD5 it expects, and the file is measured against both while
 * it streams, so that a change since it was read ends in a fault. Words meant for the user are
 * thrown as FileFault, and other errors pass on as they are. Progress leaves through a callback in
 * whole percent.
 */
import { createHash } from 'node:crypto';
import { createReadStream, existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { request as httpRequest } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { basename, dirname } from 'node:path';
import { Transform } from 'node:stream';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { isRecord, safeJSONParse, textOf } from '@ob/trade';
import { HttpClient } from '@ob/workers';
import type { FileInfo, FileJob } from '../common/platform';

/** Milliseconds without a byte after which a file has failed. */
const SILENCE = 60_000;

type UploadJob = Extract<FileJob, { do: 'upload' }>;

/** A fault that is meant for the user. */
export class FileFault extends Error {}

/** Does one job. `tell` hears how far it is, in percent. */
export async function doFileJob(job: FileJob, tell: (percent: number) => void): Promise<FileInfo[]> {
  if (job.do === 'read') {
    // With mayMiss, paths that don't exist are dropped first; without it, one missing path fails
    // the whole job.
    return Promise.all((job.mayMiss ? job.paths.filter((path) => existsSync(path)) : job.paths).map(readFileInfo));
  }
  if (job.do === 'upload') await upload(job, tell);
  else {
    // Says nothing while total is 0, since a share of it can't be told. 50 of 200 bytes give 25.
    const onProgress = (loaded: number, total: number) => total && tell(Math.floor((loaded / total) * 100));
    await new HttpClient().download(job.url, job.path, '', {}, { onProgress, longestSilence: SILENCE });
  }
  return [];
}

async function readFileInfo(path: string): Promise<FileInfo> {
  const file_name = basename(path);
  const unreadable = () => {
    throw new FileFault(`文件无法读取：${file_name}`);
  };
  const about = await stat(path).catch(unreadable);
  if (!about.isFile()) throw new FileFault(`不是文件：${file_name}`);
  const hash = createHash('md5');
  await pipeline(createReadStream(path), hash).catch(unreadable);
  return {
    ...{ file_name, file_size: about.size, file_md5: hash.digest('hex'), file_local_dir: dirname(path) },
    ...{ file_name_urlencode: encodeURIComponent(file_name), remark: '' },
  };
}

const changed = () => new FileFault('文件在读取后有变化，请重新选择');

/**
 * As a form with one file, read piece by piece. One that grows, or is written anew, never gets there: the platform was told
 * of another, and a strategy would run with half of each.
 */
async function upload({ path, url, size, md5 }: UploadJob, tell: (percent: number) => void): Promise<void> {
  const file = await stat(path).catch(() => {
    throw new FileFault('文件已不存在');
  });
  if (file.size !== size) throw changed();
  const boundary = `----ombrel${createHash('md5').update(`${path}${size}${url}`).digest('hex')}`;
  // Percent-encoding keeps the head in ASCII, so its length in characters is also its length in
  // bytes. The content-length below relies on that.
  const name = encodeURIComponent(basename(path));
  const head = `--${boundary}\r\nContent-Disposition: form-data; name="file"; filename="${name}"\r\nContent-Type: application/octet-stream\r\n\r\n`;
  const tail = `\r\n--${boundary}--\r\n`;
  const start = url.startsWith('https:') ? httpsRequest : httpRequest;
  const request = start(url, {
    method: 'POST',
    timeout: SILENCE,
    headers: {
      'content-type': `multipart/form-data; boundary=${boundary}`,
      'content-length': head.length + size + tail.length,
    },
  });
  // The timeout event alone doesn't end a request. Destroying it with a fault makes the waiting
  // promises fail with words for the user.
  request.on('timeout', () => request.destroy(new FileFault('网络超时')));
  const answered = new Promise<{ status: number; body: string }>((resolve, reject) => {
    request.on('error', reject);
    request.on('response', (response) => {
      text(response).then((body) => resolve({ status: response.statusCode ?? 0, body }), reject);
    });
  });
  let sent = 0;
  const hash = createHash('md5');
  const meter = new Transform({
    transform(piece: Buffer, _encoding, done) {
      sent += piece.length;
      // Stops a file that has grown before more bytes go out than content-length has announced.
      if (sent > size) return done(changed());
      hash.update(piece);
      tell(Math.floor((sent / size) * 100));
      done(null, piece);
    },
    // A shorter file, or one of equal size with other content, shows only here, once everything
    // has passed through. The tail isn't written then, so the form stays incomplete.
    flush: (done) => done(sent === size && hash.digest('hex') === md5 ? null : changed()),
  });
  request.write(head);
  // the answer says more of what went wrong than a line that was closed meanwhile
  const whole = pipeline(createReadStream(path), meter, request, { end: false }).then(() => request.end(tail));
  // A FileFault ends the request at once. After any other error the answer decides: it may have
  // come before the line was closed, and if not, the request's own error is thrown.
  const isOver = whole.catch((error: unknown) => {
    if (!(error instanceof FileFault)) return answered;
    request.destroy();
    throw error;
  });
  const [, { status, body }] = await Promise.all([isOver, answered]);
  const told = safeJSONParse(body);
  // A body that is no record leaves code at 0, so the status alone decides. Status 200 with code
  // "1" still fails, with msg as its text.
  const { code = 0, msg } = isRecord(told) ? told : {};
  if (status < 200 || status > 299 || Number(code) !== 0) throw new FileFault(textOf(msg) || `文件服务返回${status}`);
}
