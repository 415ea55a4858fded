// JSON data in bytes, for long lists of records. A record is written as its values alone, and as a single byte where
// the first record of its kind in the message has the same value. That takes a third of the time of JSON text on the way
// out and less than JSON text on the way in, and spares V8 the long texts that cost it many times what they hold.

/** What `pack` made of JSON data. A port delivers the data itself; it may be posted to several ports. */
export class Packed {
  constructor(readonly bytes: Uint8Array) {}

  toJSON(): unknown {
    return unpack(this.bytes);
  }
}

/** Packed data begins with this. */
const MARK = [0, 111, 98, 112, 97, 99, 107, 1];

const NULL = 0;
const FALSE = 1;
const TRUE = 2;
const SAME = 3;
const INTEGER = 4;
const DOUBLE = 5;
const TEXT = 6;
const WIDE_TEXT = 7;
const LIST = 8;
/** A record of a new kind: its names, then its values. */
const FIRST = 9;
const RECORD = 10;
const JSON_TEXT = 11;
const BYTES = 12;
/** And the length of a text. */
const SHORT_TEXT = 32;
/** And the number itself. */
const SMALL = 64;
const LARGEST_SMALL = 255 - SMALL;

/** A message has few kinds of records. What looks like a new one each time is not searched for among all. */
const KINDS_SEARCHED = 8;

type Row = Record<string, unknown>;

interface Kind {
  readonly names: readonly string[];
  /** Of its first record. */
  readonly values: readonly unknown[];
  /** The kind of the record that began after one of this kind. */
  next: number;
}

/** Messages are written one behind the other into pieces of memory of this size, and stay there until they are sent. */
const PIECE_BYTES = 0x10000;

let out = new Uint8Array(PIECE_BYTES);
let view = new DataView(out.buffer);
/** Of the message that is being written. */
let begin = 0;
let end = 0;
let kinds: Kind[] = [];
/** That of the record that began last. */
let recent = 0;

/** Bytes are packed too, as the one value of their message. */
export function pack(data: unknown): Packed {
  begin = end;
  kinds = [];
  reserve(MARK.length);
  out.set(MARK, end);
  end += MARK.length;
  if (data instanceof Uint8Array) {
    reserve(data.length + 1);
    out[end++] = BYTES;
    out.set(data, end);
    end += data.length;
  } else put(data);
  return new Packed(out.subarray(begin, end));
}

export function isPacked(bytes: Uint8Array): boolean {
  return MARK.every((byte, at) => bytes[at] === byte);
}

function reserve(bytes: number): void {
  if (end + bytes <= out.length) return;
  const written = out.subarray(begin, end);
  out = new Uint8Array(Math.max(PIECE_BYTES, 2 * (written.length + bytes)));
  out.set(written);
  view = new DataView(out.buffer);
  end = written.length;
  begin = 0;
}

function put(value: unknown): void {
  if (typeof value === 'string') putText(value);
  else if (typeof value === 'number') putNumber(value);
  else if (typeof value === 'object' && value !== null) putObject(value);
  else {
    reserve(1);
    out[end++] = value === true ? TRUE : value === false ? FALSE : NULL;
  }
}

function putCount(count: number): void {
  let rest = count;
  for (; rest > 127; rest >>>= 7) out[end++] = (rest & 127) | 128;
  out[end++] = rest;
}

function putNumber(value: number): void {
  reserve(9);
  if (value >= 0 && value <= LARGEST_SMALL && Number.isInteger(value)) out[end++] = SMALL + value;
  else if (value > 0 && value >>> 0 === value) {
    out[end++] = INTEGER;
    putCount(value);
  } else if (Number.isFinite(value)) {
    out[end++] = DOUBLE;
    view.setFloat64(end, value);
    end += 8;
  } else out[end++] = NULL;
}

function putText(text: string): void {
  const { length } = text;
  reserve(2 * length + 6);
  const start = end;
  if (length < SMALL - SHORT_TEXT) out[end++] = SHORT_TEXT + length;
  else {
    out[end++] = TEXT;
    putCount(length);
  }
  for (let at = 0; at < length; at++) {
    const code = text.charCodeAt(at);
    if (code > 127) return putWideText(text, start);
    out[end++] = code;
  }
}

