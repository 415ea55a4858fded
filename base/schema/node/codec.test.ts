/*
 * Pins down the codec from three sides: round trips of generated records through all the schemas,
 * literal bytes for chosen records, and the edge cases of numbers, refusals and damaged input. The
 * round trips compile the schema texts directly and use the protobuf package's own reader and
 * writer as the second peer, while the other tests fetch codecs by message name. Generated records
 * show that both directions agree, and the literal bytes show that they agree on the right format.
 * The last test turns on a V8 flag for the whole process, so it stands after the others.
 */
import { setFlagsFromString } from 'node:v8';
import { Enum, parse, type Type } from 'protobufjs';
import { describe, expect, test } from 'vitest';
import { inboundSchemas, type RequestMessage, requestSchemas } from './catalogue';
import { compileMessage, type WireRecord } from './codec';
import { inboundCodec, requestCodec } from './codecs';

/**
 * Gives lower case digits without separators, the form in which the expected bytes are compared.
 */
const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex');

/**
 * Keyed by protobuf type; types without an entry get 7 in `filled`. The text is 13 bytes of UTF-8,
 * one more than `readText` handles by itself, and not ASCII. 2 ** 50 needs 51 bits and so eight
 * varint bytes, one more than the short loop of `readLong` takes, yet it is still exact as a
 * number. -10.25 has an exact binary form, so it can be compared for equality.
 */
const samples: Record<string, unknown> = {
  string: '浦发 600000',
  double: -10.25,
  bool: true,
  int64: 2 ** 50,
  uint64: 2 ** 50,
};

/** A record with a telling value in every field, two entries in every list. */
function filled(type: Type): WireRecord {
  // Calls itself for embedded messages, so it ends only as long as no message contains itself,
  // directly or through another.
  return Object.fromEntries(
    type.fieldsArray.map((field) => {
      // The schema has only been parsed at this point. Until `resolve` runs, a field knows its
      // type by name and `resolvedType` is not set.
      const { resolvedType } = field.resolve();
      // An enum is a resolved type too, but it travels as a number and has no fields to fill.
      const nested = resolvedType && !(resolvedType instanceof Enum);
      // Here 7 serves the 32-bit integers. A bytes field gets it as well, but the next line
      // replaces it.
      const plain = resolvedType instanceof Enum ? 2 : (samples[field.type] ?? 7);
      // The byte 255 can't occur in UTF-8, so bytes that were handled as text on the way would
      // come back changed.
      const value = nested ? filled(resolvedType) : field.type === 'bytes' ? Buffer.of(0, 255) : plain;
      // Two entries show that a list keeps its length and isn't overwritten by its last value.
      // Both are the same object, which does no harm because encoding leaves it unchanged.
      return [field.name, field.repeated ? [value, value] : value];
    }),
  );
}

// Three comparisons with one record: our writer to our reader, our writer to the package's reader,
// and the package's writer to our reader. An error made alike in our writer and reader would pass
// the first and fail the others.
test('every message carries every field there and back, and reads the same to another protobuf peer', () => {
  const schemas = { ...requestSchemas, ...inboundSchemas };
  // The loop below can't notice a schema that is no longer listed, so the number is fixed here and
  // has to change along with the catalogue. A name present in both tables would also lower it,
  // because the spread keeps one of the two.
  expect(Object.keys(schemas)).toHaveLength(151);
  for (const [name, schema] of Object.entries(schemas)) {
    // Without `keepCase` the package turns names such as order_list into camel case, and they
    // would no longer match the record's keys.
    const type = parse(schema, { keepCase: true }).root.lookupType(name);
    const record = filled(type);
    const codec = compileMessage(schema, name);
    const bytes = codec.encode(record);
    // The second argument puts the message's name into the failure, which is otherwise lost in a
    // loop over all of them.
    expect(codec.decode(bytes), name).toEqual(record);
    // The package may hold 64-bit values as objects of its own; `longs: Number` makes them
    // comparable, and 2 ** 50 loses nothing by it.
    expect(type.toObject(type.decode(bytes), { longs: Number, arrays: true }), name).toEqual(record);
    // lists of numbers come in one piece from there
    expect(codec.decode(type.encode(type.fromObject(record)).finish()), name).toEqual(record);
  }
});

