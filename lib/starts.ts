/** What a room starts, by the name that the start order in `page/start-order.ts` gives it. Each one may run twice without harm. */
export type Starts = Record<string, () => unknown>;