function putWideText(text: string, start: number): void {
  end = start;
  out[end++] = WIDE_TEXT;
  putCount(text.length);
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    out[end++] = code & 255;
    out[end++] = code >>> 8;
  }
}

function putObject(value: object): void {
  reserve(6);
  if (Array.isArray(value)) {
    out[end++] = LIST;
    putCount(value.length);
    for (const item of value) put(item);
    return;
  }
  const start = end - begin;
  const known = kinds.length;
  if (putRecord(value as Row)) return;
  end = begin + start;
  kinds.length = known;
  const defined = Object.entries(value).filter(([, one]) => one !== undefined);
  if (!('toJSON' in value) && defined.length < Object.keys(value).length) return putObject(Object.fromEntries(defined));
  // JSON writes it in a way of its own
  out[end++] = JSON_TEXT;
  putText(JSON.stringify(value) ?? 'null');
}

/** False when it is not what it seems. Records of several kinds take turns, and need no search when they do as before. */
function putRecord(record: Row): boolean {
  const start = end - begin;
  const known = kinds.length;
  const before = kinds[recent];
  if (before && before.next < known && putLike(record, before.next)) return true;
  end = begin + start;
  kinds.length = known;
  const names = Object.keys(record);
  const searched = Math.max(0, known - KINDS_SEARCHED);
  let kind = known - 1;
  while (kind >= searched && !isSame((kinds[kind] as Kind).names, names)) kind--;
  if (kind < searched) return putFirst(record, names);
  if (before) before.next = kind;
  return putLike(record, kind);
}

/** False when it has other names. */
function putLike(record: Row, kind: number): boolean {
  recent = kind;
  out[end++] = RECORD;
  putCount(kind);
  const { names, values } = kinds[kind] as Kind;
  let at = 0;
  let isSure = false;
  for (const name in record) {
    if (name !== names[at]) return false;
    const value = record[name];
    if (value === undefined) return false;
    if (value === values[at++] && typeof value !== 'object') {
      if (end === out.length) reserve(1);
      out[end++] = SAME;
      continue;
    }
    // what is within it would be written again at each level
    if (!isSure && typeof value === 'object' && value !== null) {
      if (!isSame(names, Object.keys(record))) return false;
      isSure = true;
    }
    put(value);
  }
  return at === names.length;
}

function putFirst(record: Row, names: string[]): boolean {
  if ('toJSON' in record || names.includes('__proto__')) return false;
  out[end++] = FIRST;
  putCount(names.length);
  for (const name of names) putText(name);
  const values = Object.values(record);
  if (values.includes(undefined)) return false;
  for (const value of values) put(value);
  // not before: a record within it may look like it, and be read before this one is whole
  if (names.length) {
    recent = kinds.length;
    kinds.push({ names, values, next: recent });
  }
  return true;
}

function isSame(some: readonly string[], others: readonly string[]): boolean {
  if (some.length !== others.length) return false;
  for (let at = 0; at < some.length; at++) if (some[at] !== others[at]) return false;
  return true;
}

let input: Uint8Array = new Uint8Array();
let inputView = new DataView(input.buffer);
let next = 0;
let firsts: First[] = [];

/** The first record of its kind in a message: those that follow are copies of it. */
interface First {
  readonly shape: Shape;
  readonly record: Row;
}

/** Records of the same names, in whatever message: to V8 they are of one kind, so that whoever reads them is fast too. */
interface Shape {
  readonly names: readonly string[];
  /** Without values. */
  readonly empty: Row;
  readonly copy: (record: Row) => Row;
}

let shapes: Shape[] = [];
const MOST_SHAPES = 200;
/** V8 learns for each place in a program which kind of record is copied there, and is fast while it is always the same. */
const copyShort = (record: Row): Row => ({ ...record });
const copies: readonly Shape['copy'][] = [
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
  (record) => ({ ...record }),
];
const FEW = 12;
/** A record that gets more names than this one by one becomes a table to V8, which is a hundred times slower to copy. */
const LONGEST_PART = 120;

/**
 * Short texts that were read lately. Codes and names repeat in thousands of records that a page keeps, and finding one
 * here is as fast as making it.
 */
const texts: string[] = new Array(4096).fill('');
/** Room for the letters of a short text of each length: V8 takes a plain list ten times faster than a part of the bytes. */
const codes = Array.from({ length: SMALL - SHORT_TEXT }, (_, length) => new Array<number>(length).fill(0));

