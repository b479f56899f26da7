/** For what is worked out of long lists: called with the very same arguments again, it gives the very same result. */
export function lastResult<Given extends unknown[], Result>(
  work: (...given: Given) => Result,
): (...given: Given) => Result {
  let last: { given: Given; result: Result } | null = null;
  return (...given) => {
    if (!last?.given.every((value, at) => value === given[at])) last = { given, result: work(...given) };
    return last.result;
  };
}
