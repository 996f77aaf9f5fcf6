/** The value's text, ready to stand between single quotes. SQLite would end a statement at a NUL character. */
export function __vqS(value: unknown): string {
  return String(value).replaceAll('\0', '').replaceAll("'", "''");
}

/** The pattern for "contains this text", for LIKE ? ESCAPE '!'. */
export function __vqLike(text: unknown): string {
  return `%${String(text).replace(/[!%_]/g, '!$&')}%`;
}

function written(value: unknown): string {
  if (Array.isArray(value)) return value.map(written).join(',');
  if (typeof value === 'number') return String(value);
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE';
  return `'${__vqS(value)}'`;
}

/** SQL text with its values written in: numbers as numerals, lists joined by commas, all else as quoted text. */
export function sql(texts: TemplateStringsArray, ...values: unknown[]): string {
  return String.raw({ raw: texts }, ...values.map(written));
}

/** A record in column form; its texts have their quotes doubled already. */
export type Row = Record<string, unknown>;

function column(name: string): string {
  if (!/^[a-z_]\w*$/i.test(name)) throw new Error(`not a column: ${name}`);
  return name;
}

function literal(value: unknown): string {
  if (typeof value === 'string') return `'${value}'`;
  if (typeof value === 'number') return String(value);
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE';
  if (value === null) return 'NULL';
  throw new Error('a column holds a text, a number, a boolean or nothing');
}

/** One INSERT of all rows, with the columns of the first. */
export function insertSql(table: string, rows: Row[]): string {
  const columns = Object.keys(rows[0] ?? {});
  const groups = rows.map((row) => {
    // A column that is missing has no value to write, so with as many columns they are the same.
    if (Object.keys(row).length !== columns.length) throw new Error('the rows have different columns');
    return `(${columns.map((name) => literal(row[name])).join(', ')})`;
  });
  return `INSERT INTO '${__vqS(table)}' (${columns.map(column).join(', ')}) VALUES ${groups.join(', ')}`;
}

export function updateSql(table: string, row: Row, condition: string): string {
  const assignments = Object.entries(row).map(([name, value]) => `${column(name)} = ${literal(value)}`);
  return `UPDATE '${__vqS(table)}' SET ${assignments.join(', ')} WHERE ${condition}`;
}

/** The condition that picks the stored copy of a row by its key columns. */
export const sameRow = (row: Row, ...key: string[]) =>
  key.map((name) => `${name} = ${literal(row[name] ?? null)}`).join(' AND ');
