/** The outermost object, or a list that is one of its members. */
interface Container {
  closer: '}' | ']';
  /** The elements of the list, or the key-value pairs of the object. */
  items: unknown[];
  key?: string;
}

const unexpected = (what: string) => new SyntaxError(`JSON Parse error: unexpected ${what}`);

/**
 * Parses JSON text that arrives in pieces. It only finds where the members of the outermost object and the
 * elements of their lists begin and end; `JSON.parse` parses each of them.
 */
export class JsonAssembler {
  private readonly containers: Container[] = [];
  /** Text of the current key or value, from earlier pieces. */
  private held = '';
  /** A completed container that hasn't been added to its parent yet. */
  private closed: unknown;
  /** Brackets that are open within the value under way. */
  private depth = 0;
  private isInString = false;
  /** The last piece ended inside a string, right after a backslash. */
  private isEscaping = false;

  /** `as` converts each list element as soon as it is read, to save memory. */
  constructor(private readonly as: (element: unknown) => unknown = (element) => element) {}

  push(text: string): void {
    const signs = /["{}[\],:]/g;
    let from = 0;
    for (let at = 0; at < text.length;) {
      if (this.isInString) {
        at = this.passString(text, at);
        continue;
      }
      signs.lastIndex = at;
      if (!signs.test(text)) break;
      at = signs.lastIndex;
      const sign = text[at - 1]!;
      if (sign === '"') this.isInString = true;
      else if (this.depth > 0) this.depth += '{['.includes(sign) ? 1 : '}]'.includes(sign) ? -1 : 0;
      else {
        this.held += text.slice(from, at - 1);
        from = at;
        this.meet(sign);
      }
    }
    this.held += text.slice(from);
  }

  end(): unknown {
    if (this.containers.length > 0) throw unexpected('end of input');
    return this.takeValue();
  }

  /** Returns the position after the string's closing quote, or the end of the text. */
  private passString(text: string, start: number): number {
    const first = this.isEscaping ? start + 1 : start;
    const isEscaped = (place: number) => {
      let before = place;
      while (before > first && text[before - 1] === '\\') before--;
      return (place - before) % 2 === 1;
    };
    let quote = text.indexOf('"', first);
    while (quote >= 0 && isEscaped(quote)) quote = text.indexOf('"', quote + 1);
    this.isInString = quote < 0;
    this.isEscaping = quote < 0 && isEscaped(text.length);
    return quote < 0 ? text.length : quote + 1;
  }

  private meet(sign: string): void {
    const container = this.containers.at(-1);
    if (sign === '{' || sign === '[') return this.open(sign);
    if (!container) throw unexpected(sign);
    const { closer, items, key } = container;

    if (sign === ':') {
      const name = this.takeValue();
      if (closer === ']' || key !== undefined || typeof name !== 'string') throw unexpected(sign);
      container.key = name;
      return;
    }
    if (sign !== ',' && sign !== closer) throw unexpected(sign);
    const isEmpty = sign === closer && items.length === 0 && key === undefined && this.isBlank();
    if (!isEmpty) {
      if (closer === '}' && key === undefined) throw unexpected(sign);
      items.push(closer === '}' ? [key, this.takeValue()] : this.as(this.takeValue()));
      container.key = undefined;
    }
    if (sign === closer) {
      this.containers.pop();
      this.closed = closer === '}' ? Object.fromEntries(items as [string, unknown][]) : items;
    }
  }

  private open(sign: string): void {
    if (!this.isBlank()) throw unexpected(sign);
    if (this.containers.length === (sign === '{' ? 0 : 1)) {
      this.containers.push({ closer: sign === '{' ? '}' : ']', items: [] });
    } else {
      this.held = sign;
      this.depth = 1;
    }
  }

  private isBlank(): boolean {
    return this.closed === undefined && this.held.trim() === '';
  }

  private takeValue(): unknown {
    const { held, closed } = this;
    this.held = '';
    this.closed = undefined;
    if (closed === undefined) return JSON.parse(held);
    if (held.trim() !== '') throw unexpected('text after a value');
    return closed;
  }
}
