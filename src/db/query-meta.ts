import type { TableName } from './written-tables';

declare module '@tanstack/react-query' {
  interface Register {
    queryMeta: {
      /** The tables that a reader looks into: its answer is fresh until one of them is written. */
      reads?: readonly TableName[];
    };
  }
}
