import { Enum, type Field, parse, Reader, type Type, Writer } from 'protobufjs';

// Turns a message definition into a pair of functions between plain records and bytes.
//
// The protobuf package reads the definitions and the single values. Records are built here, because its own are objects
// with their defaults on the prototype, which can't be posted to a page, and turning them into plain ones takes three
// times as long as decoding. What must stay true:
// - a decoded record holds every field, with "", 0, false or [] for what did not arrive. Embedded messages and bytes are
//   the exception: they are missing, because there is no value that could stand for "none";
// - a field that a caller gives is written, 0 and "" too; null, undefined and NaN count as not given;
// - 64-bit numbers are numbers where that is exact and decimal texts elsewhere, both ways;
// - fields are written in the order of the definition.

export type WireRecord = Record<string, unknown>;

export interface Codec {
  /** Throws with the name of the field when a value does not fit it. Members that the message does not know are left out. */
  encode(record: object): Uint8Array;
  /** Members of listed records that would be left out, as "list.member". */
  unknownMembers(record: object): string[];
  /** Throws "Decoded message is not valid" when the bytes end too early or too late. */
  decode(bytes: Uint8Array): WireRecord;
}

export const NOT_VALID = 'Decoded message is not valid';

/** Compiles the message called `name`. Each text is a world of its own: two may hold different messages of one name. */
export function compileMessage(schema: string, name: string): Codec {
  const root = parse(schema, { keepCase: true }).root;
  root.resolveAll();
  const type = root.lookupType(name);
  const write = writerOf(type, new Map());
  const read = readerOf(type, new Map());
  const tables = type.fieldsArray.flatMap(({ name: list, repeated, resolvedType }) =>
    repeated && resolvedType && !(resolvedType instanceof Enum) ? [{ list, columns: resolvedType.fields }] : [],
  );
  return {
    encode(record) {
      const bytes = (path?: string) => {
        const writer = Writer.create();
        write.message(writer, record, path);
        return writer.finish();
      };
      try {
        return bytes();
      } catch {
        // where each value stands takes as long to write as all of them: only now is it worth knowing
        return bytes(name);
      }
    },
    unknownMembers(record) {
      return tables.flatMap(({ list, columns }) => {
        // all rows of a table have the columns of the first
        const [first] = ((record as WireRecord)[list] ?? []) as unknown[];
        const unknown = Object.keys(first ?? {}).filter((member) => !(member in columns));
        return unknown.map((member) => `${list}.${member}`);
      });
    },
    decode(bytes) {
      const buffer = Buffer.isBuffer(bytes) ? bytes : Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
      const reader = Reader.create(buffer);
      try {
        return read.message(reader, bytes.byteLength);
      } catch (error) {
        throw new Error(NOT_VALID, { cause: error });
      }
    },
  };
}

// Writing

/** Names the value in the error, when it doesn't fit. */
type Path = string | undefined;
type WriteMessage = (writer: Writer, record: object, path: Path) => void;
type WriteValue = (writer: Writer, tag: number, value: unknown, path: Path) => void;

/** Boxed, so that a message can hold messages that are compiled after it. */
interface MessageWriter {
  message: WriteMessage;
}

const VARINT = 0;
const FIXED64 = 1;
const DELIMITED = 2;

function writerOf(type: Type, known: Map<Type, MessageWriter>): MessageWriter {
  const found = known.get(type);
  if (found) return found;
  const fields: { name: string; tag: number; repeated: boolean; write: WriteValue }[] = [];
  // names that are written out read a record much faster than a loop over them
  const names = type.fieldsArray.map(({ name }) => `record[${JSON.stringify(name)}]`);
  const valuesOf = new Function('record', `return [${names}]`) as (record: object) => unknown[];
  const writer: MessageWriter = {
    message(out, record, path) {
      const values = valuesOf(record);
      for (let at = 0; at < fields.length; at++) {
        const value = values[at];
        if (value === undefined || value === null) continue;
        const { name, tag, repeated, write } = fields[at] as (typeof fields)[number];
        const place = path && `${path}.${name}`;
        if (!repeated) write(out, tag, value, place);
        else if (!Array.isArray(value)) fail(place, 'list');
        else {
          for (const [index, item] of value.entries()) {
            if (item !== undefined && item !== null) write(out, tag, item, place && `${place}[${index}]`);
          }
        }
      }
    },
  };
  known.set(type, writer);
  for (const field of type.fieldsArray) {
    const nested = field.resolvedType;
    const write = nested && !(nested instanceof Enum) ? writeNested(writerOf(nested, known)) : scalar(field).write;
    fields.push({ name: field.name, tag: tagOf(field), repeated: field.repeated, write });
  }
  return writer;
}

