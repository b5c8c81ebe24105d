import { readFile, writeFile } from 'node:fs/promises';
import { query } from '@/db/database';
import { openTestDatabase } from '#test/database';

const FILE = 'src/db/rows.ts';

/** Writes the row types of a freshly migrated database; with --check it only compares them. */
export default async function generateRows(): Promise<void> {
  await openTestDatabase();
  const tables = await query<{ name: string }>(
    `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name`,
  );
  let text = '// Written by `npm run rows` from the finished schema. Change the schema, not this file.\n\n';
  text += 'export interface Tables {\n';
  for (const { name } of tables) {
    const columns = await query<{ name: string; type: string; notnull: number; pk: number }>(
      'SELECT name, type, "notnull", pk FROM pragma_table_info(?)',
      [name],
    );
    text += `  ${name}: {\n`;
    for (const column of columns) {
      const type = column.type === 'TEXT' ? 'string' : 'number';
      text += `    ${column.name}: ${type}${column.notnull || column.pk ? '' : ' | null'};\n`;
    }
    text += '  };\n';
  }
  text += '}\n';
  if (!process.argv.includes('--check')) return writeFile(FILE, text);
  if (text !== (await readFile(FILE, 'utf8'))) {
    console.error(`${FILE} is older than the schema: run "npm run rows".`);
    process.exitCode = 1;
  }
}
