/** What a column may hold. */
export type Value = string | number | null;

/**
 * A quoted text or a bound value. A placeholder stands for it in the statement, so that its content is never
 * read as SQL.
 */
interface Token {
  value: Value;
  /** Text as it stood in the statement. */
  source: string;
}

const QUOTED_OR_BOUND = /'(?:[^']|'')*'|"(?:[^"]|"")*"|\?/g;
/** Delimiters of a placeholder. They don't occur in statements. */
const OPEN = '\uE000';
const CLOSE = '\uE001';
const TOKEN = new RegExp(`${OPEN}(\\d+)${CLOSE}`, 'g');
const ONE_TOKEN = new RegExp(`^${TOKEN.source}$`);
/** Matches any placeholder, for use in other patterns. */
export const ANY_TOKEN = `${OPEN}\\d+${CLOSE}`;

export const CURRENT_TIME = /^datetime\s*\(/i;

/** Returns the UTC time as SQLite writes it. */
export const currentTime = (): string => new Date().toISOString().replace('T', ' ').slice(0, 19);

const boundValue = (parameter: unknown): Value => {
  if (parameter == null) return null;
  return typeof parameter === 'number' ? parameter : String(parameter);
};

/**
 * A statement with placeholders for quoted texts and bound values, so that the rest can be split and matched.
 */
export class ClosedSql {
  readonly text: string;
  private readonly tokens: Token[] = [];

  constructor(sql: string, parameters: readonly unknown[] = []) {
    let next = 0;
    this.text = sql.replace(QUOTED_OR_BOUND, (source) => {
      const quote = source.charAt(0);
      const value =
        source === '?'
          ? boundValue(parameters[next++])
          : source.slice(1, -1).replaceAll(quote + quote, quote);
      this.tokens.push({ value, source });
      return `${OPEN}${this.tokens.length - 1}${CLOSE}`;
    });
  }

  /** Returns the quoted text or bound value if the part consists only of that. */
  token(part: string): Token | undefined {
    const index = ONE_TOKEN.exec(part.trim())?.[1];
    return index === undefined ? undefined : this.tokens[Number(index)];
  }

  /** Returns a part of the text as it was written. */
  sourceOf(part: string): string {
    return part.replace(TOKEN, (_, index: string) => this.tokens[Number(index)]?.source ?? '');
  }

  /** Returns the value of a literal. Anything else counts as text; expressions aren't evaluated. */
  parseValue(part: string): Value {
    const trimmed = part.trim();
    const token = this.token(trimmed);
    if (token) return token.value;
    if (/^null$/i.test(trimmed)) return null;
    if (CURRENT_TIME.test(trimmed)) return currentTime();
    const number = Number(trimmed);
    return trimmed !== '' && Number.isFinite(number) ? number : this.sourceOf(trimmed);
  }

  /** Returns the values of an INSERT or an IN list. */
  parseValues(list: string): Value[] {
    const parts = splitAtCommas(list);
    if (parts.at(-1) === '') parts.pop();
    return parts.map((part) => this.parseValue(part));
  }
}

/** Splits text at the commas outside parentheses. */
export function splitAtCommas(text: string): string[] {
  const parts = [''];
  let depth = 0;
  for (const character of text) {
    if (character === '(') depth++;
    if (character === ')') depth--;
    if (character === ',' && depth === 0) parts.push('');
    else parts[parts.length - 1] += character;
  }
  return parts.map((part) => part.trim());
}
