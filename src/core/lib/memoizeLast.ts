/** Caches the last result, for calculations on long lists: the same arguments return the same object again. */
export function memoizeLast<Given extends unknown[], Result>(
  work: (...given: Given) => Result,
): (...given: Given) => Result {
  let last: { given: Given; result: Result } | null = null;
  return (...given) => {
    if (!last?.given.every((value, at) => value === given[at])) last = { given, result: work(...given) };
    return last.result;
  };
}