describe('the bytes of each family', () => {
  // In the first row 0a is field 1 with a length, 04 that length, 08 05 is field 1 with the value
  // 5 and 30 09 field 6 with 9. The second row gives the same record to a message without
  // strategy_id, so 30 09 is gone and the length is 02. The CMrf_request row ends in a tag and 00,
  // because a false that was given is still written.
  test.each<[RequestMessage, object, string]>([
    ['CMtl_StockOrderWithdraw', { order_list: [{ ordersno: 5, strategy_id: 9 }] }, '0a0408053009'],
    ['CMtl_StockOrderStatQry', { order_list: [{ ordersno: 5, strategy_id: 9 }] }, '0a020805'],
    ['CMtl_T0_Allin', { t0_allin_instr: { avoid_repead_str: 'a' }, projectid: 7 }, '5204c23e0161'],
    ['CMrf_request', { businessid: 611004, is_t0_allin: false }, '08bca525a00600'],
    ['CMbl_Empty', { anything: 1 }, ''],
    ['Proto_GSReqSingleOrderField', { market: 49, pricetype: 48 }, '18315030'],
    ['CMbl_KelvoStrgtaskDtlMemQuery', { header_server_group: 3 }, '2803'],
    ['KELVO_ModifyEventReq', { instance_id: 'i' }, '0a0169'],
  ])('%s', (message, record, bytes) => {
    expect(hex(requestCodec(message).encode(record))).toBe(bytes);
  });

  // Wraps one row in a list inside one pushed record, so the expected bytes start with 12, the tag
  // of msg_push_list, and a length.
  const push = (list: string, row: object) => ({ msg_push_list: [{ [list]: [row] }] });
  // A given 0 is written as 18 00 while NaN counts as not given and leaves nothing. The row with
  // matchqty, orderamt and orderqty comes out as orderqty, orderamt, matchqty: the definition's
  // order counts, neither the caller's nor that of the field numbers, here 69, 121, 70. An errcode
  // of -1 takes ten bytes, since a negative int32 is extended to 64 bits, and the empty item stays
  // in its list as 0a 00.
  test.each<[keyof typeof inboundSchemas, object, string]>([
    ['PushEnvelope', { msgcnt: 0 }, '1800'],
    ['PushEnvelope', { msgcnt: Number.NaN }, ''],
    ['PushEnvelope', push('msg_push_order_str_list', { ordersno: 5, kid: 'k' }), '12099a03060805ea02016b'],
    [
      'PushEnvelope',
      push('msg_push_instr_str_list', { matchqty: '', orderamt: '2', orderqty: '1' }),
      '120eb2030baa040131ca070132b20400',
    ],
    ['PushEnvelope', push('etf_arbitrage_list', { premium_profit: 1.5 }), '120cc20c0949000000000000f83f'],
    [
      'NoticeEnvelope',
      { notice_push_list: [{ mid: '01', data_change_event_list: [{ funcid: 1 }] }] },
      '1208120230315202 1001',
    ],
    [
      'AnswerPackage',
      { errcode: -1, results: [{ rows: [{ items: ['1', ''] }] }] },
      '20ffffffffffffffffff01320712050a01310a00',
    ],
  ])('%s %j', (message, record, bytes) => {
    // The spaces in some expected texts only mark groups for the reader, so they are removed
    // first.
    expect(hex(inboundCodec(message).encode(record))).toBe(bytes.replaceAll(' ', ''));
  });
});

test('numbers beyond what a number holds stay exact', () => {
  const codec = requestCodec('CMtl_InvestAdvice');
  // Sends a single value through both directions, so what comes back shows the form that a reader
  // gets, not just that the bytes are right.
  const there = (advicesno: unknown) => codec.decode(codec.encode({ advicesno })).advicesno;
  // `toBe` checks the type as well: what a number holds exactly returns as a number, and the two
  // texts beyond Number.MAX_SAFE_INTEGER return as texts. -1 takes ten bytes and so passes the
  // long way of `readLong` before it becomes a number again.
  for (const exact of [-1, 2 ** 50, Number.MAX_SAFE_INTEGER, '9223372036854775807', '-9007199254740993'])
    expect(there(exact)).toBe(exact);
  // The form follows the size of the value, not the form in which it was given.
  expect(there('12')).toBe(12);
  // An empty text means "not given" for a number, so nothing is written and the reader fills in
  // its default.
  expect(there('')).toBe(0);
});

