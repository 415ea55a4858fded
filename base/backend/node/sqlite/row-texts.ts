type Row = Readonly<Record<string, unknown>>;

const PIECE_BYTES = 0x40000;
/** So few are copied faster one by one. */
const FEW = 32;
const [QUOTE, BACKSLASH, SPACE, ZERO] = [0x22, 0x5c, 0x20, 0x30];
const EMPTY = 'null';

/**
 * JSON texts of records in UTF-8, as `JSON.stringify` has them. Of a list of records most values are those of the one
 * before, whose text is copied there. That takes a fraction of the time, and spares V8 the long texts.
 */
export class RowTexts {
  private bytes = Buffer.allocUnsafe(PIECE_BYTES);
  /** The last record's text. */
  private begin = 0;
  private end = 0;
  private names: string[] = [];
  private values: unknown[] = [];
  /** Where each value begins and ends in it. */
  private froms: number[] = [];
  private tos: number[] = [];

  /** To be used before the next call. */
  of(row: Row): Uint8Array {
    if (!this.putLike(row)) {
      this.start(Object.keys(row));
      if ('toJSON' in row || !this.putLike(row)) {
        this.start([]);
        return Buffer.from(JSON.stringify(row));
      }
    }
    return this.bytes.subarray(this.begin, this.end);
  }

  /** As if there had been a record of these names without values. */
  private start(names: string[]): void {
    this.names = names;
    this.values = names.map(() => null);
    let text = '';
    this.froms = names.map((name) => {
      text += `${text ? ',' : '{'}${JSON.stringify(name)}:`;
      const from = Buffer.byteLength(text);
      text += EMPTY;
      return from;
    });
    this.tos = this.froms.map((from) => from + EMPTY.length);
    this.begin = 0;
    this.end = 0;
    this.reserve(3 * text.length + 1);
    this.end = this.bytes.write(`${text}}`);
  }

  /** False, and nothing that could be relied on, when the record has other members than the last one. */
  private putLike(row: Row): boolean {
    const { names, values, froms, tos } = this;
    if (!names.length) return false;
    this.makeRoom();
    const last = this.begin;
    const begin = this.end;
    /** Up to here the last text has been used. */
    let used = 0;
    let at = 0;
    for (const name in row) {
      const value = row[name];
      if (name !== names[at] || value === undefined || typeof value === 'function') return false;
      const [from, to] = [froms[at] as number, tos[at] as number];
      const moved = this.end - begin - used;
      froms[at] = from + moved;
      if (value === values[at] && typeof value !== 'object') tos[at] = to + moved;
      else {
        this.copy(last + used, last + from);
        this.put(value);
        values[at] = value;
        tos[at] = this.end - begin;
        used = to;
      }
      at++;
    }
    if (at !== names.length) return false;
    this.copy(last + used, begin);
    this.begin = begin;
    return true;
  }

  private copy(from: number, to: number): void {
    const count = to - from;
    this.reserve(count);
    const { bytes, end } = this;
    if (count > FEW) bytes.copyWithin(end, from, to);
    else for (let at = 0; at < count; at++) bytes[end + at] = bytes[from + at] as number;
    this.end += count;
  }

  private put(value: unknown): void {
    if (typeof value === 'string') {
      if (this.putText(value)) return;
    } else if (typeof value === 'number') {
      if (value >>> 0 === value) return this.putWhole(value);
      if (Number.isFinite(value)) return this.putDigits(String(value));
    }
    const text = JSON.stringify(value);
    this.reserve(3 * text.length);
    this.end += this.bytes.write(text, this.end);
  }

  private putWhole(value: number): void {
    let size = 1;
    for (let next = 10; next <= value; next *= 10) size++;
    this.reserve(size);
    let rest = value;
    for (let at = this.end + size - 1; at >= this.end; at--) {
      this.bytes[at] = ZERO + (rest % 10);
      rest = Math.floor(rest / 10);
    }
    this.end += size;
  }

  private putDigits(text: string): void {
    this.reserve(text.length);
    for (let at = 0; at < text.length; at++) this.bytes[this.end++] = text.charCodeAt(at);
  }

  /** False for one with signs that JSON writes otherwise. */
  private putText(text: string): boolean {
    this.reserve(3 * text.length + 2);
    const { bytes } = this;
    let { end } = this;
    bytes[end++] = QUOTE;
    for (let at = 0; at < text.length; at++) {
      const code = text.charCodeAt(at);
      if (code < 0x80) {
        if (code < SPACE) return false;
        if (code === QUOTE || code === BACKSLASH) bytes[end++] = BACKSLASH;
        bytes[end++] = code;
      } else if (code < 0x800) {
        bytes[end++] = 0xc0 | (code >> 6);
        bytes[end++] = 0x80 | (code & 0x3f);
      } else {
        // halves of a pair
        if (code >= 0xd800 && code < 0xe000) return false;
        bytes[end++] = 0xe0 | (code >> 12);
        bytes[end++] = 0x80 | ((code >> 6) & 0x3f);
        bytes[end++] = 0x80 | (code & 0x3f);
      }
    }
    bytes[end++] = QUOTE;
    this.end = end;
    return true;
  }

  /** The last text moves to the beginning when there is little left behind it. */
  private makeRoom(): void {
    const length = this.end - this.begin;
    if (this.end + 2 * length < this.bytes.length || !this.begin) return;
    this.bytes.copyWithin(0, this.begin, this.end);
    this.begin = 0;
    this.end = length;
  }

  private reserve(count: number): void {
    if (this.end + count <= this.bytes.length) return;
    const larger = Buffer.allocUnsafe(2 * (this.end + count));
    this.bytes.copy(larger, 0, 0, this.end);
    this.bytes = larger;
  }
}
