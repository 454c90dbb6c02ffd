import type { DatabaseEngine, DatabaseInput } from '../../contracts/connections/database.js';
import { DatabaseError } from './database-error.js';

/** Shows who is signed in, and where. */
export const identityStatements: Readonly<Record<DatabaseEngine, string>> = {
  postgresql: 'SELECT current_database() AS database, current_user AS username',
  mssql: 'SELECT DB_NAME() AS database_name, CURRENT_USER AS username',
  sqlite: 'SELECT sqlite_version() AS version',
};

const tablesOfServer =
  "SELECT table_schema, table_name, table_type FROM information_schema.tables WHERE table_schema NOT IN ('pg_catalog','information_schema') ORDER BY table_schema,table_name";
export const tableStatements: Readonly<Record<DatabaseEngine, string>> = {
  postgresql: tablesOfServer,
  mssql: tablesOfServer,
  sqlite:
    "SELECT 'main' AS table_schema,name AS table_name,type AS table_type FROM sqlite_schema WHERE type IN ('table','view') AND name NOT LIKE 'sqlite_%' ORDER BY name",
};

type Described = DatabaseInput<'database.describe'>;

const descriptions: Readonly<Record<DatabaseEngine, Readonly<Record<Described['view'], string>>>> = {
  postgresql: {
    columns:
      'SELECT column_name,data_type,is_nullable,column_default FROM information_schema.columns WHERE table_schema=$1 AND table_name=$2 ORDER BY ordinal_position',
    relations:
      "SELECT c.conname AS constraint_name,c.contype AS constraint_type,pg_get_constraintdef(c.oid) AS definition FROM pg_constraint c JOIN pg_class t ON t.oid=c.conrelid JOIN pg_namespace n ON n.oid=t.relnamespace WHERE n.nspname=$1 AND t.relname=$2 AND has_table_privilege(t.oid,'SELECT') ORDER BY c.conname",
  },
  mssql: {
    columns:
      'SELECT COLUMN_NAME AS column_name,DATA_TYPE AS data_type,IS_NULLABLE AS is_nullable,COLUMN_DEFAULT AS column_default FROM INFORMATION_SCHEMA.COLUMNS WHERE TABLE_SCHEMA=@p1 AND TABLE_NAME=@p2 ORDER BY ORDINAL_POSITION',
    relations:
      'SELECT tc.CONSTRAINT_NAME AS constraint_name,tc.CONSTRAINT_TYPE AS constraint_type,kcu.COLUMN_NAME AS column_name FROM INFORMATION_SCHEMA.TABLE_CONSTRAINTS tc LEFT JOIN INFORMATION_SCHEMA.KEY_COLUMN_USAGE kcu ON tc.CONSTRAINT_CATALOG=kcu.CONSTRAINT_CATALOG AND tc.CONSTRAINT_SCHEMA=kcu.CONSTRAINT_SCHEMA AND tc.CONSTRAINT_NAME=kcu.CONSTRAINT_NAME WHERE tc.TABLE_SCHEMA=@p1 AND tc.TABLE_NAME=@p2 ORDER BY tc.CONSTRAINT_NAME,kcu.ORDINAL_POSITION',
  },
  sqlite: {
    columns: 'SELECT name,type,"notnull",pk FROM pragma_table_info(?) ORDER BY cid',
    relations: 'SELECT id,seq,"table","from","to",on_update,on_delete FROM pragma_foreign_key_list(?) ORDER BY id,seq',
  },
};
const defaultSchemas = { postgresql: 'public', mssql: 'dbo', sqlite: 'main' };

/** The statement that tells of one table, with its parameters. */
export function describeTable(engine: DatabaseEngine, { schema = defaultSchemas[engine], table, view }: Described) {
  if (engine === 'sqlite' && schema !== 'main') throw new DatabaseError('sqlite-schema-must-be-main');
  return { sql: descriptions[engine][view], parameters: engine === 'sqlite' ? [table] : [schema, table] };
}
