/**
 * What the phone's engine has beyond ES2022, the `lib` of tsconfig.json. The later editions cannot be taken whole: it
 * lacks `toSorted`, `groupBy`, `Promise.withResolvers`, the iterator helpers and more.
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

interface LaterSetMethods<T> {
  union<U>(other: ReadonlySet<U>): Set<T | U>;
  intersection<U>(other: ReadonlySet<U>): Set<T & U>;
  difference(other: ReadonlySet<unknown>): Set<T>;
  symmetricDifference<U>(other: ReadonlySet<U>): Set<T | U>;
  isSubsetOf(other: ReadonlySet<unknown>): boolean;
  isSupersetOf(other: ReadonlySet<unknown>): boolean;
  isDisjointFrom(other: ReadonlySet<unknown>): boolean;
}

/* eslint-disable @typescript-eslint/no-empty-object-type -- they add to the built-in interfaces */
declare global {
  interface Array<T> extends LaterArrayMethods<T> {}
  interface ReadonlyArray<T> extends LaterArrayMethods<T> {}
  interface Set<T> extends LaterSetMethods<T> {}
  interface ReadonlySet<T> extends LaterSetMethods<T> {}
}
