// Some messages are pushed as text, cut by control characters: records (05), in each "lbmname:action:body", in the body
// groups (04) of fields (03) of a name and a value (02). The first group lists the key fields of all rows one after the
// other, each further group the values of some more fields, again one row after the other.

export interface PushRow {
  lbmname: string;
  /** Missing when the record was nothing but its name. */
  action: string | undefined;
  /** The names of the fields that tell this row from the others. */
  keyField: string[];
  [field: string]: string | string[] | undefined;
}

type Field = [name: string, value: string];

export function parseFixMessage(text: string): PushRow[] {
  return text.split('\x05').filter(Boolean).flatMap(parseRecord);
}

function parseRecord(record: string): PushRow[] {
  const [lbmname = '', action, ...body] = record.split(':');
  const open = (): PushRow => ({ lbmname, action, keyField: [] });
  const [keys = [], ...groups] = body.join(':').split('\x04').map(fieldsOf);

  const rows = [open()];
  for (const [name, value] of keys) {
    let row = rows.at(-1)!;
    // a key that comes again begins the next row
    if (Object.hasOwn(row, name) && row[name]) {
      row = open();
      rows.push(row);
    }
    row.keyField.push(name);
    row[name] = value;
  }
  for (const group of groups) fill(rows, group);
  return rows;
}

/** An empty value takes its row's place too, or the next row's value would slip into it. */
function fill(rows: PushRow[], group: Field[]): void {
  const next = new Map<string, number>();
  for (const [name, value] of group) {
    let index = next.get(name) ?? 0;
    while (index < rows.length && Object.hasOwn(rows[index]!, name)) index++;
    if (index < rows.length) rows[index]![name] = value;
    next.set(name, index + 1);
  }
}

function fieldsOf(group: string): Field[] {
  return group.split('\x03').flatMap((field): Field[] => {
    const [name = '', value = ''] = field.split('\x02');
    // the list of key fields is ours, and no field may replace it
    return name && name !== 'keyField' && name !== '__proto__' ? [[name, value]] : [];
  });
}
