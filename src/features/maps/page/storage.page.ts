/** Gives a page a temporary storage if it has no origin, and so none of its own. The map library needs one. */
export default function makeStorage() {
  /** Stores its entries as properties, like the real storage. */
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
