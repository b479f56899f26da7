/**
 * Features of the phone's JavaScript engine beyond ES2022, the `lib` of tsconfig.json. Later editions can't be
 * used as a whole: the engine lacks `toSorted`, `groupBy`, `Promise.withResolvers`, the iterator helpers and
 * more. It has the new methods of sets, but Node.js 20, which runs the tests, doesn't.
 */
export {};

interface LaterArrayMethods<T> {
  findLast<S extends T>(test: (value: T, index: number) => value is S): S | undefined;
  findLast(test: (value: T, index: number) => unknown): T | undefined;
  findLastIndex(test: (value: T, index: number) => unknown): number;
  toReversed(): T[];
  toSpliced(start: number, deleteCount?: number, ...items: T[]): T[];
  with(index: number, value: T): T[];
}

/* eslint-disable @typescript-eslint/no-empty-object-type -- they add to the built-in interfaces */
declare global {
  interface Array<T> extends LaterArrayMethods<T> {}
  interface ReadonlyArray<T> extends LaterArrayMethods<T> {}
}