test('a value that does not fit is refused by name instead of becoming 0', () => {
  // Returns a function instead of calling the codec, because `toThrow` has to make the call itself
  // to catch the error.
  const encode = (row: object) => () => requestCodec('CMtl_OrderByIns').encode({ OrderByInsStk_list: [row] });
  // The full path appears because `encode` runs a second time with the message's name after the
  // first attempt has failed. The checks below match just the end of the message.
  expect(encode({ orderqty: '3手' })).toThrow('CMtl_OrderByIns.OrderByInsStk_list[0].orderqty: number expected');
  expect(encode({ pricetype: 1.5 })).toThrow('pricetype: whole number of 32 bits expected');
  // This is 2 ** 63, one above the largest int64. Cut to 64 bits it turns into -(2 ** 63), and
  // that difference is what gets it refused.
  expect(encode({ instrsno: '9223372036854775808' })).toThrow('instrsno: whole number of 64 bits expected');
  expect(encode({ stkcode: { code: 1 } })).toThrow('stkcode: text expected');
  expect(() => requestCodec('CMtl_OrderByIns').encode({ OrderByInsStk_list: {} })).toThrow('list expected');
});

describe('decoding', () => {
  const codec = inboundCodec('PushEnvelope');
  // What an envelope without any content decodes to. A new field in the definition has to be added
  // here, unless it is an embedded message or bytes, which stay missing.
  const empty = { topic: '', msg_push_list: [], msgcnt: 0, fastfile: 0, string_mode: false, apiconn: 0 };

  test('nothing gives the defaults; bytes tell "none" from "empty"', () => {
    expect(codec.decode(new Uint8Array())).toEqual(empty);
    const answer = inboundCodec('AnswerPackage');
    // Asks for the key itself, since a key holding undefined would also look missing when read.
    expect('zipdata' in answer.decode(new Uint8Array())).toBe(false);
    // An empty array is written as a tag with length 0, so the key is there after decoding.
    expect(answer.decode(answer.encode({ zipdata: new Uint8Array() })).zipdata).toHaveLength(0);
  });

  // The tag 98 06 is 24 + 6 * 128 = 792, which is 99 * 8 with wire type 0; 9a, 99 and 9d in its
  // place give types 2, 1 and 5. Each value must be skipped by its exact length, or msgcnt would
  // be read from the wrong position.
  test('fields of a newer back end are skipped, and the later of two values counts', () => {
    // field 99 in each of the four ways to write a value, then msgcnt twice
    const newer = '980605 9a060161 9906 0000000000000000 9d06 00000000 1801 1802';
    expect(codec.decode(Buffer.from(newer.replaceAll(' ', ''), 'hex'))).toEqual({ ...empty, msgcnt: 2 });
  });

  // In turn: a text of 5 bytes with none following, a tag without its length, a length that breaks
  // off, a number that breaks off inside a pushed record, a tag without its value, and a text that
  // is longer than the record of 2 bytes around it.
  test.each(['0a05', '0a', '1280', '120318ffff', '18', '12020a0561626364'])('%s ends in the wrong place', (bytes) => {
    expect(() => codec.decode(Buffer.from(bytes, 'hex'))).toThrow('Decoded message is not valid');
  });
});

test('a long record stays as small as it came when the terminal adds to it', () => {
  // Must come before the next line: V8 accepts the % syntax only in code that it parses after the
  // flag is set.
  setFlagsFromString('--allow-natives-syntax');
  // Built from a text so that it is parsed at this moment. Written out in the file, the % would be
  // a syntax error before any test could run.
  const isSmall = new Function('record', 'return %HasFastProperties(record)');
  const codec = inboundCodec('PushEnvelope');
  const instructions = Array.from({ length: 500 }, (_, instrsno) => ({ kid: `i${instrsno}`, instrsno }));
  const bytes = codec.encode({ msg_push_list: [{ topic: 'instr', msg_push_instr_str_list: instructions }] });
  const [{ msg_push_instr_str_list: rows }] = codec.decode(bytes)['msg_push_list'] as [Record<string, WireRecord[]>];
  // Decoding alone would not show the problem. It is the added fields that can push a record with
  // very many fields into V8's slower and larger table form.
  for (const field of ['one', 'two', 'three', 'four', 'five', 'six']) for (const row of rows!) row[field] = 1;
  // Comparing the rows that failed with an empty list prints them, where a plain true or false
  // would not.
  expect(rows!.filter((row) => !isSmall(row))).toEqual([]);
});
