import { type FileHandle, readdir } from 'node:fs/promises';

/** At `at`, or where the file ends when it was opened for that. A full disk takes a part. */
export async function writeBytes(file: Pick<FileHandle, 'write'>, bytes: Uint8Array, at?: number): Promise<void> {
  for (let done = 0; done < bytes.length; ) {
    const place = at === undefined ? null : at + done;
    done += (await file.write(bytes, done, bytes.length - done, place)).bytesWritten;
  }
}

/** What is there of the `length` bytes. */
export async function readBytes(file: Pick<FileHandle, 'read'>, at: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length);
  let done = 0;
  for (let read = -1; read && done < length; done += read) {
    read = (await file.read(bytes, done, length - done, at + done)).bytesRead;
  }
  return bytes.subarray(0, done);
}

/** Whether the last line of a file of this size has an end. */
export async function endsWithBreak(file: Pick<FileHandle, 'read'>, size: number): Promise<boolean> {
  return (await readBytes(file, size - 1, 1))[0] === 0x0a;
}

/** Without the folders in it. */
export async function fileNames(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  return entries.filter((entry) => !entry.isDirectory()).map(({ name }) => name);
}
