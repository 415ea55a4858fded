import iconv from 'iconv-lite';

/** The user's choice is "gb2312" or "utf8". Its later forms have all its characters, and those of rarer names. */
const encodings: Readonly<Record<string, string>> = { gb2312: 'gb18030', utf8: 'utf8' };

/** The encoding itself, or the one before for a name that means none. */
export function codeOf(name: string | undefined, before = 'gb2312'): string {
  return name && Object.hasOwn(encodings, name) ? name : before;
}

export function encode(text: string, code: string): Buffer {
  return Buffer.from(iconv.encode(text, encodings[code] ?? 'gb18030'));
}

/** A file may say itself that it is UTF-8. */
export function decode(bytes: Buffer, code: string): string {
  const isUtf8 = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf;
  return iconv.decode(bytes, isUtf8 ? 'utf8' : (encodings[code] ?? 'gb18030'));
}
