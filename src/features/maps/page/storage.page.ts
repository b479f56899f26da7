/**
 * A page without an origin has no storage, and a library that reads it unguarded never starts: there the page gets one
 * that lasts as long as itself.
 */
export default function makeStorage() {
  /** Like the real one, it holds its entries as properties. */
  class PageStorage {
    [key: string]: unknown;
    get length() {
      return Object.keys(this).length;
    }
    key(index: number) {
      return Object.keys(this)[index] ?? null;
    }
    getItem(key: string) {
      return Object.keys(this).includes(String(key)) ? this[key] : null;
    }
    setItem(key: string, value: unknown) {
      this[key] = String(value);
    }
    removeItem(key: string) {
      delete this[key];
    }
    clear() {
      Object.keys(this).forEach((key) => this.removeItem(key));
    }
  }

  const standIns: [object, string, unknown][] = [
    [window, 'localStorage', new PageStorage()],
    [window, 'sessionStorage', new PageStorage()],
    [document, 'cookie', ''],
  ];
  for (const [owner, name, value] of standIns) {
    try {
      Reflect.get(owner, name);
    } catch {
      Object.defineProperty(owner, name, { value, writable: true });
    }
  }
}
