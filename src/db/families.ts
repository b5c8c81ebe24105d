import { FAMILY_LENGTH } from '@/lib/derived-id';

/** What `familyOf` gives, in SQL. */
export const familySql = (id: string) => `SUBSTR(${id}, 1, ${FAMILY_LENGTH})`;

/** Whether the id belongs to the family, in a form that finds its rows by their index. */
export const inFamilySql = (id: string, family: string) =>
  `(${id} >= ${family} AND ${id} < ${family} || '~')`;
