/** What a room starts, by the name that the start order in `page/start-order.ts` gives it. Each one runs once. */
export type Starts = Record<string, () => unknown>;
