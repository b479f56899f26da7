import vm from 'node:vm';

import { phoneTime } from './phoneTime';

/** Features of Node.js, some only in later versions, that the phone's JavaScript engine lacks. */
const MISSING = `
  console WebAssembly FinalizationRegistry Iterator SharedArrayBuffer Atomics
  Array.prototype.toSorted Array.fromAsync Object.groupBy Map.groupBy Promise.withResolvers Promise.try RegExp.escape
  Uint8Array.prototype.__proto__.toSorted Uint8Array.prototype.__proto__.toReversed
  Uint8Array.prototype.__proto__.with Uint8Array.fromHex Uint8Array.fromBase64
  Uint8Array.prototype.toHex Uint8Array.prototype.toBase64
  ArrayBuffer.prototype.transfer ArrayBuffer.prototype.resize ArrayBuffer.prototype.resizable
  ArrayBuffer.prototype.maxByteLength RegExp.prototype.unicodeSets
  Intl.ListFormat Intl.PluralRules Intl.RelativeTimeFormat Intl.Segmenter Intl.DisplayNames Intl.Locale
  Intl.supportedValuesOf Intl.DateTimeFormat.prototype.formatRange
  Intl.DateTimeFormat.prototype.formatRangeToParts Intl.NumberFormat.prototype.formatRange
  Intl.NumberFormat.prototype.formatRangeToParts
`;
const ITERATOR_HELPERS = 'map filter take drop flatMap reduce toArray forEach some every find';

/** Runs in the new realm. Makes regular expressions reject the flag "v", and parses dates like the phone. */
function mendBuiltIns(timeOf: typeof phoneTime): void {
  const Plain = RegExp;
  const checked = (flags: unknown) => {
    if (String(flags ?? '').includes('v'))
      throw new SyntaxError('Invalid flags supplied to RegExp constructor');
  };
  globalThis.RegExp = new Proxy(Plain, {
    apply: (target, self, given) => (checked(given[1]), Reflect.apply(target, self, given)),
    construct: (target, given, made) => (checked(given[1]), Reflect.construct(target, given, made)),
  });
  Plain.prototype.constructor = globalThis.RegExp;
  const { parse } = Date;
  Date.parse = (text) => timeOf(String(text), parse);
}

type Callable = (this: unknown, ...args: unknown[]) => unknown;
type Class = new (...args: unknown[]) => object;

const isClass = (value: object): value is Class => /^class\b/.test(Function.prototype.toString.call(value));

/** A separate JavaScript realm that only has the built-ins of the phone's engine. */
export class Realm {
  readonly global = vm.createContext(vm.constants.DONT_CONTEXTIFY) as typeof globalThis &
    Record<string, unknown>;
  /** The original built-ins, which the app can't replace. */
  private readonly own = vm.runInContext(
    '({ Array, Error, Object, Promise, Uint8Array })',
    this.global,
  ) as typeof globalThis;

  constructor() {
    const helpers = ITERATOR_HELPERS.split(' ').map((name) => `[].keys().__proto__.__proto__.${name}`);
    const names = [...MISSING.trim().split(/\s+/), ...helpers];
    vm.runInContext(names.map((name) => `delete ${name};`).join(''), this.global);
    vm.runInContext(`(${mendBuiltIns})`, this.global)(phoneTime);
  }

  run(script: vm.Script): void {
    script.runInContext(this.global);
  }

  /** Adds globals. */
  define(values: object): void {
    Object.assign(this.global, this.adopt(values));
  }

  /**
   * Converts a value of Node.js to one of this realm, so that `instanceof` works and arrays lack the same
   * methods as on the phone. Functions and classes also convert what they return and throw. The app's own
   * values and class instances stay the same.
   */
  adopt<Value>(value: Value): Value {
    return (value instanceof Object ? this.copyOf(value) : value) as Value;
  }

  private copyOf(value: object): unknown {
    const { own } = this;
    if (typeof value === 'function')
      return isClass(value) ? this.adoptClass(value) : this.adoptFunction(value as Callable);
    if (value instanceof Uint8Array) return new own.Uint8Array(value);
    if (value instanceof ArrayBuffer) return new own.Uint8Array(new Uint8Array(value)).buffer;
    if (value instanceof Error) return Object.assign(new own.Error(value.message), value);
    if (value instanceof Array) return own.Array.from(value, (item) => this.adopt(item));
    if (value instanceof Promise) {
      return new own.Promise((resolve, reject) => {
        value.then(
          (result) => resolve(this.adopt(result)),
          (error) => reject(this.adopt(error)),
        );
      });
    }
    return Object.getPrototypeOf(value) === Object.prototype
      ? this.copyMembers(value, new own.Object())
      : value;
  }

  private copyMembers<Target extends object>(from: object, to: Target): Target {
    for (const [name, member] of Object.entries(Object.getOwnPropertyDescriptors(from))) {
      if (name === 'constructor') continue;
      const adopted =
        'value' in member ? { value: this.adopt(member.value) } : { get: this.adopt(member.get) };
      Object.defineProperty(to, name, { ...member, ...adopted });
    }
    return to;
  }

  private adoptFunction(original: Callable): Callable {
    const adopt = (value: unknown) => this.adopt(value);
    return function (...args) {
      try {
        return adopt(original.apply(this, args));
      } catch (error) {
        throw adopt(error);
      }
    };
  }

  private adoptClass(Original: Class): Class {
    class Adopted extends Original {}
    this.copyMembers(Original.prototype, Adopted.prototype);
    return Adopted;
  }
}