function writeNested(nested: MessageWriter): WriteValue {
  return (writer, tag, value, path) => {
    if (typeof value !== 'object' || Array.isArray(value)) fail(path, 'record');
    nested.message(writer.uint32(tag).fork(), value as object, path);
    writer.ldelim();
  };
}

function fail(path: Path, wanted: string): never {
  throw new TypeError(`${path}: ${wanted} expected`);
}

// Screens give numbers as texts and codes as numbers. What means the same is taken, anything else is refused: the
// protobuf package would write 0 or "" for it.

function toText(value: unknown, path: Path): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  return fail(path, 'text');
}

/** The number that a value means, or undefined for one that means "not given". */
function toNumber(value: unknown, path: Path): number | undefined {
  if (typeof value === 'number') return Number.isNaN(value) ? undefined : value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (typeof value !== 'string') return fail(path, 'number');
  if (!value.trim()) return undefined;
  const number = Number(value);
  return Number.isNaN(number) ? fail(path, 'number') : number;
}

function integer(low: number, high: number, method: 'int32' | 'uint32'): WriteValue {
  return (writer, tag, value, path) => {
    const number = toNumber(value, path);
    if (number === undefined) return;
    if (!Number.isInteger(number) || number < low || number > high) fail(path, 'whole number of 32 bits');
    writer.uint32(tag)[method](number);
  };
}

function long(method: 'int64' | 'uint64'): WriteValue {
  const fits = method === 'int64' ? BigInt.asIntN : BigInt.asUintN;
  return (writer, tag, value, path) => {
    const number = toNumber(value, path);
    if (number === undefined) return;
    if (!Number.isInteger(number)) fail(path, 'whole number');
    const exact = BigInt(typeof value === 'string' && /^\s*-?\d+\s*$/.test(value) ? value : number);
    if (fits(64, exact) !== exact) fail(path, 'whole number of 64 bits');
    writer.uint32(tag)[method](Number.isSafeInteger(number) ? number : String(exact));
  };
}

interface Scalar {
  wire: number;
  write: WriteValue;
  /** The expression that reads the value from the reader `r`. */
  read: string;
  missing: string;
}

const scalars: Record<string, Scalar> = {
  string: {
    wire: DELIMITED,
    write: (writer, tag, value, path) => writer.uint32(tag).string(toText(value, path)),
    read: 'text(r)',
    missing: '""',
  },
  bytes: {
    wire: DELIMITED,
    write: (writer, tag, value, path) =>
      writer.uint32(tag).bytes(value instanceof Uint8Array ? value : fail(path, 'bytes')),
    read: 'r.bytes()',
    missing: '',
  },
  double: {
    wire: FIXED64,
    write(writer, tag, value, path) {
      const number = toNumber(value, path);
      if (number !== undefined) writer.uint32(tag).double(number);
    },
    read: 'r.double()',
    missing: '0',
  },
  bool: {
    wire: VARINT,
    write(writer, tag, value, path) {
      const number = toNumber(value === 'true' || value === 'false' ? value === 'true' : value, path);
      if (number !== undefined) writer.uint32(tag).bool(number !== 0);
    },
    read: 'r.bool()',
    missing: 'false',
  },
  int32: { wire: VARINT, write: integer(-(2 ** 31), 2 ** 31 - 1, 'int32'), read: 'r.int32()', missing: '0' },
  uint32: { wire: VARINT, write: integer(0, 2 ** 32 - 1, 'uint32'), read: 'r.uint32()', missing: '0' },
  int64: { wire: VARINT, write: long('int64'), read: 'long(r,"int64")', missing: '0' },
  uint64: { wire: VARINT, write: long('uint64'), read: 'long(r,"uint64")', missing: '0' },
};

