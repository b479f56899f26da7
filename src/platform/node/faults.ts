/** Lets a test make a store of this process fail: `faults.fail = (operation, key) => operation === 'set'`. */
export interface StoreFaults {
  fail: ((operation: 'get' | 'set' | 'remove' | 'keys', key: string) => boolean) | null;
}

export function check(faults: StoreFaults, operation: 'get' | 'set' | 'remove' | 'keys', key: string): void {
  if (faults.fail?.(operation, key)) throw new Error(`store failure: ${operation} ${key}`);
}
