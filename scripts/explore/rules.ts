// Everything exported here is checked at every step. Each area of the app has a file of its own.
export { cashier } from './actions.ts';
export * from './properties/bill.ts';
export * from './properties/everywhere.ts';
export * from './properties/history.ts';
