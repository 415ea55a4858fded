// The small filter language of local tables: SQL conditions that may also be written with the operators of the
// terminal's own code.

/** A condition. What somebody typed is among the parameters, one for each "?", never part of the text. */
export type Filter = string | { text: string; params: readonly unknown[] };

export interface OrderBy {
  columnName: string;
  order: 'ASC' | 'DESC';
}

export function filterText(filter: Filter): string {
  return typeof filter === 'string' ? filter : filter.text;
}

export function filterParams(filter: Filter): readonly unknown[] {
  return typeof filter === 'string' ? [] : filter.params;
}

/** What follows the table in a SELECT, beginning with a blank, or nothing. */
export function getQuerySql(filter: Filter = '', orders: readonly OrderBy[] = [], limit = 0, offset = 0): string {
  const text = filterText(filter);
  const sorted = orders.map(({ columnName, order }) => `${columnName} ${order}`).join(',');
  return [
    text && ` WHERE ${toSqlOperators(text)}`,
    sorted && ` ORDER BY ${sorted}`,
    limit ? ` LIMIT ${limit}` : '',
    offset ? ` OFFSET ${offset}` : '',
  ].join('');
}

const quotedOrNot = /'(?:[^']|'')*'|"(?:[^"]|"")*"|[^'"]+|'/g;

/**
 * "||" reads as OR, "&&" between blanks as AND, "===" and "==" as "=". Quoted texts keep what they hold; either quote
 * makes a text here, while the engine takes double quotes for a column's name.
 */
function toSqlOperators(text: string): string {
  return text.replace(quotedOrNot, (part) => {
    if (part.startsWith("'")) return part;
    if (part.startsWith('"')) return `'${part.slice(1, -1).replaceAll('""', '"').replaceAll("'", "''")}'`;
    return part
      .replace(/(\s?)\|\|(\s?)/g, (_, before: string, after: string) => `${before || ' '}OR${after || ' '}`)
      .replace(/(\s)&&(?=\s)/g, '$1AND')
      .replaceAll('===', '=')
      .replaceAll('==', '=');
  });
}