function scalar(field: Field): Scalar {
  const found = scalars[field.resolvedType instanceof Enum ? 'int32' : field.type];
  if (!found) throw new Error(`${field.fullName}: type ${field.type} is not used on this wire`);
  return found;
}

function tagOf(field: Field, wire?: number): number {
  const nested = field.resolvedType && !(field.resolvedType instanceof Enum);
  return ((field.id << 3) | (wire ?? (nested ? DELIMITED : scalar(field).wire))) >>> 0;
}

// Reading

interface MessageReader {
  message(reader: Reader, end: number): WireRecord;
}

/**
 * Pushes are the terminal's hottest road, so reading a message is a function of its own with one `switch`, built from
 * the definition. Only our definitions get here, never text from outside.
 */
function readerOf(type: Type, known: Map<Type, MessageReader>): MessageReader {
  const found = known.get(type);
  if (found) return found;
  const box = {} as MessageReader;
  known.set(type, box);
  const nested: MessageReader[] = [];
  const start: string[] = [];
  const cases: string[] = [];
  for (const field of type.fieldsArray) {
    const name = JSON.stringify(field.name);
    const put = (value: string) => (field.repeated ? `o[${name}].push(${value})` : `o[${name}]=${value}`);
    if (field.resolvedType && !(field.resolvedType instanceof Enum)) {
      const index = nested.push(readerOf(field.resolvedType, known)) - 1;
      cases.push(`case ${tagOf(field)}:{const e=within(r,end);${put(`nested[${index}].message(r,e)`)};continue}`);
      if (field.repeated) start.push(`this[${name}]=[]`);
      continue;
    }
    const { wire, read, missing } = scalar(field);
    cases.push(`case ${tagOf(field)}:${put(read)};continue;`);
    // a list of numbers may arrive in one piece
    if (field.repeated && wire !== DELIMITED)
      cases.push(`case ${tagOf(field, DELIMITED)}:{const e=within(r,end);while(r.pos<e)${put(read)};continue}`);
    if (field.repeated || missing) start.push(`this[${name}]=${field.repeated ? '[]' : missing}`);
  }
  // V8 keeps the fields of a constructor in the record itself. A literal with more than 128 of them falls into a table of
  // six times the room as soon as it gets another field, and those that are pushed do.
  const source = `function Row(){${start.join(';')}}
Row.prototype=Object.prototype;
return function(r,end){
const o=new Row();
while(r.pos<end){
const t=r.uint32();
switch(t){
${cases.join('\n')}
}
r.skipType(t&7,0,t>>>3);
}
if(r.pos!==end)throw new RangeError("a value runs past the end of its message");
return o;
}`;
  box.message = new Function('nested', 'text', 'long', 'within', source)(nested, readText, readLong, within);
  return box;
}

/** The end of the message or list that begins here. */
function within(reader: Reader, end: number): number {
  const length = reader.uint32();
  if (reader.pos + length > end) throw new RangeError('a message runs past the end of the one around it');
  return reader.pos + length;
}

/** Most texts are short codes and decimal numbers, for which a call into Node's decoder costs more than the text. */
const SHORT = 12;

function readText(reader: Reader): string {
  const start = reader.pos;
  const length = reader.uint32();
  const end = reader.pos + length;
  if (length === 0) return '';
  if (length <= SHORT && end <= reader.len) {
    const bytes = reader.buf;
    let text = '';
    let at = reader.pos;
    for (; at < end; at++) {
      const byte = bytes[at] as number;
      if (byte > 127) break;
      text += String.fromCharCode(byte);
    }
    if (at === end) {
      reader.pos = end;
      return text;
    }
  }
  reader.pos = start;
  return reader.string();
}

/** Seven bytes hold 49 bits, which a number takes exactly. Longer ones, and negative ones, go the long way. */
function readLong(reader: Reader, method: 'int64' | 'uint64'): number | string {
  const bytes = reader.buf;
  let value = 0;
  let scale = 1;
  for (let at = reader.pos; at < reader.pos + 7 && at < reader.len; at++) {
    const byte = bytes[at] as number;
    value += (byte & 127) * scale;
    if (byte < 128) {
      reader.pos = at + 1;
      return value;
    }
    scale *= 128;
  }
  const text = reader[method]().toString();
  return Number.isSafeInteger(Number(text)) ? Number(text) : text;
}