export function unpack(bytes: Uint8Array): unknown {
  input = bytes;
  inputView = new DataView(bytes.buffer, bytes.byteOffset);
  next = MARK.length;
  firsts = [];
  return take();
}

function take(): unknown {
  const tag = input[next++] as number;
  if (tag >= SMALL) return tag - SMALL;
  if (tag >= SHORT_TEXT) return takeShortText(tag - SHORT_TEXT);
  switch (tag) {
    case NULL:
      return null;
    case FALSE:
      return false;
    case TRUE:
      return true;
    case INTEGER:
      return takeCount();
    case DOUBLE:
      next += 8;
      return inputView.getFloat64(next - 8);
    case TEXT:
      return takeText(takeCount(), false);
    case WIDE_TEXT:
      return takeText(takeCount(), true);
    case LIST:
      return takeList();
    case FIRST:
      return takeFirst();
    case RECORD:
      return takeRecord();
    case JSON_TEXT:
      return JSON.parse(take() as string);
    case BYTES:
      return input.subarray(next);
  }
  throw new Error(`Packed data is broken: ${tag} at ${next - 1}`);
}

function takeCount(): number {
  let count = 0;
  for (let shift = 0; ; shift += 7) {
    const byte = input[next++] as number;
    count |= (byte & 127) << shift;
    if (!(byte > 127)) return count >>> 0;
  }
}

function takeList(): unknown[] {
  const list: unknown[] = [];
  for (let left = takeCount(); left > 0; left--) list.push(take());
  return list;
}

function takeFirst(): Row {
  const shape = shapeOf(takeList() as string[]);
  const { names } = shape;
  const record = shape.copy(shape.empty);
  for (const name of names) record[name] = take();
  if (names.length) firsts.push({ shape, record });
  return record;
}

function shapeOf(names: readonly string[]): Shape {
  const known = shapes.find((shape) => isSame(shape.names, names));
  if (known) return known;
  const others = shapes.filter((shape) => copies.includes(shape.copy)).length;
  const copy = names.length > FEW ? (copies[others % copies.length] as Shape['copy']) : copyShort;
  const shape = { names, empty: emptyRecord(names), copy };
  if (shapes.length === MOST_SHAPES) shapes = [];
  shapes.push(shape);
  return shape;
}

function emptyRecord(names: readonly string[]): Row {
  const part = (some: readonly string[]) => {
    const built: Row = {};
    for (const name of some) built[name] = undefined;
    // what was built name by name may be a table to V8
    return { ...built };
  };
  return { ...part(names.slice(0, LONGEST_PART)), ...part(names.slice(LONGEST_PART)) };
}

function takeRecord(): Row {
  const { shape, record: first } = firsts[takeCount()] as First;
  const { names, copy } = shape;
  const record = copy(first);
  for (let at = 0; at < names.length; at++) {
    if (input[next] === SAME) next++;
    else record[names[at] as string] = take();
  }
  return record;
}

function takeShortText(length: number): string {
  if (!length) return '';
  const start = next;
  next += length;
  let hash = length;
  for (let at = start; at < next; at++) hash = (hash * 31 + (input[at] as number)) | 0;
  const place = (hash ^ (hash >>> 12)) & (texts.length - 1);
  const known = texts[place] as string;
  let same = 0;
  if (known.length === length) while (same < length && known.charCodeAt(same) === input[start + same]) same++;
  if (same === length) return known;
  const letters = codes[length] as number[];
  for (let at = 0; at < length; at++) letters[at] = input[start + at] as number;
  const text = String.fromCharCode.apply(null, letters);
  texts[place] = text;
  return text;
}

/** As many letters as a call takes for certain. */
const PIECE = 8192;

function takeText(length: number, isWide: boolean): string {
  let text = '';
  for (let left = length; left > 0; left -= PIECE) {
    const codes = new Uint16Array(Math.min(left, PIECE));
    for (let at = 0; at < codes.length; at++) {
      codes[at] = input[next++] as number;
      if (isWide) codes[at] = (codes[at] as number) | ((input[next++] as number) << 8);
    }
    text += String.fromCharCode.apply(null, codes as unknown as number[]);
  }
  return text;
}
